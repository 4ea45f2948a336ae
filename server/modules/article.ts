/*
 * Serves two built-in articles as HTML, found by place or by title. They are built anew for each
 * request, because the questions include one about paying only where isSimulated holds for that
 * house and its settings.
 */
import { payMinutes, simulatedNotice } from '#core/payOrder'
import { id, text } from '../fields'
import { missing, refuse } from '../refusal'
import { routes } from '../routes'
import { isSimulated } from '../shop/simulated'

const answers: Record<string, string> = {
  没有网络时能用吗:
    '能。事项、日程、日记等记录先保存在手机上，联网后自动同步，家庭和团队里共享的也一样。商城、客服，以及加入或管理家庭和团队，需要网络。',
  换手机后记录还在吗: '在。用同一个账号登录，已经同步的记录会出现在新手机上。换机前，请先让旧手机联网一次。',
  误删的记录能找回吗: '主要的个人记录删除后先进入回收站，三十天内可以恢复。',
  订单多久不付款会关闭: `${payMinutes} 分钟。关闭后商品退回库存，需要时可以重新下单。`,
  收到的商品有问题怎么办: '在订单详情里申请售后。商家同意后，款项按付款时的方式退回。',
  怎样联系客服: '打开<a href="/pages/chat/index">客服</a>，直接留言。消息由商家人工回复，回复会留在会话里。',
  怎样注销账号: '在<a href="/pages/user/info">账号安全</a>里选择“注销账号”。注销后，所有记录都会删除，无法恢复。',
}

/**
 * Questions are written without their question mark, which is added here. Answers go in unescaped
 * so that their links work; a literal < or & has to be written as an entity.
 */
const faq = (answers: Record<string, string>) =>
  Object.entries(answers)
    .map(([question, answer]) => `<h3>${question}？</h3><p>${answer}</p>`)
    .join('')

/** Their ids are their places, from 1. */
const articles = (isSimulated: boolean) => [
  {
    title: '关于我们',
    content: `<p>澄序记把一个人的日常放在一处：事项、日程、课程、备忘、纪念日、目标、习惯、账目、日记和生理周期。</p>
      <p>个人记录没有网络也能写，联网后在您的设备之间同步。没有广告，也没有第三方统计。</p>
      <p>应用由 Quenmark 开发。记录保存在您所使用的服务器上，由它的运营者管理。</p>
      <p>有问题或建议，请联系<a href="/pages/chat/index">客服</a>。</p>`,
  },
  {
    title: '常见问题',
    content: faq({ ...(isSimulated && { 在商城付款会扣钱吗: `${simulatedNotice}。` }), ...answers }),
  },
]

export default routes('/promotion/article', {
  'GET /get': {
    open: true,
    query: { id, title: text(100) },
    run({ house, settings, query }) {
      const all = articles(isSimulated(house, settings))
      // Id 2 reads all[1]. Ids 0 and 3 read undefined, so the title decides, and refuse is reached
      // only if that fails too.
      return all[query.id - 1] ?? all.find(({ title }) => title === query.title) ?? refuse(missing)
    },
  },
})

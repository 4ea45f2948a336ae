/*
 * Warns of what the account still holds before the modal for its deletion opens. `worth` looks up
 * wallet and paid orders, and its text becomes part of the first question.
 */
import { yuanText } from '#core/money'
import { orderStatus } from '#core/order'
import { fieldsOf, isOk, toNumber } from '#core/value'
import { TradeOrderApi } from '@/marlo/api/trade/order'
import { showAuthModal } from '@/marlo/helper/modal'
import { useUserStore } from '@/marlo/store/user'
import { complain, dialog } from '@/phone/feedback'
import { useBusy } from './busy'

/** What is worth something in the shop, and goes; nothing when nobody could tell. */
async function worth() {
  // One order a page will do, as only `total` is read.
  const [isKnown, paid] = await Promise.all([
    useUserStore().getWallet(),
    TradeOrderApi.getOrderPage({ status: orderStatus.paid, pageNo: 1, pageSize: 1 }, { isUncovered: true }),
  ])
  // `undefined` ends the deletion with a complaint, '' lets it go on: otherwise a failed call
  // would look like nothing to lose.
  if (!isKnown || !isOk(paid)) return undefined
  const { balance } = useUserStore().userWallet
  const count = toNumber(fieldsOf(paid.data).total)
  // A balance of 1250 reaches `yuanText` as 12.5; a zero balance or count leaves its part out.
  const lost = [
    balance ? `余额 ${yuanText(balance / 100)} 会作废` : '',
    count ? `${count} 个已付款、还没发货的订单会关闭，退回的余额同样作废` : '',
  ].filter(Boolean)
  return lost.length ? `你的${lost.join('，')}。` : ''
}

/** Asks twice, and then who it is that asks. */
export const useDeleteAccount = () =>
  useBusy(async () => {
    const lost = await worth()
    if (lost === undefined) return complain('加载失败')
    const questions = [
      {
        title: '注销账号',
        content: `账号注销后，所有数据将被永久删除且无法恢复。${lost}你共享给家庭和团队的任务、课程和开支，家人和队友也不再看到。请谨慎操作！`,
        confirmText: '确定注销',
      },
      { title: '二次确认', content: '您确定要注销账号吗？此操作不可撤销！', confirmText: '我确定' },
    ]
    for (const question of questions) if (!(await dialog({ ...question, danger: true }))) return
    await showAuthModal('deleteAccount')
  })

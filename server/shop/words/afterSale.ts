/*
 * Lists the requests for returns and refunds that wait for the shop, and gives the shop the words
 * to settle them. The list is grouped by what has to happen next, and each row begins with the
 * number that the words take. A word that settles a request finds it by this number among all
 * members, lets the after-sale code do the work, and answers with the newest line of the request's
 * log. Two more words store where returns are sent and where pictures open.
 */
import { afterSaleStatus, wayText } from '#core/afterSale'
import { variantText } from '#core/goods'
import { orderStatus, worthText } from '#core/order'
import { sql } from '../../database'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import {
  afterSaleLogs,
  afterSales,
  agree,
  amountOf,
  lineOf,
  refuseAfterSale,
  takeParcelBack,
  takeReturnsAt,
} from '../afterSales'
import { linkTo, takeSite } from '../links'
import type { Words } from '../words'

const { applied, agreed, sentBack } = afterSaleStatus
const { paid, shipped } = orderStatus

/**
 * One row for each request in one of these states, of all members together.
 */
const waiting = (house: Owner, ...status: number[]) =>
  afterSales.ofAll(house, sql`status IN ${status}`).map(([member, request]) => {
    const { no, way, spuName, properties, count, applyReason, applyDescription } = request
    const { order } = lineOf(member, request)
    // Worked out now and not read from the request, since the amount can grow while it waits, say
    // by the freight once the other lines are refunded.
    const { refundPrice, refundPoint } = amountOf(member, request)
    // A status other than these two falls through to the last text.
    const where = { [paid]: '商品还在店里', [shipped]: '已寄出，买家还没确认收货' }[order.status] ?? '买家已收到'
    const wanted = `${wayText(way)} ${worthText(refundPrice, refundPoint)}`
    const goods = `${`${spuName} ${variantText(properties)}`.trim()} ×${count}`
    const parcel = request.logisticsNo && `寄回：${request.logisticsName} ${request.logisticsNo}`
    const pictures = request.applyPicUrls.map(address => linkTo(house, address))
    const about = [`订单 ${order.no} ${where}`, wanted, goods, applyReason, applyDescription, parcel, ...pictures]
    // Drops what is empty, such as a missing description or parcel, so no gaps are left in the
    // row.
    return [no, ...about].filter(Boolean).join('  ')
  })

/** Does something with the request of this number, and answers what its log says of that. */
function decide(house: Owner, no: string, how: (member: Owner, id: number) => void) {
  // Small letters in the number are accepted. If nothing is found, the refusal comes before
  // anything is taken apart.
  const [member, { id }] = afterSales.ofAll(house, sql`no = ${no.toUpperCase()}`)[0] ?? refuse(`没有服务单 ${no}`)
  how(member, id)
  // Read after the work is done, so the newest entry is the one just written.
  const [last] = afterSaleLogs.find(member, { afterSaleId: id }, { limit: 1 })
  return [`${no} ${last?.content}`]
}

/** Stands behind a number where money goes out for good. */
const isSure = (said: string) => said === '确认' || (said !== '' && refuse(`服务单号后只能加 确认，不能是“${said}”`))

export default {
  waits: house => ({
    '售后申请：agree <服务单号>，或 refuse <服务单号> <原因>': waiting(house, applied),
    '等买家寄回：收到后 restock 或 write-off <服务单号> 确认，或 refuse <服务单号> <原因>': waiting(house, agreed),
    '买家已寄回：收到后 restock 或 write-off <服务单号>，或 refuse <服务单号> <原因>': waiting(house, sentBack),
  }),
  words: {
    'returns-to': {
      asks: '<收件人、电话和地址>',
      does: '说明退货寄到哪里，同意退货时告诉买家',
      run(house, address) {
        takeReturnsAt(house, address)
        return [`退货寄到：${address}`]
      },
    },
    site: {
      asks: '<网址>',
      does: '说明用哪个网址打开澄序记：买家的图片从那里打开，不说明就从这台电脑上打开',
      run(house, address) {
        takeSite(house, address)
        return [`图片从这里打开：${address}`]
      },
    },
    agree: {
      asks: '<服务单号> [确认]',
      does: '同意售后：仅退款的立即退款，退货的等包裹；商品留在买家那里的，要加上 确认',
      // Without a word after the number isSure answers false, and a word other than 确认 is refused
      // before anything is agreed to.
      run: (house, no, sure) => decide(house, no, (member, id) => agree(member, id, isSure(sure))),
    },
    refuse: {
      asks: '<服务单号> <原因>',
      does: '拒绝售后，原因买家会看到',
      run: (house, no, reason) => decide(house, no, (member, id) => refuseAfterSale(member, id, reason)),
    },
    restock: {
      asks: '<服务单号> [确认]',
      does: '收到退回的包裹：退款，商品重新入库；买家没填单号的，要加上 确认',
      // The true puts the goods back on sale. The word below differs just in this: it passes
      // false, and the goods stay out of stock.
      run: (house, no, sure) => decide(house, no, (member, id) => takeParcelBack(member, id, true, isSure(sure))),
    },
    'write-off': {
      asks: '<服务单号> [确认]',
      does: '收到退回的包裹：退款，商品不再出售；买家没填单号的，要加上 确认',
      run: (house, no, sure) => decide(house, no, (member, id) => takeParcelBack(member, id, false, isSure(sure))),
    },
  },
} satisfies Words

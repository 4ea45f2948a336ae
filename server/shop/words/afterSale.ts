import { afterSaleStatus, wayText } from '#core/afterSale'
import { variantText } from '#core/goods'
import { yuanText } from '#core/money'
import { sql } from '../../database'
import type { Owner } from '../../owner'
import { refuse } from '../../refusal'
import { afterSaleLogs, afterSales, agree, refuseAfterSale, takeParcelBack, takeReturnsAt } from '../afterSales'
import type { Words } from '../words'

const { applied, agreed, sentBack } = afterSaleStatus

const waiting = (house: Owner, ...status: number[]) =>
  afterSales.ofAll(house, sql`status IN ${status}`).map(([, request]) => {
    const { no, way, refundPrice, spuName, properties, count, applyReason, applyDescription } = request
    const wanted = `${wayText(way)} ${yuanText(refundPrice / 100)}`
    const goods = `${`${spuName} ${variantText(properties)}`.trim()} ×${count}`
    const parcel = request.logisticsNo && `${request.logisticsName} ${request.logisticsNo}`
    return [no, wanted, goods, applyReason, applyDescription, parcel].filter(Boolean).join('  ')
  })

/** Does something with the request of this number, and answers what its log says of that. */
function settle(house: Owner, no: string, how: (member: Owner, id: number) => void) {
  const [member, { id }] = afterSales.ofAll(house, sql`no = ${no.toUpperCase()}`)[0] ?? refuse(`没有服务单 ${no}`)
  how(member, id)
  const [last] = afterSaleLogs.find(member, { afterSaleId: id }, { limit: 1 })
  return [`${no} ${last?.content}`]
}

export default {
  waits: house => ({
    '售后申请：agree <服务单号>，或 refuse <服务单号> <原因>': waiting(house, applied),
    '等买家寄回，或已在路上：restock 或 write-off <服务单号>，或 refuse <服务单号> <原因>': waiting(
      house,
      agreed,
      sentBack,
    ),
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
    agree: {
      asks: '<服务单号>',
      does: '同意售后：仅退款的立即退款，退货的等包裹',
      run: (house, no) => settle(house, no, agree),
    },
    refuse: {
      asks: '<服务单号> <原因>',
      does: '拒绝售后，原因买家会看到',
      run: (house, no, reason) => settle(house, no, (member, id) => refuseAfterSale(member, id, reason)),
    },
    restock: {
      asks: '<服务单号>',
      does: '收到退回的包裹：退款，商品重新入库',
      run: (house, no) => settle(house, no, (member, id) => takeParcelBack(member, id, true)),
    },
    'write-off': {
      asks: '<服务单号>',
      does: '收到退回的包裹：退款，商品不再出售',
      run: (house, no) => settle(house, no, (member, id) => takeParcelBack(member, id, false)),
    },
  },
} satisfies Words

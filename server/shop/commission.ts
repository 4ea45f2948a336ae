// What members earn by the orders of those whom they brought, and how they get it.
import {
  commissionOf,
  commissionRates,
  frozenDays,
  toBalance,
  type WithdrawType,
  withdrawStatus,
  withdrawTypes,
} from '#core/commission'
import { fenToYuan, yuanText } from '#core/money'
import type { TradeOrderItem } from '#core/order'
import { sql } from '../database'
import { id, oneOf, text, type Values, whole } from '../fields'
import { users } from '../member/users'
import { notice } from '../modules/notification'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'
import type { Settings } from '../settings'
import { memberOf, valued } from '../valued'
import { listen } from './events'
import { balance, commission } from './ledgers'
import { mayEarn, whoBrought } from './promoters'
import { isSimulated } from './simulated'

/**
 * A withdrawal to the balance starts as `paid`; any other starts as `waiting` and leaves that
 * once, for `paid` or `refused`. In the listeners below, a local `paid` is an amount and hides
 * this status.
 */
const { waiting, paid, refused } = withdrawStatus
const day = 86_400_000

/** By whose order a member earns, and how much of it is left after refunds. The money itself stands in the ledger. */
const earnings = valued(
  'earning',
  { no: text(20), buyerId: id, percent: whole, paid: whole, price: whole, settleTime: whole },
  { unique: ['no'], index: ['buyerId'], byOthers: true },
)

/**
 * The rate is tied to the level before the filter runs, so if the first may not earn, the second
 * keeps the second rate instead of moving up. An id without a user in this house drops out as
 * well.
 */
function earnersOf(buyer: Owner) {
  const house = houseOf(buyer)
  const first = whoBrought(house, buyer.id)
  return [first, whoBrought(house, first)]
    .map((id, i) => ({ id, percent: commissionRates[i]!, title: ['一级推广订单', '二级推广订单'][i]! }))
    .filter(({ id }) => users.first(house, { id }) && mayEarn(house, id))
}

const paidFor = (items: readonly TradeOrderItem[]) => items.reduce((sum, { payPrice }) => sum + payPrice, 0)

listen('commission', {
  orderPaid(buyer, { no, items }) {
    const settleTime = buyer.at + frozenDays * day
    for (const { id, percent, title } of earnersOf(buyer)) {
      const paid = paidFor(items)
      const price = commissionOf(paid, percent)
      // Where the commission comes to 0, neither an earning nor a ledger entry is made, so a later
      // refund finds nothing to correct.
      if (!price) continue
      const member = memberOf(buyer, id)
      earnings.add(member, { no, buyerId: buyer.id, percent, paid, price, settleTime })
      // `recordPage` reads this event back: its first word gives the kind, and the order number is
      // cut out from the seventh character on. Another wording would break that join.
      commission.book(member, { amount: price, title, event: `order ${no}`, countsFrom: settleTime })
    }
  },
  itemRefunded(buyer, { no }, item) {
    for (const [member, earning] of earnings.ofAll(houseOf(buyer), sql`no = ${no}`)) {
      // The commission is worked out anew on what is left, not on the refunded item, so rounding
      // can't pile up over several refunds. If 5000 was paid and an item of 2000 goes back, the
      // new price is that of 3000, and the ledger gets the difference to the old one.
      const paid = earning.paid - item.payPrice
      const price = commissionOf(paid, earning.percent)
      earnings.move(member, earning.id, {}, { paid, price })
      const amount = price - earning.price
      const event = `refund ${no} ${item.id}`
      if (amount)
        commission.book(member, { amount, title: '订单退款', event, countsFrom: earning.settleTime, isDebt: true })
    }
  },
})

export const askedToWithdraw = {
  type: oneOf(1, 2, 3, 4, 5, 6).named('提现方式').required,
  price: whole.named('提现金额'),
  userAccount: text(50).named('提现账号'),
  userName: text(50).named('收款真名'),
  bankName: text(50).named('提现银行'),
  bankAddress: text(100).named('开户地址'),
  qrCodeUrl: text(500).named('收款码'),
}
export const withdrawals = valued(
  'withdrawal',
  { ...askedToWithdraw, no: text(20), status: whole, whyRefused: text(200) },
  { letter: 'T', index: ['status'] },
)

/** The least that the shop pays out by hand. */
const leastPayout = 1000

/** How commission can be withdrawn now. WeChat's own transfer needs a service of theirs. */
export function withdrawTerms(house: Owner, settings: Settings) {
  // Type 5 can be asked for but stands in neither list, so `withdraw` refuses it. The minimum is
  // in fen, 1000 for 10 yuan, and is 0 where the balance is the sole choice.
  const types: WithdrawType[] = isSimulated(house, settings) ? [toBalance] : [toBalance, 2, 3, 4, 6]
  return {
    brokerageFrozenDays: frozenDays,
    brokerageWithdrawMinPrice: types.length > 1 ? leastPayout : 0,
    brokerageWithdrawTypes: types,
  }
}

/** What goes to the balance is there at once; all else waits for the shop. */
export function withdraw(
  member: Owner,
  { type, price, ...account }: Values<typeof askedToWithdraw>,
  settings: Settings,
) {
  const house = houseOf(member)
  const { brokerageWithdrawTypes, brokerageWithdrawMinPrice } = withdrawTerms(house, settings)
  if (!mayEarn(house, member.id)) refuse('抱歉！您没有分销权限')
  if (!brokerageWithdrawTypes.includes(type)) refuse('暂不支持这种提现方式')
  const { asks } = withdrawTypes[type]
  for (const [name, label] of Object.entries(asks))
    if (!account[name as keyof typeof asks]?.trim()) refuse(`请填写${label}`)
  if (price <= 0) refuse('请输入正确的提现金额')
  if (type !== toBalance && price < brokerageWithdrawMinPrice)
    refuse(`最低提现金额 ${fenToYuan(brokerageWithdrawMinPrice)} 元`)

  const isDone = type === toBalance
  const { id } = withdrawals.add(member, { type, price, ...account, status: isDone ? paid : waiting })
  // The commission goes down at once, even while the shop has still to pay, so the same money
  // doesn't stand there for a second request. `payOut` therefore books nothing, and
  // `refuseWithdrawal` books it back.
  commission.book(member, { amount: -price, title: isDone ? '转入余额' : '提现', event: `withdrawal ${id}` })
  if (isDone) balance.book(member, { amount: price, title: '佣金转入', event: `commission ${id}` })
  return id
}

const settled = () => refuse('这笔提现已经处理过')
export const payOut = (member: Owner, id: number) =>
  withdrawals.move(member, id, { status: waiting }, { status: paid }) ?? settled()
export function refuseWithdrawal(member: Owner, id: number, whyRefused: string) {
  // The move comes first, as it is what proves that the withdrawal was still waiting. A second
  // refusal, or one after `payOut`, stops here before any commission is returned.
  const { price } = withdrawals.move(member, id, { status: waiting }, { status: refused, whyRefused }) ?? settled()
  commission.book(member, { amount: price, title: '提现退回', event: `return ${id}` })
  const content = `${whyRefused}。${yuanText(price / 100)} 已退回佣金`
  notice(houseOf(member), member.id, { type: 'SYSTEM', title: '提现申请被拒绝', content })
}

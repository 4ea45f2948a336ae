// Payments: what is to be paid, how that was done, and what went back. Nothing else writes them.
import {
  type PayApp,
  type PayChannel,
  payApps,
  payChannelsOf,
  payMinutes,
  payStatus,
  payStatusAt,
} from '#core/payOrder'
import { id, oneOf, text, type Values, whole } from '../fields'
import { houseOf, type Owner } from '../owner'
import { refuse } from '../refusal'
import { type Readable, type Valued, valued } from '../valued'
import { balance } from './ledgers'
import { noteSimulatedMoney } from './simulated'

const fields = {
  no: text(20),
  appId: oneOf(payApps.order, payApps.recharge),
  merchantOrderId: id,
  status: whole,
  price: whole,
  refundPrice: whole,
  expireTime: whole,
  payTime: whole,
  channelCode: text(20),
}
const payments = valued('payOrder', fields, { letter: 'Z' })
export const payOrders: Readable<typeof fields> = payments

const minute = 60_000

type Work = (member: Owner, payment: Valued<typeof fields>) => void
interface Payee {
  markPaid: Work
  /** Comes before any money is taken: what is to be paid for may be gone. Who refuses in either isn't paid. */
  prepare?: Work
  /** Why it can't be paid any more, if not for the time. */
  whyClosed?(member: Owner, payment: Valued<typeof fields>): string
}
const payees = new Map<PayApp, Payee>()
export const payee = (app: PayApp, what: Payee) => void payees.set(app, what)

export const whyClosed = (member: Owner, payment: Valued<typeof fields>) =>
  payees.get(payment.appId)?.whyClosed?.(member, payment) ?? ''

export const askForPayment = (
  member: Owner,
  what: Pick<Values<typeof fields>, 'appId' | 'merchantOrderId' | 'price'>,
) => payments.add(member, { ...what, expireTime: member.at + payMinutes * minute }).id

export function pay(member: Owner, id: number, channelCode: PayChannel, isSimulated: boolean) {
  const payment = payOrders.get(member, id)
  const status = payStatusAt(payment, member.at)
  if (status === payStatus.paid) refuse('该订单已支付')
  if (status === payStatus.closed) refuse(whyClosed(member, payment) || '支付已过期')
  if (!payChannelsOf(payment.appId, isSimulated).includes(channelCode)) refuse('不支持这种支付方式')
  const { markPaid, prepare } = payees.get(payment.appId)!
  prepare?.(member, payment)
  if (channelCode === 'wallet') balance.book(member, { amount: -payment.price, title: '购物', event: `pay ${id}` })
  else noteSimulatedMoney(houseOf(member))
  const paid = payments.move(
    member,
    id,
    { status: payStatus.waiting },
    { status: payStatus.paid, channelCode, payTime: member.at },
  )
  markPaid(member, paid!)
}

export const closePayment = (member: Owner, id: number) =>
  payments.move(member, id, { status: payStatus.waiting }, { status: payStatus.closed })

/** Gives back a part of what was paid, the way it came: simulated money was never there. */
export function refund(member: Owner, id: number, amount: number, { title, event }: { title: string; event: string }) {
  const { status, price, refundPrice, channelCode } = payOrders.get(member, id)
  if (status !== payStatus.paid || refundPrice + amount > price) throw new Error(`Payment ${id} doesn't hold ${amount}`)
  payments.move(member, id, {}, { refundPrice: refundPrice + amount })
  if (channelCode === 'wallet' && amount) balance.book(member, { amount, title, event })
}

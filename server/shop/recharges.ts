// Members fill up their balance.
import { largestRecharge, payApps, rechargePackages } from '#core/payOrder'
import { id, whole } from '../fields'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { valued } from '../valued'
import { emit } from './events'
import { balance } from './ledgers'
import { askForPayment, payee } from './paying'

/**
 * Lets a member pay money into the balance. A recharge is written first, then its payment, which
 * brings back the recharge's id once it is paid; only then is the balance credited and the event
 * sent.
 */
export const recharges = valued('recharge', { payPrice: whole, bonusPrice: whole, payOrderId: id, payTime: whole })

/** A package has its own price and bonus, whatever was sent beside it; whoever types its price gets the same. */
export function recharge(member: Owner, packageId: number, amount: number) {
  // Without a package id the amount is matched against the packages' prices, so a typed amount can
  // earn a bonus too.
  const chosen = rechargePackages.find(({ id, payPrice }) => (packageId ? id === packageId : payPrice === amount))
  if (packageId && !chosen) refuse('没有这个充值套餐')
  if (!chosen && (amount < 1 || amount > largestRecharge)) refuse('充值金额应在 0.01 到 5000 元之间')
  const { payPrice, bonusPrice } = chosen ?? { payPrice: amount, bonusPrice: 0 }
  const { id } = recharges.add(member, { payPrice, bonusPrice })
  const payOrderId = askForPayment(member, { appId: payApps.recharge, merchantOrderId: id, price: payPrice })
  recharges.move(member, id, {}, { payOrderId })
  return { id, payOrderId }
}

payee(payApps.recharge, {
  markPaid(member, { merchantOrderId }) {
    // Only a recharge without a `payTime` matches, so the same one isn't credited twice. A price
    // of 10000 with a bonus of 500 books 10500.
    const paid = recharges.move(member, merchantOrderId, { payTime: 0 }, { payTime: member.at })!
    const { id, payPrice, bonusPrice } = paid
    balance.book(member, { amount: payPrice + bonusPrice, title: '充值', event: `recharge ${id}` })
    emit('rechargePaid', member, paid)
  },
})

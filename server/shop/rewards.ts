// What the shop takes off for whoever buys much of some goods.
import { isRunning, runAt } from '#core/activity'
import { offerScopes, type RewardActivity, rewardOff, rewardText } from '#core/coupon'
import { takeOff, toPay } from '#core/price'
import { sql } from '../database'
import { flag, id, list, oneOf, record, text, whole } from '../fields'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { priceStep } from './prices'
import { scopeOf } from './scope'

/** They belong to the house. */
export const rewards = records(
  'rewardActivity',
  {
    title: text(50).required,
    startTime: whole,
    endTime: whole,
    productScope: oneOf(...Object.values(offerScopes)),
    productSpuIds: list(id, 200),
    rules: list(record({ limit: whole, discountPrice: whole }).required, 10),
    /** When its time is over, it begins anew. */
    isRenewed: flag,
    isEnded: flag,
  },
  { backup: false, order: sql`id` },
)

/** Those that are on, each with the time that counts now. */
const runningRewards = (house: Owner, where: { id?: number } = {}) =>
  rewards
    .find(house, where)
    .map(reward => ({ ...reward, ...runAt(reward, house.at) }))
    .filter(reward => isRunning(reward, house.at))

export const runningReward = (house: Owner, id: number) => runningRewards(house, { id })[0]

export const shownReward = (reward: ReturnType<typeof rewards.get>): RewardActivity => {
  const { id, title, startTime, endTime, productScope, productSpuIds, rules } = reward
  const told = rules.map(rule => ({ description: rewardText(rule) }))
  return { id, title, startTime, endTime, productScope, productSpuIds, rules: told }
}

/** Finds the one activity that counts for goods: of several the one that was made first. */
export function rewardFinder(house: Owner) {
  const running = runningRewards(house).map(reward => ({
    ...reward,
    covers: scopeOf(house, reward.productScope, reward.productSpuIds),
  }))
  return (goods: { spuId: number; categoryId: number }) => running.find(({ covers }) => covers(goods))
}
priceStep('reward', member => {
  const find = rewardFinder(houseOf(member))
  return ({ lines }) => {
    const all = new Set(lines.map(find))
    let left = lines
    for (const reward of all)
      if (reward) {
        const isMeant = (line: (typeof lines)[number]) => find(line) === reward
        left = takeOff(left, rewardOff(reward.rules, toPay(left.filter(isMeant))), isMeant)
      }
    return { lines: left }
  }
})

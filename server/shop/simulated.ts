import { whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import type { Settings } from '../settings'

const marks = records('simulatedMoney', { since: whole }, { isNote: true })

/** Whether nobody pays with real money here. What was once bought for nothing, a balance say, would be worth something. */
export const isSimulated = (house: Owner, { simulatedPayment }: Settings) => simulatedPayment || marks.count(house) > 0

export function noteSimulatedMoney(house: Owner) {
  if (!marks.count(house)) marks.create(house, { since: house.at })
}

export function tellSimulation(house: Owner, settings: Settings) {
  if (!settings.simulatedPayment && isSimulated(house, settings))
    console.warn('这家商店收过模拟的钱，付款仍是模拟的：要收真钱，请用 DATA_DIR 另开一家。')
}

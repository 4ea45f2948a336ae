/*
 * Checks when an activity runs and what its goods then cost. The current moment is passed in as a
 * number, so results don't depend on the clock. Windows such as 100 to 200 keep the arithmetic of
 * renewal readable, while the slot tests use real instants.
 */
import { expect, test } from 'vitest'
import { ActivityStatus, activityStatusAt, isRunning, offered, runAt, soldPercent } from './activity'
import type { Spu } from './goods'
import { mostOf, nextSlot, slotOn } from './seckill'

/**
 * The offset is part of the text, so expected instants are the same in whatever zone the tests
 * run.
 */
const at = (text: string) => Date.parse(`${text}:00+08:00`)
const { WAIT_START, STARTED, END } = ActivityStatus

test('both ends of its time belong to it, and one that renews itself is always on', () => {
  const times = { startTime: 100, endTime: 200 }
  expect([99, 100, 200, 201].map(now => activityStatusAt(times, now))).toEqual([WAIT_START, STARTED, STARTED, END])
  // At 10 050, 99 whole lengths of 100 have passed since 100, so the renewed run starts at 100 +
  // 9900 = 10 000.
  const starts = (isRenewed: boolean) =>
    [50, 199, 200, 10_050].map(now => runAt({ ...times, isRenewed, isEnded: false }, now).startTime)
  expect(starts(false)).toEqual([100, 100, 100, 100])
  expect(starts(true)).toEqual([100, 100, 200, 10_000])
  // An ended run starts and ends at the same moment, and as isRunning excludes the end, no moment
  // lies inside it.
  const ended = { ...times, isRenewed: true, isEnded: true }
  expect([150, 200, 10_050].some(now => isRunning(runAt(ended, now), now))).toBe(false)
})

test('slots are hours of the shop’s day, wherever the phone is', () => {
  const night = { startTime: '20:00', endTime: '24:00' }
  const tonight = { startTime: at('2027-01-31T20:00'), endTime: at('2027-02-01T00:00') }
  expect(slotOn(at('2027-01-31T00:00'), night)).toEqual(tonight)
  expect(slotOn(at('2027-01-31T23:59'), night)).toEqual(tonight)
  expect(nextSlot(at('2027-01-31T23:59'), night)).toEqual(tonight)
  const morning = { startTime: '08:00', endTime: '10:30' }
  expect(nextSlot(at('2027-01-31T10:30'), morning).endTime).toBe(at('2027-02-01T10:30'))
})

test('only what an activity names is to be had, at its price, and no more than there is', () => {
  const sku = (id: number, price: number, stock: number) => ({ id, price, stock, marketPrice: 0, properties: [] })
  const spu = { price: 990, stock: 60, skus: [sku(1, 990, 9), sku(2, 1200, 50), sku(3, 1300, 1)] } as unknown as Spu
  const told = (offers: Parameters<typeof offered>[1]) => {
    const { price, stock, skus } = offered(spu, offers)
    return [price, stock, ...skus!.map(({ price, stock }) => [price, stock])]
  }
  // The price is min(990, 690, 590) = 590 and the stock 9 + 5 + 0 = 14, as variant 3 isn't named.
  expect(
    told([
      { skuId: 1, price: 690 },
      { skuId: 2, price: 590, stock: 5 },
    ]),
  ).toEqual([
    ...[590, 14],
    ...[
      [690, 9],
      [590, 5],
      [1300, 0],
    ],
  ])
  // without a price of its own
  expect(told([{ skuId: 2, price: 0 }])).toEqual([990, 50, [990, 0], [1200, 50], [1300, 0]])
  // A stock of 0 counts as given and leaves nothing, whereas a price of 0 falls back to the
  // variant's own.
  expect(told([{ skuId: 1, price: 690, stock: 0 }]).slice(0, 2)).toEqual([690, 0])
})

test.each([
  [11, 20, 45],
  [0, 100, 100],
  [1, 3, 66],
  [97, 100, 3],
  [0, 0, 0],
])('%i of %i left: %i %% sold', (stock, totalStock, percent) => {
  expect(soldPercent({ stock, totalStock })).toBe(percent)
})

test('the lowest limit counts, and 0 is none', () => {
  expect([mostOf(5, 2), mostOf(0, 3), mostOf(5, 0), mostOf(0, 0)]).toEqual([2, 3, 5, undefined])
})

/*
 * Runs a shop on a clock that the tests move by hand, and checks a member's daily sign-in with its
 * streak and points, then the wallet and point histories with their filters. Some calls go through
 * the routes, others go straight to the shop's functions with `member()` as the caller. Both tests
 * share `now`, so the second starts at the time where the first has left the clock.
 */
import { expect, test } from 'vitest'
import type { SignInRecord, SignInSummary } from '#core/signIn'
import type { Paged } from '#core/value'
import type { PointRecord, WalletSummary, WalletTransaction } from '#core/wallet'
import { balance, points } from '../shop/ledgers'
import { signIn, signInSummary } from '../shop/signIns'
import { startShop } from '../shop/testing'
import { memberOf } from '../valued'

const day = 86_400_000
let now = Date.parse('2027-01-31T15:30:00Z') // half past eleven in Shanghai
const { buyer } = await startShop(() => now)

test('two weeks in a row earn enough for something, and a missed day begins anew', async () => {
  const { ask, write, member } = await buyer()
  const { data: first } = await write<SignInRecord>('POST /member/sign-in/record/create')
  expect((await write('POST /member/sign-in/record/create')).msg).toBe('今天已经签到')
  // One hour is enough: 23:30 on 31 January becomes 00:30 on 1 February, and the calendar day
  // counts, not 24 hours gone by.
  now += day / 24 // past midnight there
  const summary = await ask<SignInSummary>('GET /member/sign-in/record/get-summary')
  expect(summary.data).toEqual({ continuousDay: 1, todaySignIn: false, totalDay: 1 })
  const days = [first]
  // The clock moves on after each of the 13 calls, so it ends on the day after the fourteenth
  // sign-in. That is why the summary below has a streak of 14 and nothing signed today.
  for (; days.length < 14; now += day) days.push(signIn(member()))
  expect(days.map(({ day }) => day)).toEqual(days.map((_, i) => i + 1))
  expect(days[7]).toEqual({ ...first, day: 8 })
  expect(points.of(member())).toBeGreaterThanOrEqual(200)
  expect(signInSummary(member())).toEqual({ continuousDay: 14, todaySignIn: false, totalDay: 14 })
  now += day
  expect(signInSummary(member()).continuousDay).toBe(0)
  expect(signIn(member())).toEqual(first)
  now -= 2 * day // the clock was wrong
  // Back on the day of the fourteenth sign-in: a streak begun later doesn't open that day again.
  expect(() => signIn(member())).toThrow('今天已经签到')
  now += 2 * day
})

test('histories are found by the days of whoever asks, and by which way it went', async () => {
  const { ask, member } = await buyer()
  const yesterday = memberOf({ ...member(), at: now - day }, member().id)
  balance.book(yesterday, { amount: 5000, title: '充值', event: 'start' })
  balance.book(member(), { amount: -1200, title: '购物', event: 'a' })
  balance.book(member(), { amount: 300, title: '退款', event: 'b' })
  points.book(member(), { amount: 9, title: '签到', event: 'a' })
  points.book(member(), { amount: -4, title: '订单抵扣', event: 'b' })
  // The Swedish format gives year-month-day. It is 14 February in New York and already the 15th in
  // Shanghai, so bounds read in the shop's zone would miss today's entries.
  const at = new Intl.DateTimeFormat('sv-SE', { timeZone: 'America/New_York', dateStyle: 'short' }).format(now)
  const [from, to] = [`${at} 00:00:00`, `${at} 23:59:59`]
  const there = { 'time-zone': 'America/New_York' }
  const titles = async (path: string, filter: string) => {
    const range = new URLSearchParams({ 'createTime[0]': from, 'createTime[1]': to })
    const route = `GET ${path}/page?pageNo=1&pageSize=8&${range}&${filter}`
    const { list, total } = (await ask<Paged<WalletTransaction | PointRecord>>(route, undefined, there)).data
    expect(list).toHaveLength(total)
    return list.map(({ title }) => title)
  }
  const wallet = '/pay/wallet-transaction'
  const record = '/member/point/record'
  expect([await titles(wallet, 'type='), await titles(wallet, 'type=1'), await titles(wallet, 'type=2')]).toEqual([
    ['退款', '购物'],
    ['退款'],
    ['购物'],
  ])
  expect([await titles(record, ''), await titles(record, 'addStatus=false')]).toEqual([
    ['订单抵扣', '签到'],
    ['订单抵扣'],
  ])
  const both = new URLSearchParams([from, to].map(time => ['createTime', time]))
  const summary = await ask<WalletSummary>(`GET ${wallet}/get-summary?${both}`, undefined, there)
  expect(summary.data).toEqual({ totalIncome: 300, totalExpense: 1200 })
})

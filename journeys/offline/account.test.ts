// A quarter of a year in the book, half of it written down without a network.
import { expect, test } from 'vitest'
import { monthSums } from '#core/account'
import { chances, startWorld } from './device'

const { line, person, open } = await startWorld()

test('the device knows each month to the fen at once, and the server agrees when all is sent', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  const book = async () => (await import('@/marlo/store/account')).useAccountStore()
  const chance = chances(7)
  const expected = { '2026-11': 0, '2026-12': 0, '2027-01': 0 }
  const months = Object.keys(expected) as (keyof typeof expected)[]

  for (let i = 0; i < 100; i++) {
    line.network = i % 2 ? 'none' : 'wifi'
    const month = months[i % 3]!
    const fen = 1 + chance(99_999)
    const type = chance(4) ? 'expense' : 'income'
    const entry = { type, amount: fen / 100, category: '餐饮', date: `${month}-${10 + chance(18)}` }
    expect(await (await book()).createAccount(entry)).toMatchObject({ type, amount: fen / 100, note: '' })
    expected[month] += type === 'income' ? fen : -fen
  }

  line.network = 'none'
  app = await open()
  const store = await book()
  await store.openAccountList()
  const wrong = store.accountList.find(({ date }) => date.startsWith('2026-12'))!
  await store.updateAccount({ id: wrong.id, type: 'income', amount: 0.01 })
  expected['2026-12'] += 1 - Math.round(wrong.amount * 100) * (wrong.type === 'income' ? 1 : -1)
  const balances = months.map(month => expected[month] / 100)
  const known = () => months.map(month => monthSums(store.accountList, month).balance)
  expect(known()).toEqual(balances)

  line.network = 'wifi'
  await app.settle()
  expect(await user.list('account')).toHaveLength(100)
  expect(known()).toEqual(balances)
  const reports = months.map(month => store.getStatistics({ startDate: `${month}-01`, endDate: `${month}-28` }))
  expect((await Promise.all(reports)).map(report => report?.netIncome)).toEqual(balances)
})

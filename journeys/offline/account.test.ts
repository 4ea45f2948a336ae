// A quarter of a year in the book, half of it written down without a network.
import { expect, test } from 'vitest'
import { monthSums } from '#core/account'
import { walletName } from '#core/accountWallet'
import type { Fields, Id } from '#core/value'
import { chances, startWorld } from './device'

const { line, person, open, device } = await startWorld()

test('the device knows each month to the fen at once, and the server agrees when all is sent', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  // Asked for anew at each use: after the second `open()` this has to yield the store of that run,
  // not the one from before.
  const book = async () => (await import('@/marlo/store/account')).useAccountStore()
  const chance = chances(7)
  // Sums are kept in whole fen, so a hundred additions leave no rounding error; only `balances`
  // divides by 100.
  const expected = { '2026-11': 0, '2026-12': 0, '2027-01': 0 }
  const months = Object.keys(expected) as (keyof typeof expected)[]

  for (let i = 0; i < 100; i++) {
    // The network goes by twos and the months by threes, so each month gets entries of both sorts:
    // November has i = 0 with wifi and i = 3 without.
    line.network = i % 2 ? 'none' : 'wifi'
    const month = months[i % 3]!
    const fen = 1 + chance(99_999)
    const type = chance(4) ? 'expense' : 'income'
    // Days run from 10 to 27: two digits without padding, and before the 28th, where the reports
    // below end.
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
  // Takes the old entry out and puts one fen of income in. An expense of 12.34 gives 1 - 1234 * -1
  // = 1235, which leads from -1234 to +1. `wrong` is read after the update, so it must still hold
  // the old values. Rounding is needed because 0.29 * 100 is 28.999999999999996.
  expected['2026-12'] += 1 - Math.round(wrong.amount * 100) * (wrong.type === 'income' ? 1 : -1)
  const balances = months.map(month => expected[month] / 100)
  const known = () => months.map(month => monthSums(store.accountList, month).balance)
  expect(known()).toEqual(balances)

  line.network = 'wifi'
  await app.sendAll()
  // Still 100: the correction changed an entry and added none, and no entry arrived twice.
  expect(await user.list('account')).toHaveLength(100)
  expect(known()).toEqual(balances)
  const reports = months.map(month =>
    user.ask<Fields>(`GET /tallora/account/report/statistics?startDate=${month}-01&endDate=${month}-28`),
  )
  expect((await Promise.all(reports)).map(({ netIncome }) => netIncome)).toEqual(balances)
})

test('a book that was begun in a tunnel is one book on every device', async () => {
  const user = await person()
  const session = await user.signIn()
  line.network = 'none'
  const app = await open()
  app.signIn(session)
  const stores = async () => ({
    book: (await import('@/marlo/store/account')).useAccountStore(),
    categories: (await import('@/marlo/store/accountCategory')).useAccountCategoryStore(),
    wallets: (await import('@/marlo/store/accountWallet')).useAccountWalletStore(),
    budgets: (await import('@/marlo/store/accountBudget')).useAccountBudgetStore(),
  })
  const { book, categories, wallets, budgets } = await stores()
  await Promise.all([wallets.openList(), categories.openList()])
  const [cash, bank] = wallets.list
  const card = await wallets.create({ name: '公交卡', type: 'other' })
  const spend = (amount: number, category: string, wallet = card) =>
    book.createAccount({ amount, category, walletId: wallet!.id, date: '2027-01-02' })
  await spend(0.1, '餐饮', cash)
  await spend(0.2, '餐饮', bank)
  await budgets.setBudget('餐饮', 100)
  // Two entries and a budget already use the old name; they have to follow the new one before
  // anything has reached the server.
  await categories.update({ id: categories.idOf('餐饮', 1)!, name: '吃喝' })
  await categories.create({ name: '宠物', type: 1 })
  await spend(0.3, '宠物')
  await wallets.remove(bank!.id)

  const known = async () => {
    const { book, categories, wallets, budgets } = await stores()
    const walletOf = (id: Id) => wallets.find(id) && walletName(wallets.find(id)!)
    // Entries are compared as sets, since their order doesn't matter here. Each row is an array of
    // its own, so an entry that stood there twice would still make the set larger.
    return {
      entries: new Set(
        book.accountList.map(({ category, amount, walletId }) => [category, amount, walletOf(walletId)]),
      ),
      categories: categories.namesOf('expense').length,
      wallets: wallets.list.length,
      budgets: budgets.budgetList.map(({ categoryName, amount }) => [categoryName, amount]),
    }
  }
  const entries = (ofBank?: string) =>
    new Set([
      ['宠物', 0.3, '公交卡'],
      ['吃喝', 0.2, ofBank],
      ['吃喝', 0.1, '现金'],
    ])
  const rest = { categories: 13, budgets: [['吃喝', 100]] }
  expect(await known()).toEqual({ ...rest, entries: entries(), wallets: 4 })

  line.network = 'wifi'
  line.fate = call => (call.includes('/list') ? 'is lost' : 'arrives') // the server's ids don't get through
  await app.sendAll()
  // The wallet that was deleted in the tunnel is brought back on the server, which gives the entry
  // of 0.2 its wallet's name again.
  const [deleted] = await user.ask<Fields[]>('GET /tallora/trash')
  await user.ask(`POST /tallora/trash/restore/${deleted!.id}`)
  const other = await (await device('other')).open()
  other.signIn(await user.signIn())
  // `known()` asks for the stores again too, so from here on it reads the second device. The fate
  // set above is that of the first one's line.
  const there = await stores()
  await Promise.all([there.book.openAccountList(), there.budgets.openBudgetList()])
  expect(await known()).toEqual({ ...rest, entries: entries('银行卡'), wallets: 5 })
})

/*
 * Sends requests to a test server as a made-up user and compares the answers, so that routes,
 * record rules and sums are tried together. A test that goes through the server begins with a
 * person of its own, whose ids it takes from earlier answers; the order of its calls is thus part
 * of what it checks. One test goes without the server: it builds tables in a database in memory
 * and runs the preparing steps of the kinds on them. Amounts are chosen so that adding them up as
 * floating point would show.
 */
import { expect, test } from 'vitest'
import { buildAccountPayload } from '#core/account'
import { firstCategories } from '#core/accountCategory'
import { firstWallets } from '#core/accountWallet'
import { verdict } from '#core/change'
import { type Fields, fieldsOf, type Id } from '#core/value'
import { Db, Sql, sql } from '../database'
import { kinds } from '../kinds'
import { ownerOf } from '../owner'
import { routes } from '../routes'
import { startServer } from '../testing'

/**
 * The pattern that leaves out tests also keeps this file from importing itself. Each module hands
 * over its default export, the routes.
 */
const modules = Object.values(
  import.meta.glob<ReturnType<typeof routes>>(['./*.ts', '!./*.test.ts'], { eager: true, import: 'default' }),
)
/** Stands for a bank's service, which nobody has set up. */
const imports = routes('/test', {
  'POST /import': {
    body: kinds.get('accountReview')!.sent,
    // The review queue has no route that creates an item, so this one inserts through the kind
    // itself and has to give createTime along.
    run: ({ user, body }) => kinds.get('accountReview')!.insert(user, { ...body, createTime: user.now }),
  },
})
/**
 * One server serves all tests here that need one; what keeps their data apart is that each asks
 * for its own person.
 */
const { person } = await startServer({
  // This is 01:00 on February 1 at UTC+8, while it is still January 31 in UTC. An entry without a
  // date therefore shows whether the user's day or the server's was taken.
  clock: () => Date.parse('2027-01-31T17:00:00Z'),
  modules: [...modules, imports],
})

type User = Awaited<ReturnType<typeof person>>
/**
 * Answers the id of the new entry. Without a type the entry counts as an expense, which the
 * balances below rely on.
 */
const book = async (user: User, entry: object) =>
  (await user<number>('POST /tallora/account/create', buildAccountPayload(entry))).data

// In floating point 0.1 + 0.2 is 0.30000000000000004, so the exact 0.3 below comes out only if the
// sum is kept to the fen. The entry of January 31 counts, the 50 of February 1 doesn't.
test('the server counts a period to the fen, its last day included', async () => {
  const user = await person()
  for (const [date, amount, category] of [
    ['2027-01-01', 0.1, '餐饮'],
    ['2027-01-31', 0.2, '餐饮'],
    ['2027-01-31', 0.1, ''],
    ['2027-02-01', 50, '餐饮'],
  ])
    await book(user, { date, amount, category })
  await book(user, { date: '2027-01-15', amount: 1, type: 'income', category: '工资' })
  const january = 'startDate=2027-01-01&endDate=2027-01-31'
  expect((await user(`GET /tallora/account/report/statistics?${january}`)).data).toEqual({
    totalIncome: 1,
    totalExpense: 0.4,
    netIncome: 0.6,
  })
  // Type 1 asks for expenses, so the income of 1 has no share. Of 0.4 in all, 0.3 makes 75 percent
  // and 0.1 makes 25; the entry without a category is told as 其他.
  expect((await user(`GET /tallora/account/report/category?type=1&${january}`)).data).toEqual([
    { category: '餐饮', amount: 0.3, percent: 75 },
    { category: '其他', amount: 0.1, percent: 25 },
  ])
})

test('a deleted entry waits in the trash', async () => {
  const user = await person()
  const id = await book(user, { date: '2027-01-01', amount: 32.5, category: '餐饮' })
  await user(`DELETE /tallora/account/delete?id=${id}`)
  // The title is the one that the entries' own title function makes, with two decimals: 32.5
  // becomes 32.50.
  expect((await user('GET /tallora/trash?dataType=7')).data).toMatchObject([{ dataTitle: '餐饮 ¥32.50' }])
})

test('a new user finds categories and wallets, and what he deletes stays deleted', async () => {
  const user = await person()
  const list = async (path: string) =>
    (await user<{ id: number; name: string; type: string }[]>(`GET /tallora/${path}`)).data
  const expenses = await list('category/list?type=1')
  expect([expenses.length, expenses[0]?.name, (await list('category/list?type=2')).length]).toEqual([12, '餐饮', 6])
  await user(`DELETE /tallora/account/category/delete?id=${expenses[0]?.id}`)
  // 12 and 6 make 18, less the deleted one. Were the first set made again whenever one of it is
  // missing, this would be 18 once more.
  expect(await list('category/list')).toHaveLength(17)

  const wallets = await list('wallet/list')
  expect(wallets.map(({ type }) => type)).toEqual(['cash', 'bank', 'alipay', 'wechat'])
  const [cash, ...others] = wallets
  for (const { id } of others) await user(`DELETE /tallora/wallet/delete?id=${id}`)
  await book(user, { amount: 0.1, walletId: cash?.id })
  await book(user, { amount: 0.2, walletId: cash?.id })
  await book(user, { amount: 1, walletId: cash?.id, type: 'income' })
  // In fen: 100 - 10 - 20 = 70, hence 0.7.
  expect(await list('wallet/list')).toMatchObject([{ id: cash?.id, balance: 0.7 }])
  await user(`DELETE /tallora/wallet/delete?id=${cash?.id}`)
  // Even an empty list must not bring the first wallets back.
  expect(await list('wallet/list')).toEqual([])
})

test('bookings and budgets go along with their category, and are tied to it and their wallet again when these come back', async () => {
  const user = await person()
  const [food] = (await user<Fields[]>('GET /tallora/category/list?type=1')).data
  const [cash] = (await user<Fields[]>('GET /tallora/wallet/list')).data
  await user('POST /tallora/account/budget/create', { year: 2027, month: 1, amount: 500, categoryName: '餐饮' })
  // One booking names the category by its id and the next by its word; both must end up with the
  // same id. 宠物 is no category of this user and stays a word, while 住房 is a former name that
  // becomes 居住.
  await book(user, { amount: 1, categoryId: food!.id })
  await book(user, { amount: 2, category: '餐饮', walletId: cash!.id })
  await book(user, { amount: 3, category: '宠物' })
  await book(user, { amount: 4, category: '住房' }) // as a phone that was offline for long calls it
  const told = async () =>
    (await user<Fields[]>('GET /tallora/account/list')).data.map(({ categoryName, categoryId }) => [
      categoryName,
      categoryId === food!.id,
    ])

  // The new name has to reach the bookings and the budget that carry the old one. The list has the
  // latest booking first, so the two of this category are the last two rows.
  await user('PUT /tallora/account/category/update', { id: food!.id, name: '吃喝' })
  const renamed = [
    ['居住', false],
    ['宠物', false],
    ['吃喝', true],
    ['吃喝', true],
  ]
  expect(await told()).toEqual(renamed)
  expect((await user<Fields[]>('GET /tallora/account/budget/list')).data).toMatchObject([{ categoryName: '吃喝' }])

  await user(`DELETE /tallora/account/category/delete?id=${food!.id}`)
  await user(`DELETE /tallora/wallet/delete?id=${cash!.id}`)
  // Deleting the category takes neither its name nor its id from the bookings.
  expect(await told()).toEqual(renamed)
  // a phone brings an earlier version back, which names the category by its id alone
  const [{ id }] = (await user<Fields[]>('GET /tallora/account/list')).data as [Fields]
  await user('PUT /tallora/account/update', { id, categoryId: food!.id, categoryName: '' })
  expect((await told())[0]).toEqual(['吃喝', true])
  // Moves this booking away again, so that it isn't counted among those of the restored category.
  // With the id null, the word decides.
  await user('PUT /tallora/account/update', { id, categoryId: null, categoryName: '居住' })
  const { data: bin } = await user<Fields[]>('GET /tallora/trash')
  // The wallet was deleted last and is listed first. No booking is in the trash, since none went
  // there with its category or wallet.
  expect(bin.map(({ dataType, dataTitle }) => [dataType, dataTitle])).toEqual([
    ['accountWallet', '现金'],
    ['accountCategory', '吃喝'],
  ])
  for (const { id } of bin) await user(`POST /tallora/trash/restore/${id}`)
  // The booking of 2 is the one that names this wallet, so the balance shows that it still belongs
  // to it after the restore.
  expect((await user<Fields[]>('GET /tallora/wallet/list')).data).toContainEqual(
    expect.objectContaining({ id: cash!.id, balance: -2 }),
  )
  // A second renaming proves the tie: a booking that had merely kept the word 吃喝 would not follow.
  await user('PUT /tallora/account/category/update', { id: food!.id, name: '餐饮' })
  expect((await told()).slice(2)).toEqual([
    ['餐饮', true],
    ['餐饮', true],
  ])
})

test('a booking that comes back stays with its category, though that was renamed and deleted meanwhile', async () => {
  const user = await person()
  const [food] = (await user<Fields[]>('GET /tallora/category/list?type=1')).data
  await book(user, { amount: 1, categoryId: food!.id })
  const [{ id }] = (await user<Fields[]>('GET /tallora/account/list')).data as [Fields]
  await user(`DELETE /tallora/account/delete?id=${id}`)
  await user('PUT /tallora/account/category/update', { id: food!.id, name: '吃喝' })
  await user(`DELETE /tallora/account/category/delete?id=${food!.id}`)
  // An update of a deleted entry brings it back. The category is in the trash as well, so its
  // present name has to come from what is last known of it; looked up by word among the user's
  // categories, the booking could lose its id.
  await user('PUT /tallora/account/update', { id, categoryId: food!.id, remark: '和妈妈', before: { remark: '' } })
  expect((await user('GET /tallora/account/list')).data).toMatchObject([{ categoryName: '吃喝', categoryId: food!.id }])
})

test('the first categories and wallets are one set, though two devices made them without a network', async () => {
  const user = await person()
  const makeOffline = async () => {
    for (const { id: tempId, ...wallet } of firstWallets)
      await user('POST /tallora/wallet/create', { ...wallet, tempId })
    const { id: tempId, ...category } = firstCategories[0]!
    return (await user<number>('POST /tallora/account/category/create', { ...category, tempId })).data
  }
  // The first run is over before the second one starts. Both send the same tempId, so the second
  // create must answer the existing id instead of making a twin.
  expect(await makeOffline()).toBe(await makeOffline())
  expect((await user<[]>('GET /tallora/wallet/list')).data).toHaveLength(firstWallets.length)
  expect((await user<[]>('GET /tallora/category/list')).data).toHaveLength(firstCategories.length)
  // a booking may name one by the id that devices know it by
  await book(user, { amount: 5, walletId: firstWallets[0]!.id })
  expect((await user<Fields[]>('GET /tallora/wallet/list')).data[0]).toMatchObject({ type: 'cash', balance: -5 })
  // and so may a change
  const remove = async (id: Id) => (await user(`DELETE /tallora/wallet/delete?id=${id}`)).code
  // A wallet's tempId works in place of its number for deleting too, and one that nobody has is
  // answered as gone.
  expect([await remove(firstWallets[0]!.id), await remove('temp_wallet_none')]).toEqual([0, verdict.gone])
  expect((await user<Fields[]>('GET /tallora/wallet/list')).data[0]).toMatchObject({ type: 'bank' })
})

test('stored bookings and budgets find the category that they name', () => {
  const db = new Db(':memory:')
  const accounting = ['accountCategory', 'account', 'accountBudget'].map(name => kinds.get(name)!)
  const table = (name: string, columns: string) =>
    db.define(new Sql(`CREATE TABLE ${name} (id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER, ${columns})`))
  // These tables lack columns that the steps write, such as tempId and the budget's categoryId, so
  // preparing a kind has to add them before its steps run.
  table('accountCategory', 'name TEXT, type INTEGER')
  table('account', 'categoryName TEXT, categoryId INTEGER, type INTEGER')
  table('accountBudget', 'categoryName TEXT')
  for (const [name, type] of [
    ['居住', 1],
    ['其他', 1],
    ['其他', 2],
    ['红包', 2],
  ])
    db.run(sql`INSERT INTO accountCategory (owner, name, type) VALUES (5, ${name}, ${type})`)
  for (const [owner, name, type] of [
    [5, '住房', 1],
    [5, '其他', 2],
    [5, '红包', 2],
    [5, '宠物', 1],
    [6, '红包', 2],
  ])
    db.run(sql`INSERT INTO account (owner, categoryName, type) VALUES (${owner}, ${name}, ${type})`)
  db.run(sql`INSERT INTO accountBudget (owner, categoryName) VALUES (5, '住房'), (5, '')`)
  // The steps of bookings and budgets read accountCategory, which exists by now with ids 1 to 4 in
  // the order of the inserts.
  for (const kind of accounting) kind.prepare(db)
  const found = (name: string, owner: number) =>
    kinds
      .get(name)!
      .find(ownerOf(owner, db, 0), sql`TRUE`, { order: sql`id` })
      .map(fieldsOf)
  // 住房 isn't found, is renamed to 居住 and then gets id 1. 其他 exists for both types, and the income
  // booking takes 3, not 2. 红包 keeps its word because this owner has such a category: tying comes
  // before renaming.
  expect(found('account', 5).map(entry => [entry.categoryName, entry.categoryId])).toEqual([
    ['居住', 1],
    ['其他', 3],
    ['红包', 4],
    ['宠物', null],
  ])
  // This owner has no category 红包, so the former name gives way to 礼金 and the id stays empty.
  expect(found('account', 6)).toMatchObject([{ categoryName: '礼金', categoryId: null }])
  expect(found('accountBudget', 5)).toMatchObject([{ categoryName: '居住', categoryId: 1 }, { categoryId: null }])
})

test('a budget holds until another one is set', async () => {
  const user = await person()
  const set = (year: number, month: number, amount: number, categoryName = '') =>
    user('POST /tallora/account/budget/create', { year, month, amount, categoryName })
  await set(2026, 12, 3000)
  await set(2026, 12, 500, '餐饮')
  await set(2027, 2, 1000)
  // Setting the same month again replaces its 1000, and the refused -1 after it must leave the
  // 4000 alone.
  expect((await set(2027, 2, 4000)).code).toBe(0)
  expect((await set(2027, 2, -1)).msg).toBe('请输入有效金额')
  const budgets = async (year: number, month: number) => {
    const { data } = await user<{ categoryName: string; amount: number }[]>(
      `GET /tallora/account/budget/list?year=${year}&month=${month}`,
    )
    return Object.fromEntries(data.map(({ categoryName, amount }) => [categoryName, amount]))
  }
  expect(await budgets(2026, 11)).toEqual({})
  expect(await budgets(2027, 1)).toEqual({ '': 3000, 餐饮: 500 })
  // Each category looks back by itself: the whole month's budget is February's, that for 餐饮 still
  // December's. January above gets both from December, and November, before the first one, has
  // none.
  expect(await budgets(2027, 3)).toEqual({ '': 4000, 餐饮: 500 })
})

test('an imported transaction is decided once, and books what it was', async () => {
  const user = await person()
  const bring = async (item: object) => (await user<number>('POST /test/import', item)).data
  const first = await bring({
    amount: 12.3,
    description: '午餐',
    suggestedCategoryName: '餐饮',
    transactionTime: '2027-01-30T12:00:00',
  })
  const second = await bring({ amount: 8, merchant: '便利店', reviewType: 2 })
  const third = await bring({ amount: 5, reviewType: 2 })
  const decide = async (way: string, id: number) =>
    (await user(`POST /tallora/account/review-queue/${way}`, { id, notes: '' })).code
  // The calls run one after the other, so the first approval settles the item and both later
  // decisions are refused, whichever way they go.
  expect([await decide('approve', first), await decide('approve', first), await decide('reject', first)]).toEqual([
    0, 400, 400,
  ])
  expect([await decide('approve', second), await decide('reject', third)]).toEqual([0, 0])
  // The second item has no time, description or suggested category: it falls back to today, the
  // merchant and 其他.
  expect((await user('GET /tallora/account/list')).data).toMatchObject([
    { amount: 8, categoryName: '其他', remark: '便利店', accountDate: '2027-02-01' }, // the user's day
    { amount: 12.3, categoryName: '餐饮', remark: '午餐', accountDate: '2027-01-30', type: 1 },
  ])
  expect((await user('GET /tallora/account/review-queue/pending-count')).data).toBe(0)
  // The latest item comes first. The first one is missing because it was brought without this
  // reviewType.
  expect((await user('GET /tallora/account/review-queue/list-by-type?reviewType=2')).data).toMatchObject([
    { id: third, status: 2, userAction: 3 },
    { id: second, status: 1, userAction: 1, reviewedAt: '2027-02-01T01:00:00' },
  ])
  const stranger = await person()
  // Another user's item is answered as if it didn't exist.
  expect((await stranger('POST /tallora/account/review-queue/approve', { id: first })).msg).toBe('记录不存在或已删除')
})

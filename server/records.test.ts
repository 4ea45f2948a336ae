/*
 * Checks how declared kinds of records behave, from the calls of the app down to the tables. Four
 * small kinds that lean on each other are declared first and put behind the calls of a started
 * server. The tests that speak as `ann` and `bob` share that server and its data, so their order
 * counts: toy 1 of the first test is looked for in later ones. Other tests open a database of
 * their own in memory, prepare the kinds they need there, and call the kinds directly as owner 5.
 */
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { withOwnIds } from '#core/merge'
import type { Session } from '#core/session'
import type { Fields } from '#core/value'
import { Db, sql } from './database'
import { doDue } from './due'
import { dateTime, day, flag, id, list, number, oneOf, record, text, whole, words } from './fields'
import { figureOf } from './figures'
import { erase } from './hidden'
import { kinds, type Row } from './kinds'
import { ownerOf } from './owner'
import { Records, records, trash } from './records'
import { deletionOf, restore } from './removals'
import { routes } from './routes'
import { giveOwnIds } from './table'
import { callerOf, sampleKind, startServer } from './testing'
import { Turns } from './turns'

/**
 * Between them the fields cover a required text, numbers, a choice, a flag, a day, words and a
 * list of records. `score` is locked: what a sender says of it is dropped, but code on the server
 * can write it.
 */
const fields = {
  title: text(10).named('标题').chosen.required,
  price: number,
  state: oneOf(0, 1, 2),
  isPinned: flag,
  due: day,
  marks: words(5).named('标签'),
  score: whole.locked,
  parts: list(record({ name: text(5), done: flag }), 2).named('部件'),
}
/**
 * `offline` sends an unfiltered `GET /list` down the path for devices that keep the whole list,
 * while a filter or `pageNo` leads to the ordinary ones.
 */
const toys = records(sampleKind('toy'), fields, {
  filters: ['state', 'isPinned'],
  search: { title: ['title'] },
  offline: true,
})
/**
 * A wheel goes into the trash and comes back with its toy. `counted` keeps two figures for each
 * toy, the number of its wheels and the sum of their `size`, which must follow every write.
 */
const wheels = records(
  'toyWheel',
  { toyId: id.partOf('toy'), size: whole },
  { backup: false, counted: { by: 'toyId', sums: ['size'] } },
)

/**
 * `toyTitle` is a copy of the toy's `title`. Nobody passes it when a label is made, and renaming
 * the toy has to change it in all its labels.
 */
const labels = records(
  sampleKind('toyLabel', { copies: { toyTitle: ['toyId', 'title'] } }),
  { toyId: id.tiedTo('toy'), toyTitle: text(10) },
  { backup: false },
)
/**
 * A box belongs to a toy and may lie in another box, so moving or deleting one concerns a whole
 * tree.
 */
const boxes = records(
  sampleKind('toyBox'),
  { toyId: id.partOf('toy'), boxId: id.or(null).partOf('toyBox') },
  { offline: true },
)

const modules = [
  routes('/toy', toys.crud, {
    'PUT /finish': {
      query: { id },
      // The sender can't set `score`, so the 10 in the answer proves that the server's own update
      // gets past the lock.
      run: ({ user, query }) => toys.update(user, query.id, { state: 2, score: 10 }).score,
    },
    'POST /three': {
      run: ({ user }) => {
        // Two good toys are written before the third, without a title, is refused. That leaves
        // something to undo when the request fails.
        for (const title of ['a', 'b']) toys.create(user, { title })
        return toys.create(user, {})
      },
    },
    'PUT /batch': { body: list(id, 3), run: ({ user, body }) => toys.count(user, { id: body }) },
    'POST /labels': {
      query: { id, count: whole },
      run({ user, query }) {
        for (let i = 0; i < query.count; i++) labels.create(user, { toyId: query.id })
      },
    },
    'GET /labels': { query: { toyTitle: text(10) }, run: ({ user, query }) => labels.count(user, query) },
    'PUT /due': {
      // The work is awaited in `prepare`, and the function it returns gives the answer. So whoever
      // gets `true` knows that the postponed copies are written.
      prepare: async ({ house }) => {
        await doDue(new Turns(), house)
        return () => true
      },
    },
    'GET /today': { run: ({ user }) => user.now },
  }),
  routes('/wheel', wheels.crud),
]
const { app, call, person } = await startServer({ modules: [...modules, (await import('./modules/auth')).default] })
const ann = await person()
const bob = await person()
const registered = async (i: number) =>
  (await call<Session>('POST /member/auth/register', { mobile: `1370000000${i}`, password: '1234' })).data.accessToken

test('a record is made, read, changed in part, and only what is declared is taken', async () => {
  // `id`, `owner` and the `x` within a part are not to be taken, `score` is locked, the price
  // comes as a string and the day with a time behind it. `made` below shows what is left of this.
  const sent = {
    id: 77,
    title: '车',
    price: '9.5',
    score: 99,
    owner: 2,
    due: '2026-02-28T09:00:00',
    parts: [{ name: '轮', x: 1 }],
  }
  const { data: id } = await ann('POST /toy/create', sent)
  const made = {
    id,
    title: '车',
    price: 9.5,
    state: 0,
    isPinned: false,
    due: '2026-02-28',
    score: 0,
    parts: [{ name: '轮', done: false }],
  }
  expect((await ann(`GET /toy/detail?id=${id}`)).data).toMatchObject(made)
  // The id may come as a string. `null` empties `due`, whereas fields that aren't sent, such as
  // `title` and `parts`, keep their values; `score` stays 0 in spite of the 99.
  expect(await ann('PUT /toy/update', { id: `${id}`, isPinned: true, due: null, score: 99 })).toMatchObject({
    code: 0,
    data: true,
  })
  expect((await ann(`GET /toy/get?id=${id}`)).data).toMatchObject({ ...made, isPinned: true, due: null })
  expect((await ann(`PUT /toy/finish?id=${id}`)).data).toBe(10)
})

// A field with a name is refused by that name, the others with the general words. The title has 11
// characters where 10 are allowed. The two marks have just five between them and are still too
// long, so the limit counts more than their bare characters.
test.each([
  [{}, '请填写标题'],
  [{ title: ' ' }, '请填写标题'],
  [{ title: '12345678901' }, '标题最多 10 个字'],
  [{ title: 'a', marks: ['一二三', '四五'] }, '标签最多 5 个字'],
  [{ title: 'a', state: 3 }, '内容不正确'],
  [{ title: 'a', price: 'x' }, '内容不正确'],
  [{ title: 'a', due: '2026-02-30' }, '内容不正确'],
  [{ title: 'a', due: '1899-12-31' }, '内容不正确'],
  [{ title: 'a', due: '2100-12-31T23:00:00Z' }, '内容不正确'], // in Shanghai it is 2101
  [{ title: 'a', parts: [{}, {}, {}] }, '部件最多 2 项'],
  [{ title: 'a', parts: 5 }, '部件不正确'],
  [[], '内容不正确'],
])('%j is refused: %s', async (sent, msg) => {
  expect(await ann('POST /toy/create', sent)).toEqual({ code: 400, msg, data: null })
})

test("another's records are as good as missing", async () => {
  // The whole answer is kept for comparison, not just its code: if a word differed, `bob` could
  // find out which ids exist. Toy 1 is `ann`'s, from the first test.
  const missing = await ann('GET /toy/detail?id=99')
  expect(missing.code).toBe(410)
  expect(await bob('GET /toy/detail?id=1')).toEqual(missing)
  expect(await bob('PUT /toy/update', { id: 1, title: 'x' })).toEqual(missing)
  // An id that a device made up, and that is unknown here, must give the same answer as a number.
  expect(await bob('PUT /toy/update', { id: 'temp_1', title: 'x' })).toEqual(missing)
  expect(await bob('DELETE /toy/delete?id=1')).toEqual(missing)
  // Not even a part may be added to somebody else's toy, though the wheel itself would be `bob`'s.
  expect(await bob('POST /wheel/create', { toyId: 1 })).toEqual(missing)
  expect((await bob('GET /toy/list')).data).toEqual([])
})

test('what repeats the words of another record follows it: thousands at once, the rest when nobody waits', async () => {
  const { data: id } = await bob('POST /toy/create', { title: '船' })
  // 5100 is 100 more than one update changes at once, so some labels still have the old title
  // until the postponed work is done.
  await bob(`POST /toy/labels?id=${id}&count=5100`)
  const renamed = async () => (await bob(`GET /toy/labels?toyTitle=${encodeURIComponent('帆船')}`)).data
  await bob('PUT /toy/update', { id, title: '帆船' })
  expect([5000, 5100]).toContain(await renamed()) // the minute's work may come just now
  await bob('PUT /toy/due')
  expect(await renamed()).toBe(5100)
  await bob(`DELETE /toy/delete?id=${id}`)
})

test('lists are filtered, searched and cut into pages, newest first', async () => {
  // `%` and `_` are wildcards in SQL's LIKE. If the search didn't escape them, `100%` would also
  // find `100_` and `1000`, and `0_` would find three titles instead of one.
  for (const title of ['100%', '100_', '1000', '车2']) await ann('POST /toy/create', { title, state: 1 })
  const titles = async (query: string) => {
    // With `pageNo` the answer is an object with `list` and `total`, without it a bare array;
    // `titles` reads both.
    const { data } = await ann<{ list?: Row<typeof fields>[] } & Row<typeof fields>[]>(`GET /toy/list?${query}`)
    return (data.list ?? data).map(({ title }) => title)
  }
  expect(await titles('')).toEqual(['车2', '1000', '100_', '100%', '车'])
  expect(await titles('state=1&title=100%25')).toEqual(['100%'])
  expect(await titles('title=0_')).toEqual(['100_'])
  // An empty `state=` counts as not asked. Read as 0 it would find nothing, since the pinned toy
  // was finished and has state 2.
  expect(await titles('isPinned=true&state=')).toEqual(['车'])
  // Of five toys, newest first, the second page of two holds the third and the fourth.
  expect(await titles('pageNo=2&pageSize=2')).toEqual(['100_', '100%'])
  // `total` counts all four matches, though the page holds one.
  expect((await ann('GET /toy/page?state=1&pageSize=1')).data).toMatchObject({ list: [{ title: '车2' }], total: 4 })
  const { data } = await ann<{ id: number }[]>('GET /toy/list')
  // A string of digits is as good as the number, and `x` neither matches a record nor spoils the
  // request: two are counted.
  expect((await ann('PUT /toy/batch', [data[0]!.id, `${data[1]!.id}`, 'x'])).data).toBe(2)
})

test('a request writes all or nothing', async () => {
  const before = (await ann<[]>('GET /toy/list')).data.length
  expect((await ann('POST /toy/three')).msg).toBe('请填写标题')
  expect((await ann<[]>('GET /toy/list')).data).toHaveLength(before)
})

test('a write that comes again under its id counts once; a refusal may be tried again', async () => {
  const id = { 'change-id': 'change_1' }
  // The refusal must not be remembered under the id, or the corrected write that follows would get
  // the 400 again.
  expect((await ann('POST /toy/create', {}, id)).code).toBe(400)
  const send = () => ann('POST /toy/create', { title: '一' }, id)
  // Both are under way at once, so the second can't rely on the first having been answered. It
  // still has to get the same answer and make no second toy.
  const [made, copy] = await Promise.all([send(), send()])
  expect(made.code).toBe(0)
  expect([copy, await send()]).toEqual([made, made])
  // Ids of changes count per person: `bob` may use the same one and gets a record of his own.
  expect((await bob('POST /toy/create', { title: '一' }, id)).data).not.toBe(made.data)
  expect((await ann<[]>('GET /toy/list?title=一')).data).toHaveLength(1)
  // by its id alone, not by what it says; and another call under the id is a write of its own
  expect((await ann('POST /toy/create', { title: '二' }, id)).data).toBe(made.data)
  expect((await ann(`DELETE /toy/delete?id=${made.data}`, undefined, id)).code).toBe(0)
  expect((await ann<[]>('GET /toy/list?title=一')).data).toHaveLength(0)
})

test('what is deleted waits in the trash with its parts, and comes back whole', async () => {
  const db = new Db(':memory:')
  // A new database has no tables until the kinds are prepared, and deleting touches several kinds,
  // the trash among them.
  for (const kind of kinds.values()) kind.prepare(db)
  // The third argument is the time in milliseconds, here the start of 1970, so the test doesn't
  // depend on the real clock.
  const user = ownerOf(5, db, 0)
  const toy = toys.create(user, { title: '车' })
  const [kept, other] = [toys.get(user, toy), toys.create(user, { title: '船' })]
  // Two wheels belong to the toy that is deleted and one to the other, so one toy and one wheel
  // must remain.
  for (const toyId of [toy, toy, other]) wheels.create(user, { toyId, size: 3 })
  toys.remove(user, toy)
  expect([toys.count(user), wheels.count(user)]).toEqual([1, 1])

  const entry = trash.first(user)
  expect(entry).toMatchObject({ dataType: 'toy', dataTitle: '车' })
  restore(user, entry!.id)
  expect(toys.get(user, toy)).toEqual({ ...kept, version: expect.any(Number) }) // it is news to devices
  expect(wheels.find(user, { toyId: toy })).toHaveLength(2)
  expect(trash.count(user)).toBe(0)
})

test('what an older server deleted lies in the trash with its parts, and comes back with them', () => {
  const db = new Db(':memory:')
  for (const kind of kinds.values()) kind.prepare(db)
  const user = ownerOf(5, db, 0)
  const toyId = toys.create(user, { title: '车' })
  const wheel = wheels.get(user, wheels.create(user, { toyId, size: 3 }))
  // The older form of an entry: `rows` holds the deleted records whole, the toy first and its
  // parts after it.
  const rows = [
    { kind: 'toy', row: toys.get(user, toyId) },
    { kind: 'toyWheel', row: wheel },
  ]
  toys.removeForGood(user, toyId)
  trash.create(user, { dataType: 'toy', recordId: toyId, rows })
  // One step counts as done, so `prepare` runs the second alone. It notes every row after the
  // first as hidden under this entry, here the wheel, and by that note `deletionOf` finds the
  // entry from the wheel's id.
  db.run(sql`UPDATE form SET steps = 1 WHERE kind = 'trash'`)
  trash.prepare(db)
  restore(user, deletionOf(user, 'toyWheel', wheel.id)!)
  expect([toys.count(user), wheels.find(user)]).toEqual([1, [wheel]])
})

test('of what is deleted for good the parts are erased bit by bit, and their room is free', () => {
  const db = new Db(':memory:')
  for (const kind of kinds.values()) kind.prepare(db)
  const user = ownerOf(5, db, 0)
  const toyId = toys.create(user, { title: '车' })
  for (let size = 0; size < 300; size++) wheels.create(user, { toyId, size })
  // `first` is the newest wheel, of size 299. The sizes 0 to 299 add up to 44,850, and the change
  // to 1299 adds 1000, which makes 45,850. So the sum has to follow updates, too.
  wheels.update(user, wheels.first(user)!.id, { size: 1299 })
  const figures = () => ['', 'size'].map(name => figureOf(user, 'toyWheel', toyId, name))
  expect(figures()).toEqual([300, 45_850])
  toys.remove(user, toyId)
  // The figures drop to 0 as soon as the toy is in the trash, although the 300 rows are still in
  // the table.
  expect(figures()).toEqual([0, 0])
  const left = () => db.get(sql`SELECT count(*) AS wheels, (SELECT total(bytes) FROM room) AS bytes FROM toyWheel`)
  // As long as the trash has the entry, erasing must leave its parts alone, or it couldn't come
  // back whole.
  for (const piece of erase(db)) piece()
  expect(left()).toMatchObject({ wheels: 300 })
  trash.remove(user, trash.first(user)!.id)
  const pieces = erase(db)
  // `erase` yields functions, and nothing is deleted until one is called. The first takes 200 of
  // the 300 wheels and leaves 100; the loop below runs the rest.
  pieces.next().value?.()
  expect(left()).toMatchObject({ wheels: 100 })
  for (const piece of pieces) piece()
  expect(figures()).toEqual([0, 0])
  expect(left()).toEqual({ wheels: 0, bytes: 0 })
})

test('boxes lie in boxes of the same toy, never in themselves, and go along with what they lie in', () => {
  const db = new Db(':memory:')
  for (const kind of kinds.values()) kind.prepare(db)
  const user = ownerOf(5, db, 0)
  const [car, ship] = ['车', '船'].map(title => toys.create(user, { title })) as [number, number]
  const box = (toyId: number, boxId: number | null = null) => boxes.create(user, { toyId, boxId })
  const outer = box(car)
  const inner = box(car, outer)
  const innermost = box(car, inner)
  const elsewhere = box(ship)
  // Refused in turn are the box itself, the one in it, the one deeper down, and a box of another
  // toy. The first three would close a ring.
  for (const boxId of [outer, inner, innermost, elsewhere])
    expect(() => boxes.update(user, outer, { boxId })).toThrow('不能放在这里')
  // `inner` can't go to the other toy alone, since the box it lies in would stay behind.
  expect(() => boxes.update(user, inner, { toyId: ship })).toThrow('不能放在这里')

  // `outer` lies in no box, so it may move, and both boxes within it must change their `toyId`
  // along with it.
  boxes.update(user, outer, { toyId: ship })
  const lieIn = (toyId: number) => boxes.find(user, { toyId }).map(({ id }) => id)
  expect(lieIn(ship)).toEqual([elsewhere, innermost, inner, outer])

  // alone, then with all that lies in it; what comes back without its outer one stands beside it
  boxes.remove(user, innermost)
  boxes.remove(user, inner)
  toys.remove(user, ship)
  // The newest deletion comes first: the ship with what was left in it, then `inner`, then
  // `innermost`.
  const [whole, middle, first] = trash.find(user).map(({ id }) => id) as [number, number, number]
  expect(() => restore(user, first)).toThrow('请先恢复那一项')
  restore(user, whole)
  // The ship is back but `inner` is still in the trash, so `innermost` returns with `boxId` null
  // instead of pointing at a missing box.
  restore(user, first)
  expect(boxes.get(user, innermost)).toMatchObject({ toyId: ship, boxId: null })
  restore(user, middle)
  expect(boxes.get(user, inner)).toMatchObject({ toyId: ship, boxId: outer })
})

test('boxes that a backup has put thousands deep, or into each other, go all the same, and few move at once', () => {
  const db = new Db(':memory:')
  for (const kind of kinds.values()) kind.prepare(db)
  const user = ownerOf(5, db, 0)
  const [car, ship] = ['车', '船'].map(title => toys.create(user, { title })) as [number, number]
  // `insert` takes what `update` would refuse: 1001 is put into 1000 before that exists, and 1 and
  // 2 lie in each other.
  const put = (id: number, boxId: number) => boxes.insert(user, { id, toyId: car, boxId })
  db.transaction(() => {
    for (let id = 1001; id <= 5990; id++) put(id, id - 1)
    put(1000, 0)
    put(1, 2)
    put(2, 1)
  })
  // Moving 1000 would take 4991 boxes along, itself and those from 1001 to 5990.
  expect(() => boxes.update(user, 1000, { toyId: ship })).toThrow('一次最多移动 200 项')
  // Removing 1 must take 2 with it and then stop, though the ring leads back to 1. Removing 1000
  // must get through the whole chain.
  for (const id of [1, 1000]) boxes.remove(user, id)
  expect(boxes.count(user)).toBe(0)
})

test.each(['America/New_York', 'Asia/Shanghai', 'Pacific/Kiritimati'])(
  'in %s, too, the trash keeps everything for its thirty days',
  zone => {
    const db = new Db(':memory:')
    trash.prepare(db)
    const day = 86_400_000
    const user = ownerOf(5, db, 0, zone)
    trash.create(user, { dataTitle: '车', rows: [] })
    // One millisecond before thirty days are over the entry must be there, and one before 32 days
    // it must be gone. The time between is left open, as the zones begin their days at different
    // hours.
    const left = [30, 32].map(days => {
      trash.tidy(db, days * day - 1)
      return trash.count(user)
    })
    expect(left).toEqual([1, 0])
  },
)

test("a field declared today stands beside yesterday's records", () => {
  const db = new Db(':memory:')
  // The table has no column for most fields and has one, `gone`, that no field declares. `prepare`
  // must add the missing ones, and old rows then read as the fields' empty values.
  db.run(sql`CREATE TABLE toy (id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER NOT NULL, title TEXT, gone TEXT)`)
  db.run(sql`INSERT INTO toy (owner, title, gone) VALUES (5, '旧', 'x')`)
  toys.prepare(db)
  const user = ownerOf(5, db, 0)
  expect(toys.get(user, 1)).toMatchObject({ title: '旧', price: 0, isPinned: false, due: null, parts: [] })
  expect(toys.update(user, 1, { isPinned: true }).isPinned).toBe(true)
  expect(toys.first(user)?.isPinned).toBe(true)
})

test('what stands in older lists gets the ids that apps find, too', () => {
  const db = new Db(':memory:')
  // Two steps with the same title must still get different ids.
  const list = [{ title: '米' }, { title: '米', completed: true }]
  db.run(sql`CREATE TABLE toy (id INTEGER PRIMARY KEY, steps TEXT)`)
  db.run(sql`INSERT INTO toy (steps) VALUES (${JSON.stringify(list)}), ('[]'), (NULL)`)
  giveOwnIds('toy', 'steps')(db)
  const [kept, ...others] = db.all<{ steps: string }>(sql`SELECT steps FROM toy`).map(({ steps }) => steps)
  // The ids have to equal those that `withOwnIds` gives to the same list by itself, so they must
  // follow from the content. An empty list and NULL stay as they were.
  expect([JSON.parse(kept!), others]).toEqual([withOwnIds(list), ['[]', null]])
  expect(JSON.parse(kept!)).toMatchObject(list)
  expect(new Set(withOwnIds(list).map(step => (step as Fields).id)).size).toBe(2)
})

test('steps bring an older database to the form of today, each once', () => {
  const db = new Db(':memory:')
  db.run(sql`CREATE TABLE badge (id INTEGER PRIMARY KEY AUTOINCREMENT, owner INTEGER, code TEXT, cost INTEGER)`)
  // This index isn't unique, yet the kind declares `code` unique. The last line shows that
  // `prepare` enforces it all the same.
  db.run(sql`CREATE INDEX "badge code" ON badge (owner, "code")`)
  for (const cost of [1, 2, 3])
    db.run(sql`INSERT INTO badge (owner, code, cost) VALUES (5, ${cost > 1 ? 'a' : 'b'}, ${cost})`)
  const badges = (steps: ((db: Db) => void)[]) =>
    new Records('badge', { code: text(5), price: whole }, { unique: ['code'], steps })
  // `price` can be filled here because `prepare` adds new columns before it runs the steps.
  const rename = (db: Db) => db.run(sql`UPDATE badge SET price = cost`)
  const merge = (db: Db) =>
    db.run(sql`DELETE FROM badge WHERE id NOT IN (SELECT max(id) FROM badge GROUP BY owner, code)`)
  const user = ownerOf(5, db, 0)
  // The step succeeds, but two rows have the code `a`, so the unique index fails.
  expect(() => badges([rename]).prepare(db)).toThrow('UNIQUE')
  // The first step must still count as done after that failure, or it would throw here. `merge`
  // then keeps the highest id of each code, which leaves `a` with 3 and `b` with 1.
  const kind = badges([() => expect.unreachable('it was done before'), merge])
  kind.prepare(db)
  expect(kind.find(user)).toMatchObject([
    { code: 'a', price: 3 },
    { code: 'b', price: 1 },
  ])
  expect(() => kind.create(user, { code: 'a' })).toThrow('UNIQUE')
})

test('no browser keeps what somebody owns, and long answers are compressed', async () => {
  // A new account, so that 501 toys don't get into the lists of `ann` and `bob`.
  const token = await registered(1)
  const write = callerOf(app, token)
  for (let i = 0; i < 501; i++) await write('POST /toy/create', { title: `${i}` })
  const headers = { authorization: `Bearer ${token}`, 'accept-encoding': 'gzip, br' }
  const long = await app.inject({ url: '/api/toy/list', headers })
  expect(long.headers).toMatchObject({ 'cache-control': 'no-store', 'content-encoding': 'gzip' })
  expect(long.headers.etag).toBeUndefined()
  expect(long.rawPayload.length).toBeLessThan(10_000)
  // The list of one's own records isn't cut at the 200 that hold for records others show to
  // everybody.
  expect(JSON.parse(gunzipSync(long.rawPayload).toString()).data).toHaveLength(501)
})

test('errors of the wire are answered like any other refusal', async () => {
  expect((await call('GET /toy/list')).code).toBe(401)
  expect((await ann('GET /toy/nothing')).code).toBe(404)
  // A known path with a wrong method is answered like an unknown path.
  expect((await ann('PATCH /toy/list')).code).toBe(404)
  expect((await ann('POST /toy/create', '{"title":', { 'content-type': 'application/json' })).code).toBe(400)
  expect((await ann('POST /toy/create', 'x', { 'content-type': 'text/plain' })).code).toBe(400)
  expect((await ann('POST /toy/create', { title: 'x'.repeat(11_000_000) })).code).toBe(413)
  expect(app.printRoutes()).toBeTruthy()
})

// An unknown zone falls back to Shanghai's clock, as the equal first and third results show. New
// York is four hours behind UTC in July, so there it is still the last day of June.
test.each([
  ['Asia/Shanghai', '2026-12-31T23:30:00Z', '2027-01-01T07:30:00'],
  ['America/New_York', '2026-07-01T03:30:00Z', '2026-06-30T23:30:00'],
  ['nowhere', '2026-12-31T23:30:00Z', '2027-01-01T07:30:00'],
])('in %s the clock shows %s as %s', (zone, at, now) => {
  expect(ownerOf(1, new Db(':memory:'), Date.parse(at), zone)).toMatchObject({ now, today: now.slice(0, 10) })
})

// A time without an offset is kept as it stands; one with an offset is turned into Shanghai's:
// 08:30 at +09:00 is 23:30 UTC and so 07:30. In the second column `undefined` means refused, while
// `null` is a value that is kept.
test.each([
  ['2027-01-01', '2027-01-01T00:00:00'],
  ['2027-01-01 08:30', '2027-01-01T08:30:00'],
  ['2026-12-31T23:30:00.000Z', '2027-01-01T07:30:00'],
  ['2027-01-01T08:30:00+09:00', '2027-01-01T07:30:00'],
  ['', null],
  ['2027-02-29', undefined],
  ['2027-01-01T25:00', undefined],
  ['2027-01-01T08:30:00+99:99', undefined],
])('the date-time %j is kept as %j', (sent, kept) => {
  const read = () => dateTime.read(sent, 'Asia/Shanghai')
  if (kept === undefined) expect(read).toThrow('内容不正确')
  else expect(read()).toBe(kept)
})

// Who gets what of a record that several people see: by list, by search, by its id, and by each write.
import { expect, test } from 'vitest'
import { declaredKinds } from '#core/kinds'
import { limitTexts } from '#core/limits'
import type { Fields } from '#core/value'
import { type Field, flag, id, limited, type Shape, text, within } from './fields'
import { markedWith } from './groups'
import { kinds, type Options } from './kinds'
import { newsFor } from './news'
import { records } from './records'
import { routes } from './routes'
import { everybody, votes } from './sharing'
import { sampleKind, startServer } from './testing'

/**
 * `stamp` is a field of the record but isn't named in `maker`, so openFields leaves it out of
 * whatever the app sends. The `helps` write of the notice case brings just this field.
 */
const notices = records(
  'notice',
  { title: text(20), isPublic: flag, stamp: text(20) },
  {
    backup: false,
    search: { title: ['title'] },
    shared: { with: everybody('isPublic'), maker: ['title', 'isPublic'] },
  },
)
/**
 * Names no `with`: a line has the audience of the notice that `noticeId` names, and is out of
 * sight once that notice is.
 */
const lines = records(
  'noticeLine',
  { noticeId: id.partOf('notice'), title: text(20) },
  { backup: false, shared: { maker: ['noticeId', 'title'] } },
)
/**
 * Two fields name records here. audienceOfWhole passes over `replyTo`, which names the remark's
 * own kind, and takes the audience of the notice.
 */
const remarks = records(
  'remark',
  { noticeId: id.about('notice'), replyTo: id.or(null).about('remark'), title: text(20) },
  { backup: false, shared: { maker: ['noticeId', 'replyTo', 'title'] } },
)
/**
 * Members may write `title` but not `familyId`: they can reword a wish, but can't take it out of
 * its family. As `title` stands in `members`, they also get to read in `replaced` what became of
 * their texts.
 */
const wishes = records(
  sampleKind('sampleWish', { sharedIn: ['family'] }),
  {
    title: limited(limitTexts('sampleWish', { title: { name: '标题', longest: 20 } }).title),
    familyId: id.or(null).tiedTo('group'),
  },
  {
    offline: true,
    search: { title: ['title'] },
    shared: { with: markedWith('familyId'), maker: ['title', 'familyId'], members: ['title'] },
  },
)
const stars = votes('star', 'notice', within(1, 5))

/**
 * Eager, so that the modules are loaded before the server starts and before a test goes through
 * `kinds`. Test files are left out: importing one would run its tests here.
 */
const all = import.meta.glob<Map<string, never>>(['./modules/*.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
})
/**
 * The routes below are added to the real ones. `routes` puts the base between method and path:
 * 'GET /all' becomes 'GET /notice/all'.
 */
const { app, person } = await startServer({
  modules: [
    ...Object.values(all),
    routes('/notice', notices.crud, {
      'GET /all': { query: notices.asked, run: ({ user, query }) => notices.list({ reader: user }, query) },
      'GET /house': {
        open: true,
        reads: ['notice', 'star'],
        // `house` is an Owner and not a Reader, so `find` asks for owner = house.id alone: notices
        // that people make aren't in this answer, public or not.
        run: ({ house }) => notices.find(house).map(({ id }) => stars.figures(house, id)),
      },
      'GET /lines': { query: { noticeId: id }, run: ({ user, query }) => lines.find({ reader: user }, query) },
      'POST /star': {
        body: { id, value: within(1, 5) },
        run: ({ user, body }) => stars.say(user, body.id, body.value),
      },
      'GET /stars': { query: { id }, run: ({ user, query }) => stars.figures(user, query.id) },
      'GET /news': { run: ({ user }) => newsFor(user) },
    }),
    routes('/line', lines.crud),
    routes('/wish', wishes.crud),
    routes('/remark', remarks.crud),
  ],
})
/**
 * Takes 'METHOD /path', then a body and headers where there are any, and gives the `code`, `data`
 * and `msg` of the answer.
 */
type Person = Awaited<ReturnType<typeof person>>

/** A family of three, which the last one leaves; a stranger knows its number. */
async function family() {
  const [maker, member, former, stranger] = [await person(), await person(), await person(), await person()]
  const { data } = await maker<{ id: number; inviteCode: string }>('POST /tallora/family/create', { name: '家' })
  const join = (user: Person) => user(`POST /tallora/family/accept-invite?inviteCode=${data.inviteCode}`)
  // The order of joining counts: tests below pick people from the list of members by their place,
  // where 0 is the maker, 1 the member and 2 the one who leaves.
  await join(member)
  await join(former)
  const leave = () => former(`POST /tallora/family/leave?familyId=${data.id}`)
  return { maker, member, former, stranger, familyId: data.id, join, leave }
}

/**
 * What `finds` gives for a list or a search: whether the record was in it.
 */
const [seen, hidden] = [true, false]
/**
 * 403 is for a record that one sees but may not change so, 410 for one that one doesn't see. For
 * such a record it is 412 where the write brings a typed text: a stranger's `title` for a task
 * gets 412, his `status` 410.
 */
const [done, forbidden, gone, homeless] = [0, 403, 410, 412]

/**
 * `member` and `stranger` hold six results in the order in which `gets` asks: list, search,
 * detail, the write of `helps`, the write of `changes`, deletion. For a task a member has done,
 * done, forbidden, forbidden at the end: he reads it and sets its status, but may neither retitle
 * nor delete it. Where a record is public, both rows are the same, since the family makes no
 * difference there.
 */
const cases = [
  {
    kind: 'task',
    path: '/tallora/task',
    record: { title: '买菜' },
    by: { list: 'list', search: 'list?title=买' },
    helps: { status: 2 },
    changes: { title: '改' },
    member: [seen, seen, done, done, forbidden, forbidden],
    stranger: [hidden, hidden, gone, gone, homeless, gone],
  },
  {
    kind: 'account',
    path: '/tallora/account',
    record: { amount: 12.5, categoryName: '餐饮' },
    by: { list: 'list', search: 'list?categoryName=餐饮' },
    helps: { walletId: 1 },
    changes: { remark: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [hidden, hidden, gone, gone, homeless, gone],
  },
  {
    kind: 'schedule',
    path: '/tallora/schedule',
    record: { courseName: '高数', remark: '秘密' },
    by: { list: 'list', search: 'page' },
    helps: { color: 'red' },
    changes: { courseName: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [hidden, hidden, gone, gone, homeless, gone],
  },
  {
    kind: 'workspace',
    path: '/tallora/workspace',
    record: { name: '旅行', isPublic: true },
    by: { list: 'public-list', search: 'public-list' },
    helps: { isFavorite: true },
    changes: { name: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
  {
    kind: 'contentTemplate',
    path: '/tallora/template',
    record: { name: '周报', isPublic: true },
    by: { list: 'public-list', search: 'list-by-category?category=custom' },
    helps: { sortOrder: 1 },
    changes: { name: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
  {
    kind: 'smartTemplate',
    path: '/tallora/smart-template',
    record: { name: '周报', isPublic: true },
    by: { list: 'list', search: 'search-public?keyword=周' },
    helps: { isSystem: true },
    changes: { name: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
  {
    kind: 'feature_request',
    path: '/tallora/feature-request',
    record: { title: '夜间模式' },
    by: { list: 'list', search: 'list?status=pending' },
    helps: { status: 'done' },
    changes: { title: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
  {
    kind: 'forum_post',
    path: '/tallora/community/forum',
    record: { title: '大家好' },
    by: { list: 'list', search: 'list' },
    helps: { likeCount: 9 },
    changes: { title: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
  {
    kind: 'sampleWish',
    path: '/wish',
    record: { title: '去海边' },
    by: { list: 'list', search: 'list?title=去' },
    helps: { title: '去山里' },
    changes: { familyId: null },
    member: [seen, seen, done, done, forbidden, forbidden],
    stranger: [hidden, hidden, gone, homeless, gone, gone],
  },
  {
    kind: 'notice',
    path: '/notice',
    record: { title: '公告', isPublic: true },
    by: { list: 'all', search: 'all?title=公' },
    helps: { stamp: 'x' },
    changes: { title: '改' },
    member: [seen, seen, done, forbidden, forbidden, forbidden],
    stranger: [seen, seen, done, forbidden, forbidden, forbidden],
  },
]

test('whoever declares another kind says here who gets what of it', () => {
  // Leaves out kinds with a field that names a whole or a subject, such as noticeLine and remark:
  // who sees those follows from the other record, and needs no case of its own.
  const whole = [...kinds.values()].filter(
    ({ audience, fields }) => audience && !Object.values(fields).some(({ parent, subject }) => parent ?? subject),
  )
  // A new kind with an audience of its own fails here until it has a case above or is added to
  // these three. Both sides are sorted, as the order in which kinds were declared doesn't matter.
  expect(whole.map(({ kind }) => kind).sort()).toEqual(
    ['group', 'productCategory', 'spu', ...cases.map(({ kind }) => kind)].sort(),
  )
})

test('of what groups share and devices keep, these know it', () => {
  const shared = [...kinds.values()].flatMap(({ kind, audience }) => {
    // Marks are names of fields, groups are named without the last two letters: 'familyId' gives
    // 'family'.
    const groups = audience?.groups?.map(mark => mark.slice(0, -2))
    // Kinds that core/kinds doesn't declare are passed over, as the other side of the comparison
    // is built from `declaredKinds` alone.
    return groups && declaredKinds.has(kind) ? [[kind, groups]] : []
  })
  const known = [...declaredKinds].flatMap(([kind, { sharedIn }]) => (sharedIn ? [[kind, sharedIn]] : []))
  // As objects the two sides may list their kinds in any order, but the groups within a kind have
  // to stand in the same one.
  expect(Object.fromEntries(known)).toEqual(Object.fromEntries(shared))
})

test.each(cases)('what each gets of $path', async ({ path, record, by, helps, changes, member, stranger }) => {
  const people = await family()
  const { familyId } = people
  const { data: id } = await people.maker<number>(`POST ${path}/create`, { ...record, familyId })
  // Deletion comes last, since the other five need the record to be there. The calls wait for one
  // another, so that the codes stand in the order of the table.
  const gets = async (user: Person) => {
    const finds = async (list: string) => {
      // Some of the paths bring a query already: 'list' goes on with '?familyId=', 'list?title=买'
      // with '&familyId='.
      const { data } = await user<Fields[] | { list: Fields[] }>(
        `GET ${path}/${list}${list.includes('?') ? '&' : '?'}familyId=${familyId}`,
      )
      // A page answers with an object that holds `list`, other lists with the array itself.
      return ('list' in data ? data.list : data).some(each => each.id === id)
    }
    const found = [await finds(by.list), await finds(by.search)]
    const codes: number[] = []
    for (const [call, body] of [
      [`GET ${path}/detail?id=${id}`],
      [`PUT ${path}/update`, { id, ...helps }],
      [`PUT ${path}/update`, { id, ...changes }],
      [`DELETE ${path}/delete?id=${id}`],
    ] as const)
      codes.push((await user(call, body)).code)
    return [...found, ...codes]
  }
  // While he is still in the family, the one who will leave has to get just what the member gets.
  expect(await gets(people.former)).toEqual(member)
  await people.leave()
  // The same person is now measured against the stranger's row: having been in the family, and
  // knowing the record's id, gives him nothing.
  expect({
    member: await gets(people.member),
    former: await gets(people.former),
    stranger: await gets(people.stranger),
  }).toEqual({ member, former: stranger, stranger })
  // The maker comes last, because his deletion succeeds and would leave the others nothing to
  // find. His `helps` is answered with 0 even where it brings a field that he may not write, such
  // as `stamp`: that is left out, not refused.
  expect(await gets(people.maker)).toEqual([seen, seen, done, done, done, done])
})

/**
 * This and `make` drop the `code`, so a refused call shows only in what is compared afterwards.
 */
const listOf = async (user: Person, route: string) => (await user<Fields[]>(`GET ${route}`)).data
const make = async (user: Person, path: string, record: object) =>
  (await user<number>(`POST ${path}/create`, record)).data

test('others see what is shared, under their names of today, and nothing else', async () => {
  const { maker, member, familyId } = await family()
  await maker('PUT /member/user/update', { nickname: '妈妈' })
  const { id: userId } = (await maker<{ id: number }>('GET /member/user/get')).data
  await make(maker, '/tallora/task', { title: '私事' })
  // `entry` is spread last, so that it can take the family away again, as the first of the three
  // bookings does.
  const book = (entry: object) => make(maker, '/tallora/account', { amount: 5, familyId, ...entry })
  await book({ familyId: null })
  await book({ type: 2, remark: '工资' })
  await book({ remark: '菜', tags: '秘密' })
  // Has no `familyId`, and the family finds it all the same: courses are seen by the groups of
  // their maker without being marked.
  await make(maker, '/tallora/schedule', { courseName: '瑜伽', remark: '秘密', weekDay: 3 })

  expect(await listOf(member, `/tallora/task/list?familyId=${familyId}`)).toEqual([])
  const hers = { userId, memberName: '妈妈', sharedAs: 'reader' }
  const expenses = await listOf(member, `/tallora/account/list?familyId=${familyId}`)
  // The list has to be exactly this long: the booking without a family and the one of type 2,
  // though marked, both stay away.
  expect(expenses).toMatchObject([{ ...hers, remark: '菜', amount: 5 }])
  const courses = await listOf(member, `/tallora/schedule/list?familyId=${familyId}`)
  expect(courses).toMatchObject([{ ...hers, courseName: '瑜伽', weekDay: 3 }])
  // Searches the whole answer as text, so that what is hidden is found under whatever name it
  // might slip through.
  expect(JSON.stringify([expenses, courses])).not.toMatch(/秘密|138\d{8}/)
  // Without a `familyId` a list holds one's own records, and the member has made none.
  expect(await listOf(member, '/tallora/account/list')).toEqual([])
})

test('who ticks or assigns a task of another works in his name', async () => {
  const { maker, member, former, familyId, leave } = await family()
  const task = { title: '浇花', repeatType: 1, dueDate: '2030-01-01T08:00:00', familyId }
  const id = await make(maker, '/tallora/task', task)
  const people = await listOf(maker, `/tallora/family/members?familyId=${familyId}`)
  // The `id` of an entry in the list of members, which is something else than its `userId`. The
  // third to join is the one who leaves further down.
  const assigneeId = people[2]!.id
  expect((await member('PUT /tallora/task/update', { id, assigneeId })).code).toBe(0)
  expect((await member(`PUT /tallora/task/status?id=${id}&status=2`)).code).toBe(0)
  // The member's tick on a task that repeats makes the next one, in the maker's account and due a
  // day later: 1 January becomes 2 January. It keeps family and assignee, and stands first as the
  // newest.
  expect(await listOf(maker, '/tallora/task/list')).toMatchObject([
    { dueDate: '2030-01-02T08:00:00', familyId, assigneeId },
    { id, status: 2, assigneeId },
  ])
  expect(await listOf(member, '/tallora/task/list')).toEqual([])
  // Read anew at each call, since the same task has to lose its assignee once that person has
  // left.
  const next = async () => (await listOf(member, `/tallora/task/list?familyId=${familyId}&status=0`))[0]
  expect(await next()).toMatchObject({ assigneeId, assigneeName: people[2]!.nickname, sharedAs: 'member' })
  await leave()
  expect(await next()).toMatchObject({ assigneeId: null, assigneeName: null })
  expect(await listOf(former, '/tallora/task/list')).toEqual([])
})

test('who has left gives those who stay nothing to do, and hears no more of them', async () => {
  const { maker, former, familyId, leave } = await family()
  const id = await make(former, '/tallora/task', { title: '浇花', familyId })
  // Asked for before he leaves. The first in the list is the maker, to whom he tries to give the
  // task afterwards.
  const [{ id: assigneeId } = {}] = await listOf(former, `/tallora/family/members?familyId=${familyId}`)
  await leave()
  // The write itself is accepted, for the task is his own. Of its two fields the title is kept and
  // the assignee isn't, so nobody is notified.
  expect((await former('PUT /tallora/task/update', { id, title: '骚扰', assigneeId })).code).toBe(0)
  expect((await former(`GET /tallora/task/detail?id=${id}`)).data).toMatchObject({ title: '骚扰', assigneeId: null })
  expect(await listOf(maker, '/tallora/notification/list')).toEqual([])
})

test('what others ticked is left out of one’s own reports and insights, until one ticks it oneself', async () => {
  const { maker, member, familyId } = await family()
  const titles = ['买菜', '洗车', '浇花']
  const ids = await Promise.all(titles.map(title => make(maker, '/tallora/task', { title, familyId })))
  const tick = (user: Person, id?: number, status = 2) => user(`PUT /tallora/task/status?id=${id}&status=${status}`)
  const doneBy = async (user: Person) => {
    // From a day before now to a day after, so that neither the hour nor the time zone puts a tick
    // outside the report.
    const [startDate, endDate] = [-1, 1].map(days => new Date(Date.now() + days * 86_400_000))
    const { data: report } = await user<{ figures: Fields }>('POST /tallora/reports/weekly', { startDate, endDate })
    const { data: insight } = await user<Fields>('GET /tallora/insights/productivity')
    // Report and insights count by themselves, and have to come to the same number.
    return [report.figures.tasksDone, insight.completedTasks]
  }
  for (const id of ids) await tick(member, id)
  expect([await doneBy(maker), await doneBy(member)]).toEqual([
    [0, 0],
    [0, 0],
  ])
  // The member has left this task at 2. It goes back to 0 first, so that the step to 2 is the
  // maker's own: one of three then counts.
  for (const status of [0, 2]) await tick(maker, ids[0], status)
  expect(await doneBy(maker)).toEqual([1, 1])
})

test('what a member causes in another account ends for the day long before it is full, and for him alone', async () => {
  const { maker, member, former, familyId } = await family()
  // 50 subtasks of 200 characters make 10,000 characters a task, and with each tick another such
  // task comes into the maker's account.
  const subtasks = Array.from({ length: 50 }, () => ({ title: '长'.repeat(200) }))
  let id: unknown = await make(maker, '/tallora/task', { title: '浇花', subtasks, repeatType: 1, familyId })
  const tick = () => member<unknown>(`PUT /tallora/task/status?id=${id}&status=2`)
  let ticks = 0
  // Runs until a tick is refused; 1000 merely keeps it from running for ever. The body moves `id`
  // on to the task that the tick has made, before the next tick is sent. After a refusal the body
  // isn't run, so `id` still names an open task for the checks below.
  for (let reply = await tick(); reply.code === 0 && ticks < 1000; reply = await tick()) {
    ticks++
    id = (await listOf(member, `/tallora/task/list?familyId=${familyId}&status=0`))[0]!.id
  }
  expect(ticks).toBeGreaterThan(100)
  // Had the loop ended at its own bound, no limit would have been met. The lower bound makes sure
  // that a day's ordinary ticking stays far from it.
  expect(ticks).toBeLessThan(1000)
  expect(await tick()).toMatchObject({ code: 429, msg: '你今天替对方改得太多了，请明天再试' })
  // Another member isn't held back by what the first has used up. He sets the task to 0 again,
  // which leaves the maker something to tick.
  for (const status of [2, 0]) expect((await former(`PUT /tallora/task/status?id=${id}&status=${status}`)).code).toBe(0)
  expect((await maker(`PUT /tallora/task/status?id=${id}&status=2`)).code).toBe(0)
})

test('whoever is given tasks without end still finds his own notices', async () => {
  const { maker, member, familyId } = await family()
  // Made before the flood, so it is the oldest and has to be the last in the list.
  await make(maker, '/tallora/notification', { title: '自己的' })
  const [{ id: makers } = {}] = await listOf(member, `/tallora/family/members?familyId=${familyId}`)
  const id = await make(member, '/tallora/task', { title: '骚扰', familyId })
  const give = (assigneeId: unknown) => member('PUT /tallora/task/update', { id, assigneeId })
  // Takes the task back after each giving, so that the next giving is a change again. It stops at
  // the first refusal, and 600 rounds are more than the limit lets through.
  for (let i = 0; i < 600 && (await give(makers)).code === 0; i++) await give(null)
  expect((await give(makers)).msg).toBe('你今天替对方改得太多了，请明天再试')
  const notices = await listOf(maker, '/tallora/notification/list')
  expect(notices.length).toBeGreaterThan(100)
  expect(notices.at(-1)).toMatchObject({ title: '自己的' })
})

test("a member's text over the maker's, and the other way round: each finds what gave way unread", async () => {
  const { maker, member, familyId } = await family()
  const id = await make(maker, '/wish', { title: '去海边', familyId })
  // Both devices say that they had the first title before them, whatever has been written since,
  // as devices do that haven't heard of each other's changes.
  const write = (user: Person, device: string, title: string) =>
    user('PUT /wish/update', { id, title, before: { title: '去海边' } }, { 'device-id': device })
  await write(maker, 'hers', '去海边野餐')
  await write(member, 'his', '去海边游泳')
  await write(maker, 'hers', '去山里')
  // The first write finds '去海边', just what it names as `before`, and nothing gives way. The second
  // finds '去海边野餐', which its writer hadn't seen, so that is kept with the device it came from. The
  // third finds '去海边游泳' and keeps it likewise.
  const replaced = [
    { text: '去海边野餐', deviceId: 'hers' },
    { text: '去海边游泳', deviceId: 'his' },
  ]
  for (const user of [maker, member])
    expect(await listOf(user, `/wish/list?familyId=${familyId}`)).toMatchObject([{ title: '去山里', replaced }])
})

test('a mark counts while its maker is in the group: old records from the trash and new ones from a tunnel are his alone', async () => {
  const { member, former, familyId, leave, join } = await family()
  const old = await make(former, '/tallora/task', { title: '旧', familyId })
  // Deleted while its maker is still in the family, so the record lies in the trash with its mark.
  await former(`DELETE /tallora/task/delete?id=${old}`)
  await leave()
  await former(`POST /tallora/trash/restore/${(await listOf(former, '/tallora/trash'))[0]!.id}`)
  // Names a family that its maker has left, as a device does that was offline meanwhile. The task
  // is kept, the mark doesn't count.
  await make(former, '/tallora/task', { title: '隧道里写的', familyId })
  const titles = async (user: Person, query = '') =>
    (await listOf(user, `/tallora/task/list${query}`)).map(({ title }) => title)
  expect(await titles(former)).toEqual(['隧道里写的', '旧'])
  expect([await titles(member, `?familyId=${familyId}`), await titles(former, `?familyId=${familyId}`)]).toEqual([
    [],
    [],
  ])
  await join(former)
  // Coming back doesn't revive the old marks: neither task returns to the family by itself.
  expect(await titles(member, `?familyId=${familyId}`)).toEqual([])
})

test('who only looks at a team puts nothing into it, whichever way it comes; the record stays his', async () => {
  const [owner, viewer] = [await person(), await person()]
  const { data: teamId } = await owner<number>('POST /tallora/team/create', { name: '组' })
  const [team] = await listOf(owner, '/tallora/team/list')
  await viewer(`POST /tallora/team/join?inviteCode=${team!.inviteCode}`)
  const { id: userId } = (await viewer<{ id: number }>('GET /member/user/get')).data
  await owner(`PUT /tallora/team/member-role?teamId=${teamId}&userId=${userId}&role=viewer`)
  const records = [{ id: 5, title: '混进来的', teamId }]
  // A restored backup doesn't pass through the task's own `create`, so the rule about viewers has
  // to hold on this way too.
  const { data } = await viewer('POST /tallora/backup/restore', { dataType: 'task', records })
  // Nothing is refused: the record is taken in as the viewer's own, just without its team.
  expect(data).toMatchObject({ restored: 1, refused: [] })
  expect(await listOf(viewer, '/tallora/task/list')).toMatchObject([{ title: '混进来的', teamId: null }])
  expect(await listOf(owner, `/tallora/task/list?teamId=${teamId}`)).toEqual([])
})

test('each shows a few things to everybody, and a list of them tells no long ones', async () => {
  const [maker, reader] = [await person(), await person()]
  const path = '/tallora/smart-template'
  const templateData = JSON.stringify({ title: '长'.repeat(1000) })
  const create = (isPublic: boolean) => maker<number>(`POST ${path}/create`, { name: '周报', templateData, isPublic })
  const { data: id } = await create(true)
  const listed = async (user: Person) => (await listOf(user, `${path}/list`)).find(each => each.id === id)
  expect(await listed(reader)).toMatchObject({ name: '周报', sharedAs: 'reader' })
  // In a list `find` removes the fields in `details` from what others made. The maker's own row
  // comes back whole, and `detail` isn't a list, so the reader gets the long text there.
  expect(await listed(reader)).not.toHaveProperty('templateData')
  expect(await listed(maker)).toMatchObject({ templateData })
  expect((await reader(`GET ${path}/detail?id=${id}`)).data).toMatchObject({ templateData })

  // Starts at 1 because one is public already: 99 more make 100, and the next is refused.
  for (let i = 1; i < 100; i++) expect((await create(true)).code).toBe(0)
  expect((await create(true)).msg).toBe('最多公开 100 个')
  const own = await create(false)
  // A private one can be made beyond the hundred, but publishing it later meets the same limit.
  // Withdrawing another brings the count to 99 and makes room for it.
  expect((await maker(`PUT ${path}/update`, { id: own.data, isPublic: true })).msg).toBe('最多公开 100 个')
  await maker(`PUT ${path}/update`, { id, isPublic: false })
  expect((await maker(`PUT ${path}/update`, { id: own.data, isPublic: true })).code).toBe(0)
  for (let i = 0; i < 100; i++) await maker('POST /tallora/community/forum/create', { title: `${i}` })
  expect((await maker('POST /tallora/community/forum/create', { title: '又一篇' })).msg).toMatch(/最多 100 条/)
})

test('whoever declares another public kind says which of its fields are too long for a list', () => {
  // Tries the field instead of asking for its limit: long is whatever takes 2001 characters and
  // gives back something other than its initial value. A field that refuses them throws, and
  // counts as short.
  const isLong = (field: Field<unknown>) => {
    try {
      return field.read('长'.repeat(2001), '') !== field.initial
    } catch {
      return false
    }
  }
  const long = [...kinds.values()].flatMap(records => {
    // `options` is protected in Rows; Reflect.get reads it without a complaint from the type
    // checker.
    const { shared }: Options<Shape> = Reflect.get(records, 'options')
    if (!shared?.with?.isPublic || !shared.maker.length) return []
    // The same defaults as in `seenBy`: a kind that doesn't say what it shows shows every field,
    // and one without `details` leaves nothing out of its lists.
    const { shows = Object.keys(records.fields), details = [] } = shared
    const told = shows.filter(name => !details.includes(name))
    return told.filter(name => isLong(records.fields[name]!)).map(name => `${records.kind}.${name}`)
  })
  // Compares names such as 'kind.field', so that a failure tells which field is missing from
  // `details`.
  expect(long).toEqual([])
})

test('parts follow their whole; what is said of a record is its speaker’s, once each, and goes with the record', async () => {
  const [maker, reader, other] = [await person(), await person(), await person()]
  const noticeId = await make(maker, '/notice', { title: '公告', isPublic: true })
  const line = await make(maker, '/line', { noticeId, title: '一' })
  const remark = await make(reader, '/remark', { noticeId, title: '好' })
  // A refused call would give no number and fail here as well, so this also shows that a remark
  // can answer another person's remark.
  expect(await make(maker, '/remark', { noticeId, replyTo: remark, title: '谢谢' })).toBeGreaterThan(remark)
  expect(await listOf(reader, `/notice/lines?noticeId=${noticeId}`)).toMatchObject([{ id: line, sharedAs: 'reader' }])
  // Seeing a notice is enough to say something about it, but not to add a part to it. To the
  // reader it is as if there were no such notice to write in.
  expect((await reader('POST /line/create', { noticeId, title: '混进来' })).code).toBe(gone)
  expect((await maker('PUT /remark/update', { id: remark, title: '改' })).code).toBe(forbidden)

  for (const [user, value] of [
    [reader, 1],
    [reader, 5],
    [other, 2],
  ] as const)
    await user('POST /notice/star', { id: noticeId, value })
  const stars = async () => (await reader(`GET /notice/stars?id=${noticeId}`)).data
  // The reader's 5 has taken the place of his 1, so there are two votes: 5 + 2 = 7, and 7 / 2 =
  // 3.5.
  expect(await stars()).toEqual({ count: 2, sum: 7, mean: 3.5, mine: 5 })

  await maker('PUT /notice/update', { id: noticeId, isPublic: false })
  // Once the notice is private again, what hangs on it goes out of the reader's sight, and he can
  // add nothing more to it.
  expect([
    (await reader(`GET /line/detail?id=${line}`)).code,
    (await reader('POST /remark/create', { noticeId, title: '还在吗' })).code,
    (await reader('POST /notice/star', { id: noticeId, value: 1 })).code,
  ]).toEqual([gone, gone, gone])
  await maker('DELETE /member/user/delete', { password: '1234' })
  // The votes and the remark belong to people who are still there, but they go with the notice,
  // and that goes with its maker's account.
  expect(await stars()).toMatchObject({ count: 0 })
  expect(await listOf(reader, '/remark/list')).toEqual([])
})

test('people hear of what they see, and of nothing else', async () => {
  const { maker, member, stranger, familyId, leave } = await family()
  // Gives for maker, member and stranger, in this order, the names whose value a change has moved,
  // sorted and joined by commas; '' is for somebody who heard nothing.
  const news = async (change: () => Promise<unknown>) => {
    const all = [maker, member, stranger]
    const before = await Promise.all(all.map(user => listOf(user, '/notice/news')))
    await change()
    const after = await Promise.all(all.map(user => listOf(user, '/notice/news')))
    const isNew = (i: number) => (name: string) => Reflect.get(before[i]!, name) !== Reflect.get(after[i]!, name)
    return after.map((counts, i) =>
      Object.keys({ ...before[i], ...counts })
        .filter(isNew(i))
        .sort()
        .join(),
    )
  }
  let id = 0
  expect(await news(async () => (id = await make(maker, '/tallora/task', { title: '私事' })))).toEqual(['task', '', ''])
  const share = (familyId: number | null) => () => maker('PUT /tallora/task/update', { id, familyId })
  const shared = ['task,task of groups', 'task of groups', '']
  expect(await news(share(familyId))).toEqual(shared)
  // Taking a task back is told to the same people as sharing it: the member has to learn that it
  // is no longer in his list.
  expect(await news(share(null))).toEqual(shared)
  const courses = ['schedule,schedule of groups', 'schedule of groups', '']
  expect(await news(() => make(maker, '/tallora/schedule', { courseName: '瑜伽' }))).toEqual(courses)
  // A change of roles or members may move other names too, so it is enough that this one is among
  // them.
  const changed = expect.stringMatching(/task of groups/)
  const [, other] = await listOf(maker, `/tallora/family/members?familyId=${familyId}`)
  const role = `familyId=${familyId}&userId=${other!.userId}&role=ADMIN`
  expect(await news(() => maker(`PUT /tallora/family/member-role?${role}`))).toEqual([changed, changed, ''])
  expect(await news(leave)).toEqual([changed, changed, ''])
  expect(await news(() => make(maker, '/notice', { title: '草稿' }))).toEqual(['notice', '', ''])
  const all = 'notice of all'
  // A public notice reaches the stranger as well, who is in no group with its maker; the draft
  // before it moved nothing but its maker's own count.
  expect(await news(() => make(maker, '/notice', { isPublic: true }))).toEqual([`notice,${all}`, all, all])
})

test('what belongs to the house a browser keeps as long as nothing in it has changed', async () => {
  const [user, other] = [await person(), await person()]
  const ask = async (tag = '') => {
    // Asked without anybody signed in, which the route allows by `open`. The tag goes back as a
    // browser would send it.
    const { headers, statusCode } = await app.inject({ url: '/api/notice/house', headers: { 'if-none-match': tag } })
    return { tag: String(headers.etag), statusCode }
  }
  const { tag } = await ask()
  await make(user, '/notice', { title: '草稿' })
  // A draft is a new record of a kind that the answer `reads`, but as nobody else sees it, the tag
  // stays valid.
  expect((await ask(tag)).statusCode).toBe(304)
  const id = await make(user, '/notice', { isPublic: true })
  const { tag: next, statusCode } = await ask(tag)
  // The new notice is its maker's and not the house's, so `find` doesn't return it: the tag
  // follows changes in the kinds named in `reads`, not the text of the answer.
  expect(statusCode).toBe(200)
  await other('POST /notice/star', { id, value: 5 })
  // `reads` names 'star' too, so a vote is enough to have the answer sent again.
  expect((await ask(next)).statusCode).toBe(200)
})

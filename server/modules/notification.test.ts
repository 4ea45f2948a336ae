/*
 * Tests reminders and notices against a running server whose clock is set by hand. People create
 * records, the clock moves on, and a look at the unread notices makes what has become due and
 * shows it together with what was told before. The moment of each look therefore matters as much
 * as the time of a reminder. Clock, server and count of people are shared, so a test sets its time
 * first and then makes people of its own.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addDays } from '#core/date'
import type { NotificationItem } from '#core/notification'
import type { Session } from '#core/session'
import { taskStatus } from '#core/task'
import { Db } from '../database'
import { refuse } from '../refusal'
import { reminders } from '../reminders'
import { callerOf, ruleOf, startServer } from '../testing'

/** A Saturday. Everyone's clock; it only goes forward. */
let now = 0
/**
 * Reads the time as eight hours ahead of UTC: 10:00 here is 02:00 UTC.
 */
const at = (time: string) => {
  now = Date.parse(`${time}+08:00`)
}
at('2027-01-30T08:00:00')
const { app, call } = await startServer({ clock: () => now, tries: 1000 })

let people = 0
/** Signs in anew as the hours go by. */
async function person() {
  // Counting up gives each person a number that no other account has.
  const account = { mobile: String(13_800_000_000 + people++), password: '1234' }
  await call('POST /member/auth/register', account)
  let [since, signedIn] = [0, call]
  const user: typeof call = async (...request) => {
    // The tests leap over days, and a session wouldn't last that long. As since starts at 0, the
    // very first request signs in too.
    if (now - since > 3_600_000) {
      const { data } = await call<Session>('POST /member/auth/login', account)
      ;[since, signedIn] = [now, callerOf(app, data.accessToken)]
    }
    return signedIn(...request)
  }
  return user
}

async function someone() {
  const user = await person()
  // Headers can make the look come from another device, such as one in a different time zone.
  const unread = async (headers = {}) =>
    (await user<NotificationItem[]>('GET /tallora/notification/unread', undefined, headers)).data
  // Notices stay unread until they are marked, so this gives all so far and not just the new ones.
  // That is why many tests compare growing counts.
  const told = async () => (await unread()).map(({ type, title }) => `${type} ${title}`)
  const create = async (kind: string, record: object, headers = {}) =>
    (await user<number>(`POST /tallora/${kind}/create`, record, headers)).data
  const configure = (reminderConfig: object) =>
    user('PUT /tallora/setting/update', { reminderConfig: JSON.stringify(reminderConfig) })
  // Looks once before a test creates anything, so no later look is this person's first.
  await unread()
  return { user, unread, told, create, configure }
}
const task = (title: string, reminderTime: string, more = {}) => ({ title, reminderTime, ...more })

test('a task and its open subtasks remind once, at their time; a done one and a time that is past don’t', async () => {
  at('2027-02-01T10:00:00')
  const { user, unread, told, create } = await someone()
  const subtasks = [
    { title: '带伞', reminderTime: '2027-02-01T10:04:00' },
    { title: '带水', reminderTime: '2027-02-01T10:04:00', completed: true },
  ]
  const id = await create('task', task('出门', '2027-02-01T10:05:00', { subtasks, dueDate: '2027-02-01T11:00:00' }))
  const done = await create('task', task('做完了', '2027-02-01T10:05:00'))
  await user(`PUT /tallora/task/status?id=${done}&status=${taskStatus.done}`)
  // One second before the subtask's time, which is the earliest.
  at('2027-02-01T10:03:59')
  expect(await told()).toEqual([])
  at('2027-02-01T10:06:00')
  // Its time was 30 seconds ago when it was created, so it never reminds.
  await create('task', task('太晚了', '2027-02-01T10:05:30'))
  // The second look must not make the same notices again.
  for (const _look of [1, 2]) expect(await told()).toEqual(['TASK 出门', 'TASK 带伞'])
  // A notice bears the time at which it was due, 10:05, and not that of the look at 10:06. The one
  // of the subtask has the task's title as its content and leads to the same task.
  expect(await unread()).toMatchObject([
    { relatedId: String(id), content: '2月1日 11:00 截止', createTime: '2027-02-01T10:05:00' },
    { relatedId: String(id), content: '出门' },
  ])
  await user('PUT /tallora/task/update', { id, reminderTime: '2027-02-01T10:30:00' })
  at('2027-02-01T10:31:00')
  // A new time makes the task remind once more, besides the two notices that are still unread.
  expect(await told()).toHaveLength(3)
})

test('whoever is given another’s task is told, and reminded as its maker is', async () => {
  at('2027-02-01T18:00:00')
  const [mother, father, child] = [await someone(), await someone(), await someone()]
  await mother.user('PUT /member/user/update', { nickname: '妈妈' })
  const { data } = await mother.user<{ id: number; inviteCode: string }>('POST /tallora/family/create', { name: '家' })
  const familyId = data.id
  for (const { user } of [father, child]) await user(`POST /tallora/family/accept-invite?inviteCode=${data.inviteCode}`)
  const { data: members } = await mother.user<{ id: number }[]>(`GET /tallora/family/members?familyId=${familyId}`)
  // Members come in the order in which they joined: mother, father, child.
  const [own, his, its] = members.map(({ id }) => id)
  const dues = { dueDate: '2027-02-02T10:00:00', repeatType: 1, familyId }
  const id = await mother.create('task', task('买菜', '2027-02-02T09:00:00', { ...dues, assigneeId: his }))
  const assign = (user: typeof mother, assigneeId?: number) => user.user('PUT /tallora/task/update', { id, assigneeId })
  // Names the same assignee again, which must not tell him a second time; the list below has
  // exactly one notice.
  await mother.user('PUT /tallora/task/update', { id, title: '买菜', assigneeId: his })
  expect(await father.unread()).toMatchObject([
    { type: 'TASK', title: '买菜', content: '妈妈 把它交给了你 · 2月2日 10:00 截止', relatedId: String(id) },
  ])
  // Whoever takes a task on himself isn't told. When the child then hands it to the father, he
  // gets his second notice.
  await assign(mother, own)
  await assign(child, its) // he took it on himself
  await assign(child, his)
  expect([await mother.told(), await child.told()]).toEqual([[], []])
  const heard = async () => [await mother.told(), await father.told(), await child.told()].map(({ length }) => length)
  at('2027-02-02T09:00:10')
  // The mother is reminded as the maker. The father has two notices of being given the task and
  // one reminder. The child no longer has it and hears nothing.
  expect(await heard()).toEqual([1, 3, 0])
  at('2027-02-03T09:00:10') // it repeats, and is still to be done
  expect(await heard()).toEqual([2, 4, 0])
  await father.user(`POST /tallora/family/leave?familyId=${familyId}`)
  at('2027-02-04T09:00:10')
  // Having left the family, the father isn't reminded any more but keeps the four he has; the
  // mother's reminders go on.
  expect(await heard()).toEqual([3, 4, 0])
})

test('what fell due on a phone without a network is told when it arrives, unless it was past when it was written', async () => {
  at('2027-02-02T10:20:00')
  const { told, create } = await someone()
  // Written at 10:00 on the phone, received at 10:20.
  const earlier = { 'made-at': String(now - 20 * 60_000) }
  await create('task', task('隧道里', '2027-02-02T10:10:00'), earlier)
  await create('task', task('早就过了', '2027-02-02T09:50:00'), earlier)
  at('2027-02-02T10:20:30')
  // 10:10 was still to come when the first task was written, so it is told late. 09:50 had already
  // passed by then.
  expect(await told()).toEqual(['TASK 隧道里'])
})

test('devices in two time zones miss nothing and hear nothing twice', async () => {
  at('2027-02-03T10:00:00')
  const { unread, told, create } = await someone()
  // Seven hours behind Shanghai in winter: the task's 10:01 comes there when it is 17:01 here.
  const berlin = { 'time-zone': 'Europe/Berlin' }
  await unread(berlin)
  await create('task', task('开会', '2027-02-03T10:01:00'))
  at('2027-02-03T10:00:30')
  await unread()
  at('2027-02-03T10:01:20')
  // A look from Berlin, where it is 03:01, falls between the two from Shanghai. It must not use up
  // the minute in which the task becomes due here.
  await unread(berlin)
  expect(await told()).toEqual(['TASK 开会'])
  at('2027-02-03T17:05:00') // 10:05 in Berlin
  // 10:01 has now passed in Berlin as well, but the task was already told, so there is still one
  // notice.
  expect(await unread(berlin)).toHaveLength(1)
})

test('each kind has its own time', async () => {
  at('2027-02-05T08:00:00') // a Friday
  const { user, told, create } = await someone()
  // The year of the date is long past; as it repeats, the next one is tomorrow, and it is told the
  // day before at 09:00.
  await create('countdown', { title: '妈妈生日', targetDate: '1960-02-06', isRepeat: true })
  await create('countdown', { title: '过去了', targetDate: '2026-02-06', isRepeat: false })
  await create('schedule', { courseName: '高等数学', weekDay: 5, startTime: '14:00:00' })
  await create('schedule', { courseName: '英语', weekDay: 6, startTime: '14:00:00' })
  // Yesterday's entry doesn't count for today, so the evening reminder is still due.
  await create('diary', { content: '昨天', diaryDate: '2027-02-04' })
  // 28 days after 9 January is 6 February, tomorrow.
  await create('period', { startDate: '2027-01-09', endDate: '2027-01-13', cycle: 28 })
  const goal = await create('goal', { title: '跑步', targetValue: 1 })
  const heard: Record<string, string[]> = {}
  for (const time of ['08:59', '09:00', '13:49', '13:50', '20:59', '21:00']) {
    at(`2027-02-05T${time}:10`)
    // One check-in reaches the target of 1, so the goal is told at that very look.
    if (time === '13:49') await user(`POST /tallora/goal/checkin?goalId=${goal}`)
    // Earlier notices are still unread and are taken out, which leaves for each time what is new
    // at it.
    const known = Object.values(heard).flat()
    heard[time] = (await told()).filter(one => !known.includes(one))
  }
  // The course that starts at 14:00 is told ten minutes before. The one on Saturday and the
  // countdown that doesn't repeat appear nowhere.
  expect(heard).toEqual({
    '08:59': [],
    '09:00': ['PERIOD 生理期快到了', 'ANNIVERSARY 妈妈生日'],
    '13:49': ['GOAL 跑步'],
    '13:50': ['COURSE 高等数学'],
    '20:59': [],
    '21:00': ['DIARY 今天还没有写日记'],
  })
})

test('a habit of three days a week reminds only while the week lacks one', async () => {
  at('2027-02-15T06:00:00') // a Monday
  const { user, told, create } = await someone()
  const config = { triggerType: 1, triggerConfig: '{"time":"07:00"}', frequency: 6 }
  const habitId = await create('plugin/habit', { title: '晨跑', ...config })
  const heard: number[] = []
  for (const day of [15, 16, 17, 18, 22]) {
    at(`2027-02-${day}T07:00:10`)
    heard.push((await told()).length)
    // Ticked after the look, so that each day's reminder is decided by the days before it.
    await user('POST /tallora/plugin/habit/checkin', { habitId })
  }
  // Three ticks from Monday to Wednesday complete the week, so Thursday adds nothing. The 22nd is
  // the next Monday and starts from none.
  expect(heard).toEqual([1, 2, 3, 3, 4])
})

test('missed ones of courses and the diary aren’t made later; all others are, for 30 days', async () => {
  at('2027-03-01T08:00:00') // a Monday
  const { told, create } = await someone()
  await create('schedule', { courseName: '高等数学', weekDay: 1, startTime: '14:00:00' })
  await create('diary', { content: '早上', diaryDate: '2027-02-28' })
  await create('task', task('交房租', '2027-03-01T12:00:00'))
  // No one looked in between: the course at 14:00 and the evening's diary reminder have gone by,
  // and only the task is made afterwards.
  at('2027-03-02T08:00:00')
  expect(await told()).toEqual(['TASK 交房租'])
  // 29 days and 20 hours after the task's time its notice is still listed; a day later the 30 days
  // are over.
  at('2027-03-31T08:00:00')
  expect(await told()).toEqual(['TASK 交房租'])
  at('2027-04-01T08:00:00')
  expect(await told()).toEqual([])
})

test('a switch that is off makes nothing, and nothing later', async () => {
  at('2027-04-02T08:00:00')
  const { user, told, create, configure } = await someone()
  await create('task', task('一', '2027-04-02T09:00:00'))
  await create('task', task('二', '2027-04-02T10:00:00'))
  await create('task', task('三', '2027-04-02T11:00:00'))
  await configure({ taskEnabled: false })
  at('2027-04-02T09:30:00')
  // The look matters: it passes over 09:00 while the switch is off, and turning the switch on
  // again doesn't bring the first task back.
  await told()
  await configure({ taskEnabled: true })
  // The same with the switch for all notices, which covers the second task at 10:00.
  await user('PUT /tallora/setting/update', { notifyEnabled: false })
  at('2027-04-02T10:30:00')
  await told()
  await user('PUT /tallora/setting/update', { notifyEnabled: true })
  at('2027-04-02T11:30:00')
  expect(await told()).toEqual(['TASK 三'])
})

test('a rule tells something; what was told is listed by type, in pages, and marked as read', async () => {
  at('2027-05-01T08:00:00')
  const { user, unread, told } = await someone()
  const message = { type: 'show_notification', config: { message: '休息一下' } }
  const { ruleId } = await ruleOf(user, 'countdown_reached', message)
  // Two devices report the same event. The change-id is equal, so the rule runs once and there is
  // one notice.
  for (const _device of [1, 2])
    await user('POST /tallora/automation-rule/trigger', { ruleId }, { 'change-id': 'countdown_reached 5 2027-05-01' })
  expect(await told()).toEqual(['SYSTEM 休息一下'])
  const create = (type: string) => user<number>('POST /tallora/notification/create', { type, title: type })
  const { data: id } = await create('TASK')
  await create('DIARY')
  const list = async (query: string) => (await user<unknown>(`GET /tallora/notification/list?${query}`)).data
  expect(await list('type=TASK')).toMatchObject([{ id, readStatus: 0 }])
  // From the newest: DIARY, TASK, then SYSTEM, which is alone on the second page of two.
  expect(await list('pageNo=2&pageSize=2')).toMatchObject({ list: [{ type: 'SYSTEM' }], total: 3 })
  await user(`PUT /tallora/notification/mark-read?id=${id}`)
  expect(await list('status=1')).toMatchObject([{ id }])
  // Gives what came after that notice, so the later DIARY but not the earlier SYSTEM.
  expect(await list(`after=${id}`)).toMatchObject([{ type: 'DIARY' }])
  await user('PUT /tallora/notification/mark-all-read')
  expect(await unread()).toEqual([])
  // Another person can't mark it.
  expect((await (await someone()).user(`PUT /tallora/notification/mark-read?id=${id}`)).code).not.toBe(0)
})

test('the database’s file says nothing of what was told', async () => {
  // A server of its own with a folder on disk, because the test reads the raw files.
  const dataDir = mkdtempSync(join(tmpdir(), 'told-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  const user = await (await startServer({ dataDir })).person()
  await user('POST /tallora/notification/create', { type: 'PERIOD', title: 'periodIsNear' })
  const files = readdirSync(dataDir).filter(file => file.startsWith('tallora.db'))
  // Latin1 turns each byte into one character, so binary files can be searched as text.
  const onDisk = files.map(file => readFileSync(join(dataDir, file), 'latin1'))
  // Shows that the files were really read; without it, the next line would also pass on empty
  // ones.
  expect(onDisk.join()).toContain('notification')
  expect(onDisk.join()).not.toMatch(/periodIsNear|PERIOD/)
})

test('what a look doesn’t come to within a second is told by the next one, once', async () => {
  at('2027-03-01T08:58:00')
  const { told, create } = await someone()
  await create('task', task('出门', '2027-03-01T09:00:00'))
  await create('countdown', { title: '生日', targetDate: '2027-03-02' })
  // each kind takes longer than that
  let late = 0
  // Bound before the spy is set, as the mock would otherwise call itself without end.
  const clock = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => clock() + late)
  // A copy, since the entries of the shared map are replaced below and have to be put back for the
  // tests that follow.
  const usual = new Map(reminders)
  onTestFinished(() => {
    vi.restoreAllMocks()
    for (const [kind, whatIsDue] of usual) reminders.set(kind, whatIsDue)
  })
  for (const [kind, whatIsDue] of usual)
    reminders.set(kind, (...about) => {
      // Pretends that 1.1 seconds go by for each kind, without waiting: just the measured time
      // moves, not the server's clock.
      late += 1100
      return whatIsDue(...about)
    })
  at('2027-03-01T09:00:10')
  const heard = [await told()]
  // Time is up after the first slow kind, so the two notices can't both be there yet.
  expect(heard[0]!.length).toBeLessThan(2)
  for (const _ of usual) heard.push(await told())
  // With one more look for each kind, every kind has had its turn, and neither notice was made
  // twice.
  expect(heard.at(-1)!.sort()).toEqual(['ANNIVERSARY 生日', 'TASK 出门'])
})

test('what was told is shown, though nobody can tell what has become due', async () => {
  at('2027-03-02T10:00:00')
  const { told, create } = await someone()
  await create('task', task('出门', '2027-03-02T10:01:00'))
  at('2027-03-02T10:01:10')
  expect(await told()).toEqual(['TASK 出门'])
  // From here on, working out what is due is refused. The notice made by the look before is stored
  // and has to be shown all the same.
  vi.spyOn(Db.prototype, 'onlyReading').mockImplementation(() => refuse('内容太多，没能算完', 503))
  onTestFinished(() => void vi.restoreAllMocks())
  expect(await told()).toEqual(['TASK 出门'])
})

test('whoever is given tasks with very many steps has his notices in a moment all the same', async () => {
  at('2027-03-03T08:00:00')
  const [mother, father] = [await someone(), await someone()]
  const { data } = await mother.user<{ id: number; inviteCode: string }>('POST /tallora/family/create', { name: '家' })
  const familyId = data.id
  await father.user(`POST /tallora/family/accept-invite?inviteCode=${data.inviteCode}`)
  const { data: members } = await mother.user<{ id: number }[]>(`GET /tallora/family/members?familyId=${familyId}`)
  // The steps' times go back one day each, from 3 March to late November, and the tasks repeat. A
  // hundred tasks make 10,000 steps to consider.
  const subtasks = Array.from({ length: 100 }, (_, i) => ({
    title: '擦窗',
    reminderTime: `${addDays('2027-03-03', -i)}T09:00:00`,
  }))
  const about = { dueDate: '2027-03-03T10:00:00', repeatType: 1, subtasks, familyId, assigneeId: members[1]!.id }
  for (let i = 0; i < 100; i++) await mother.create('task', { title: `打扫${i}`, ...about })
  at('2027-04-02T08:00:00')
  // The first look may take its time, as it makes all that has come due in 30 days. The one
  // measured comes a minute later and finds nothing new.
  const told = await father.unread()
  at('2027-04-02T08:01:00')
  const start = process.cpuUsage()
  expect(await father.unread()).toHaveLength(told.length)
  // cpuUsage counts microseconds, so this allows 700 milliseconds. It measures computing rather
  // than elapsed time, so waiting doesn't count.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(700)
})

/*
 * Runs the quick input, its suggestions, the day's task count and the voice routes against a
 * started server. The clock is fixed, so words such as "tomorrow" have one right answer, and every
 * test makes its own users, so counts don't leak from one to the next.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

/**
 * In Shanghai this is 00:30 on 2 January, so a reading by the UTC date would be one day early.
 */
const { person } = await startServer({ clock: () => Date.parse('2027-01-01T16:30:00Z') })

test('a line is read on the day of whoever wrote it, and becomes a task', async () => {
  const user = await person()
  const input = '明天下午3点 交房租 #家'
  const zone = { 'time-zone': 'Asia/Shanghai' } // where it is Saturday by now
  // "Tomorrow" is counted from 2 January in the caller's zone, which gives the 3rd; from the UTC
  // date it would be the 2nd.
  const { data: reading } = await user('POST /tallora/quick-input/parse', { input }, zone)
  expect(reading).toMatchObject({ entityType: 'task', title: '交房租', dueDate: '2027-01-03', dueTime: '15:00' })
  const { data: task } = await user('POST /tallora/quick-input/quick-create', { input }, zone)
  expect(task).toMatchObject({ title: '交房租', dueDate: '2027-01-03T15:00:00', tags: '家', priority: 4 })
  expect((await user('GET /tallora/task/list')).data).toEqual([task])
  const lunch = { input: '今天午饭二十五块' }
  const { data: entry } = await user('POST /tallora/quick-input/quick-create', lunch, zone)
  expect(entry).toMatchObject({ amount: 25, type: 1, categoryName: '餐饮', accountDate: '2027-01-02' })
  // The same words name a price, yet an explicit type makes them a task.
  expect((await user('POST /tallora/quick-input/quick-create', { ...lunch, type: 'task' }, zone)).data).toMatchObject({
    priority: 4,
  })
  const several = { input: '记账 油费300 高速费45' }
  expect((await user('POST /tallora/quick-input/quick-create', several)).msg).toBe('一次只能记一笔，请分开记')
  // One character more than the limit.
  expect((await user('POST /tallora/quick-input/parse', { input: '5'.repeat(501) })).msg).toBe('内容最多 500 个字')
})

test("suggestions come from the user's own titles and tags, the most used first", async () => {
  const [user, other] = [await person(), await person()]
  const make = (title: string, tags = '') => user('POST /tallora/task/create', { title, tags })
  // Three tasks carry both tags, while one title occurs twice and the other once.
  for (const title of ['买牛奶', '买菜', '买菜']) await make(title, '家,家务')
  await make('100%', '工作')
  const suggest = async (query: string, caller = user) =>
    (await caller(`GET /tallora/quick-input/suggestions?limit=2&query=${encodeURIComponent(query)}`)).data
  expect(await suggest('买')).toEqual([
    { text: '买菜', type: 'task', frequency: 2 },
    { text: '买牛奶', type: 'task', frequency: 1 },
  ])
  // Both tags begin with what was typed, but the shorter one would only repeat the query and is
  // dropped. The longer one counts 3, once for each task.
  expect(await suggest('打扫 #家')).toEqual([{ text: '打扫 #家务', type: 'category', frequency: 3 }])
  // A percent sign or underscore is searched for as it stands. As a LIKE wildcard either would
  // have matched every title.
  expect([await suggest('%'), await suggest('_'), await suggest('买', other)]).toMatchObject([
    [{ text: '100%' }],
    [],
    [],
  ])
})

test('the day counts its tasks; speech is refused in plain words', async () => {
  const user = await person()
  for (const [title, status, dueDate] of [
    ['a', 0, '2027-01-02T09:00:00'],
    ['b', 2, '2027-01-02T00:00:00'],
    ['c', 0, '2027-01-03T00:00:00'],
  ])
    await user('POST /tallora/task/create', { title, status, dueDate })
  // Tasks a and b fall on 2 January, b at its very first minute, and c on the next day. Of the
  // two, only a is still pending, because b was made with status 2.
  expect((await user('GET /tallora/dashboard/today')).data).toEqual({ taskStats: { total: 2, pending: 1 } })
  for (const path of ['speech-to-text', 'command'])
    expect(await user(`POST /tallora/voice/${path}`)).toMatchObject({ code: 400, msg: expect.stringContaining('语音') })
})

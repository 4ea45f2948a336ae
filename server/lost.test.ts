// The server is put back from yesterday's copy: today's records are on the phones alone.
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type Gap, isWithin } from '#core/change'
import { addDays, toDateString } from '#core/date'
import type { Session } from '#core/session'
import type { Envelope, Fields } from '#core/value'
import { createServer } from './app'
import { callerOf } from './testing'

/**
 * `version` goes into the next request as `since`; `lost` is absent when the answer names no gaps.
 */
type List = Envelope<Fields[]> & { version: number; lost?: Gap[] }

test('ids go on, a device hears what it alone holds, and gives it back once, as it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lost-'))
  const [dataDir, copy] = [join(folder, 'data'), join(folder, 'copy')]
  let now = Date.now()
  // The clock stands still between restarts, as only `restart` moves `now`: everything written in
  // one stretch falls into the same moment.
  const start = () => createServer({ dataDir, clock: () => now })
  let app = await start()
  onTestFinished(async () => {
    await app.close()
    rmSync(folder, { recursive: true })
  })
  const { data: session } = await callerOf(app)<Session>('POST /member/auth/register', {
    mobile: '13800009998',
    password: '1234',
  })
  // Without `from` it saves the data folder as the copy and goes on; with `from` the copy replaces
  // the data, and whatever was written since is gone. The server is closed first, so that no files
  // are copied or removed under a running one.
  async function restart(from?: string) {
    await app.close()
    if (from) {
      rmSync(dataDir, { recursive: true })
      cpSync(from, dataDir, { recursive: true })
    } else cpSync(dataDir, copy, { recursive: true })
    // Just 50 ms pass in a plain restart, so that the counts driven up by the hundred records
    // below can still be ahead of the clock when it starts again.
    now += from ? 60_000 : 50
    app = await start()
  }
  // Reads `app` at each call, since a restart replaces it. The session was made before the copy
  // and so outlives every loss.
  const user: ReturnType<typeof callerOf> = (...call) => callerOf(app, session.accessToken)(...call)
  const make = async (kind: string, record: object) => (await user<number>(`POST /tallora/${kind}/create`, record)).data
  const list = async (kind: string, query = '') => (await user(`GET /tallora/${kind}/list${query}`)) as List
  const isLost = ({ lost = [] }: List, version: unknown) => isWithin(lost, Number(version))

  const kept = await make('memo', { title: '昨天', content: '昨天', tags: '家,钱' })
  // where so much is written in one moment counts run ahead of the clock, also in what follows
  for (let i = 0; i < 100; i++) await make('countdown', { title: '生日', targetDate: '2027-05-01' })
  const before = await list('memo')
  await restart()
  // Nothing was lost in a plain restart, so a version known before it must lie in no gap.
  expect(isLost(await list('memo', `?since=${before.version}`), before.version)).toBe(false)

  await user('PUT /tallora/memo/update', { id: kept, content: '今天', tags: '家,书' })
  const habit = await make('plugin/habit', { title: '早起' })
  const yesterday = addDays(toDateString(new Date()), -1)
  const checkIn = await make('plugin/habit/checkin', { habitId: habit, day: yesterday, remark: '困' })
  const task = await make('task', { title: '买菜' })
  const entry = { content: '去了海边', tempId: 'temp_sea' }
  await make('diary', entry)
  // What the phones hold is read before the loss; the later steps send these same records back.
  const [heldTasks, heldEntries] = [(await list('task')).data, (await list('diary')).data]
  const [memos, habits, checkIns] = [await list('memo'), await list('plugin/habit'), await list('plugin/habit/checkin')]
  await restart(copy)

  const others = await make('plugin/habit', { title: '新的' })
  // The restored database knows nothing of `habit`, yet must not hand out its id again, or two
  // records would claim it.
  expect(others).toBeGreaterThan(habit)
  for (const held of [memos, habits, checkIns]) {
    // Check-ins are looked up in the answer for habits: the gaps told there must cover their
    // versions too.
    const told = await list(held === memos ? 'memo' : 'plugin/habit', `?since=${held.version}`)
    expect(held.data.map(({ version }) => isLost(told, version))).toEqual([true])
  }
  // a second phone has the same; somebody has written meanwhile, unaware of what is to come
  await user('PUT /tallora/memo/update', { id: kept, title: '后来' })
  // Check-ins go before the habit they belong to: they are taken because its id lies in a gap. The
  // second round must add nothing.
  for (const _phone of [1, 2])
    for (const [dataType, { data }] of Object.entries({ habitCheckIn: checkIns, memo: memos, habit: habits }))
      await user('POST /tallora/sync/give-back', { dataType, records: data })
  const giveTasks = () => user('POST /tallora/sync/give-back', { dataType: 'task', records: heldTasks })
  await giveTasks()
  await user(
    'PUT /tallora/task/update',
    { id: task, subtasks: [{ title: '米' }], before: { subtasks: [] } },
    { 'device-id': 'a', 'seen-version': '0' },
  )
  // The held task has no subtasks; giving it back again must not undo the one added since.
  await giveTasks()
  expect((await list('task')).data).toMatchObject([{ id: task, subtasks: [{ title: '米' }] }])
  expect((await list('memo')).data).toMatchObject([{ id: kept, title: '后来', content: '今天', tags: '家,书' }])
  expect((await list('plugin/habit')).data).toMatchObject([
    { id: others },
    { id: habit, title: '早起', checkInDates: [yesterday] },
  ])
  expect((await list('plugin/habit/checkin')).data).toMatchObject([{ id: checkIn, habitId: habit, remark: '困' }])

  // its answer had been lost: it was made again since, and deleted
  const again = await make('diary', entry)
  await user(`DELETE /tallora/diary/delete?id=${again}`)
  await user('POST /tallora/sync/give-back', { dataType: 'diary', records: heldEntries })
  // The held entry has the old id but the same `tempId`, so it brings back the deleted one under
  // its new id instead of adding a second.
  expect((await list('diary')).data.map(({ id }) => id)).toEqual([again])
  expect((await user('GET /tallora/trash')).data).toEqual([])
  // deleted, and made once more by a phone that had no answer either
  await user(`DELETE /tallora/diary/delete?id=${again}`)
  const last = await make('diary', entry)
  // The id points to the deleted entry, the `tempId` to the living one: the living one is found
  // first, and nothing is recalled.
  await user('POST /tallora/sync/give-back', { dataType: 'diary', records: [{ ...heldEntries[0], id: again }] })
  expect((await list('diary')).data.map(({ id }) => id)).toEqual([last])

  // the same copy is put back once more: of what was written after each loss, one phone holds this and one that
  const texts = ['同一刻', '一', '二', '三', '四', '五']
  const replaced = texts.map((text, i) => ({ field: 'content', text, at: 1_798_800_000_000.001 + i, deviceId: 'a' }))
  const held: Fields[] = []
  // Both rounds start from the same copy, so neither phone's record ever knew of the other's word.
  for (const word of ['船', '灯']) {
    await restart(copy)
    await user('PUT /tallora/memo/update', { id: kept, content: word, tags: `家,钱,${word}` })
    held.push({ ...(await list('memo')).data[0], replaced })
  }
  await restart(copy)
  // The second record has the higher version but never saw 船; were that taken as known, its tags
  // 家,钱,灯 would remove it.
  for (const record of held) await user('POST /tallora/sync/give-back', { dataType: 'memo', records: [record] })
  const unfit = { ...held[0], title: '长'.repeat(201) }
  const { data } = await user('POST /tallora/sync/give-back', { dataType: 'memo', records: [unfit, held[1]] })
  // Both records have the id `kept`, but it is listed once: the title of 201 characters is refused
  // without holding up the other.
  expect(data).toEqual({ refused: [kept] })
  const [memo] = (await list('memo')).data
  expect(memo).toMatchObject({ content: '灯', tags: expect.stringMatching(/船.*灯|灯.*船/) })
  // The later 灯 wins the content, and 船 joins the replaced texts behind the older ones.
  expect(JSON.stringify(memo!.replaced)).toMatch(/同一刻.*船/)
})

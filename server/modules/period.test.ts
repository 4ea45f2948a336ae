/*
 * Records periods through the server's routes and checks what is derived from them, how two
 * devices' entries merge and what reaches the disk. Each test starts its own server with a fixed
 * clock, since forecasts and summaries depend on today's date. Payloads are built by the same core
 * function throughout, so the tests name what a person would enter.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { buildPeriodPayload, normalizePeriod } from '#core/period'
import { startServer } from '../testing'

const clock = () => Date.parse('2027-03-20T12:00:00+08:00')

const record = (startDate: string, endDate = '', more = {}) => buildPeriodPayload({ startDate, endDate, ...more })

test('the next period, a month and the last months follow from what was recorded', async () => {
  const user = await (await startServer({ clock })).person()
  expect((await user('GET /tallora/period/prediction')).data).toBeNull()

  const mood = { mood: 1, symptoms: ['头痛', '疲劳'] }
  // The latest period is recorded first on purpose: the results must go by the dates, not by the
  // order of recording.
  for (const body of [
    record('2027-02-26', '2027-03-02', { symptoms: ['头痛'], flow: '量多' }),
    record('2027-01-01', '2027-01-05', mood),
    record('2027-01-29', '2027-02-02', mood),
  ])
    await user('POST /tallora/period/create', body)
  // One entry to a page, yet the total counts all three. The heaviest flow entered here comes back
  // as intensity 3.
  expect((await user('GET /tallora/period/list?pageNo=1&pageSize=1')).data).toMatchObject({
    list: [{ startDate: '2027-02-26', intensity: 3 }],
    total: 3,
  })
  // The starts lie 28 days apart twice: 1 January, 29 January, 26 February. Another 28 days lead
  // to 26 March, and the fertile window runs from 19 to 13 days before that.
  expect((await user('GET /tallora/period/prediction')).data).toMatchObject({
    avgCycleLength: 28,
    avgPeriodLength: 5,
    nextPredictedDate: '2027-03-26',
    fertileWindow: { start: '2027-03-07', end: '2027-03-13' },
  })
  // Two periods touch February: the 1st and 2nd belong to one, the 26th to the 28th to the other,
  // which makes 5 days.
  const february = { periodDays: 5, avgCycleLength: 28, avgDuration: 5, recordCount: 2 }
  expect((await user('GET /tallora/period/summary?year=2027&month=2')).data).toMatchObject(february)
  expect((await user('POST /tallora/period/generate-summary?year=2027&month=2')).data).toMatchObject(february)
  // Of the two cycles, one falls into the last month.
  expect((await user('GET /tallora/period/trends?months=1')).data).toMatchObject({ cycleLengths: [28], maxLength: 28 })
  expect((await user('GET /tallora/period/symptom-patterns')).data).toEqual([
    { symptom: '头痛', count: 3 },
    { symptom: '疲劳', count: 2 },
  ])
  // The record made without a mood counts as mood 2. So 2 of 3 give 67 percent and 1 of 3 gives
  // 33.
  expect((await user('GET /tallora/period/mood-patterns')).data).toEqual([
    { mood: 1, percentage: 67, count: 2 },
    { mood: 2, percentage: 33, count: 1 },
  ])
})

test('a period that two phones begin is one, with what was said of it on both', async () => {
  const user = await (await startServer({ clock })).person()
  const begin = (device: string, more: object) =>
    user(
      'POST /tallora/period/create',
      { ...record('2027-03-18', '', more), tempId: `temp_${device}` },
      { 'device-id': device },
    )
  const { data: id } = await begin('a', { symptoms: ['头痛'], flow: '量少', mood: 5, note: '累' })
  // The second phone sends the same thing twice, as after a lost answer, and gets the first
  // phone's id both times.
  for (const _again of [1, 2])
    expect((await begin('b', { symptoms: ['失眠'], flow: '量多', note: '睡不着' })).data).toBe(id)
  const [period, ...others] = (await user<object[]>('GET /tallora/period/list')).data
  expect(others).toEqual([])
  // The later note becomes the remark, and the earlier one is kept in `replaced` with its device.
  // The second phone named no mood, so the first one's stays.
  expect(period).toMatchObject({ remark: '睡不着', mood: 5, replaced: [{ text: '累', deviceId: 'a' }, {}] })
  // Symptoms of both are joined, while of the flow the later one counts.
  expect(normalizePeriod(period)).toMatchObject({ symptoms: ['头痛', '失眠'], flow: '量多' })
})

test('the database shows nothing of a period, deleted ones included', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'period-'))
  // Registered before anything can fail, so that the directory goes away even when the test
  // doesn't pass.
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  const user = await (await startServer({ dataDir, clock })).person()
  const body = record('2026-11-03', '2026-11-07', { note: '很累', symptoms: ['痛经'] })
  const { data: kept } = await user('POST /tallora/period/create', record('2026-11-01'))
  const { data: deleted } = await user('POST /tallora/period/create', body)
  await user('PUT /tallora/period/update', { id: deleted, endDate: '2026-11-08' })
  await user(`DELETE /tallora/period/delete?id=${deleted}`)

  // Going by the beginning of the name takes in whatever the database keeps beside its main file,
  // where fresh rows may still lie.
  const files = readdirSync(dataDir).filter(name => name.startsWith('tallora.db'))
  const onDisk = files.map(name => readFileSync(join(dataDir, name), 'utf8')).join()
  // The label is readable on disk. Finding it shows that the records were really written, without
  // which the absences below would prove nothing.
  expect(onDisk).toContain('生理期记录')
  for (const secret of ['2026-11', '很累', '痛经']) expect(onDisk).not.toContain(secret)

  const [entry] = (await user<{ id: number; dataTitle: string }[]>('GET /tallora/trash?dataType=8')).data
  // The title has the changed end, the 8th, so it was made from the period as last updated.
  expect(entry?.dataTitle).toBe('11月3日 - 11月8日')
  await user(`POST /tallora/trash/restore/${entry?.id}`)
  expect((await user('GET /tallora/period/list')).data).toMatchObject([
    { id: deleted, endDate: '2026-11-08', remark: '很累' },
    { id: kept },
  ])
})

// What a form takes, the server takes: whoever wrote it in a tunnel is long gone when that refuses it.
import { expect, test } from 'vitest'
import type { Field } from '#core/fields'
import { complaintAbout, fieldsTakenBy } from '#core/limits'
import { type Fields, fieldsOf, isOk, rowsOf } from '#core/value'
import { startWorld } from './device'

const { person, open } = await startWorld()

/**
 * Each value is tried in each written field, whatever its type, so a date gets '<b>' and a title
 * gets 1e20. '😀'.repeat(201) has 201 code points but a length of 402, so it tells the two ways of
 * counting apart.
 */
const odd: unknown[] = [
  ...[
    '',
    ' ',
    ' a ',
    'a,b',
    'a，b',
    'a\nb',
    '"a"',
    '<b>',
    '👨‍👩‍👧',
    '字'.repeat(60),
    '😀'.repeat(201),
    'x'.repeat(20_001),
  ],
  ...[-1, 0, 1.5, 13, 1e6, 1e12, 1e20, '12元'],
  ...['1899-12-31', '2027-02-30', '2027-12-31T23:59:59', '2101-01-01', '99999-01-01', '25:00', '09:30'],
  ...[null, true, {}, [], ['a,b', ' c '], Array(101).fill({ title: 'a' }), [{ title: 'x'.repeat(201) }]],
]

/** Some forms send a number as they have it, as a text. */
const said = (value: unknown) => (value instanceof Object ? JSON.stringify(value) : String(value ?? ''))

/** What a record of any kind needs. */
const whole = (i: number, made: Fields): Fields => ({
  ...{ title: '甲', name: '甲', label: '甲', courseName: '甲', startYear: 2026, endYear: 2031, amount: 1 },
  ...{ examDate: '2027-01-05', year: 1000 + i, month: 1, type: 1, taskTitle: '甲' },
  ...{ day: new Date(i * 86_400_000).toISOString().slice(0, 10), habitId: made.habit },
  ...{ startDate: new Date(i * 86_400_000).toISOString().slice(0, 10), workspaceId: made.workspace, pageId: made.page },
})

test('what the phone takes the server takes, and it comes back the same', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  const { allKinds } = await import('@/marlo/offline/kinds')
  const kinds = new Map(await allKinds())
  const made: Fields = {}
  const refused: unknown[] = []
  const changed: unknown[] = []
  // Habit, workspace and page come first because later records name them by the ids kept in
  // `made`. The set keeps this order and drops the repeats among the other kinds.
  for (const kind of new Set(['habit', 'workspace', 'page', ...kinds.keys()])) {
    const { calls, payload } = kinds.get(kind)!
    const sent = new Map<string, Fields>()
    let i = 0
    // nobody types an id or a switch
    const isWritten = ([, { column, parent, tie }]: [string, Field<unknown>]) => column !== 'FLAG' && !parent && !tie
    for (const [field] of Object.entries(fieldsTakenBy(kind)).filter(isWritten))
      for (const value of [undefined, ...odd]) {
        // `i` rises with each try, so that by default no two records of a kind share a day or a
        // year: the first has 1970-01-02 and 1001.
        const record = whole(++i, made)
        const { id: _id, ...data } = payload({ ...record, ...(value !== undefined && { [field]: value }) })
        // What the form's own check complains about is never sent, so the test says nothing about
        // values that the server would have taken nevertheless.
        if (complaintAbout(kind, data, true, 'Asia/Shanghai')) continue
        // The tempId is what finds the row again in the list below.
        const reply = await calls.create({ ...data, tempId: `temp_${i}` }, { silent: true })
        const told = `${kind}.${field} ${JSON.stringify(value)?.slice(0, 40)}`
        if (!isOk(reply)) refused.push([told, reply && reply.msg])
        else sent.set(`temp_${i}`, { told, field, data })
        // The id of the last record that was taken stands for its kind in the records that follow.
        if (isOk(reply)) made[kind] = reply.data
      }
    const reply = await calls.list({}, { silent: true })
    for (const row of rowsOf(reply && reply.data).map(fieldsOf)) {
      const { told, field, data } = sent.get(String(row.tempId)) ?? {}
      if (!data) continue
      // The row goes through `payload` as the sent record did, so both sides have the same form.
      const [before, after] = [fieldsOf(data)[String(field)], payload(row)[String(field)]]
      // A value that was sent empty may come back filled. Others are compared as texts, so 13 and
      // '13' are equal.
      if (said(before) && said(before) !== said(after)) changed.push([told, before, after])
    }
  }
  // Both lists are gathered over all kinds first, so one run tells each mismatch.
  expect({ refused, changed }).toEqual({ refused: [], changed: [] })
})

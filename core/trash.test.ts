/*
 * Pins down the wording, remaining days and grouping of trash entries, each made from raw fields
 * by normalizeTrashItem.
 */
import { expect, test } from 'vitest'
import { daysKept, deletedText, groupTrash, normalizeTrashItem } from './trash'

test.each([
  ['2027-01-31T08:00:00', '今天删除'],
  ['2027-01-30T06:00:00', '昨天删除'],
  ['2027-01-30T23:50:00', '昨天删除'],
  ['2027-01-25T12:00:00', '6 天前删除'],
  ['2027-01-23T12:00:00', '2027-01-23'],
  [undefined, ''],
])('deleted at %s: %s', (deletedAt, text) =>
  expect(deletedText(normalizeTrashItem({ deletedAt }), '2027-01-31')).toBe(text),
)

const now = new Date('2027-01-31T12:00').getTime()

// 47 hours are left until February 2, 11:00, which truncates to 1; a time already past gives 0,
// not a negative number.
test.each([
  [undefined, 30],
  ['2027-02-02T11:00:00', 1],
  ['2027-01-01T00:00:00', 0],
])('kept until %s: %i days', (expiresAt, days) => expect(daysKept(normalizeTrashItem({ expiresAt }), now)).toBe(days))

test('groups follow the codes of their kinds', () => {
  const items = [7, 12, 2, 7].map((dataType, id) => normalizeTrashItem({ id, dataType }))
  // Ids are positions in the list: both entries of kind 7 keep their order.
  expect(groupTrash(items).map(({ code, items }) => [code, items.map(({ id }) => id)])).toEqual([
    [2, [2]],
    [7, [0, 3]],
    [12, [1]],
  ])
})

/*
 * Sums the groups of a list before and after it grows, and logs each sum that is really worked
 * out.
 */
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { inGroups, once } from './grouped'

test('what follows from a group is worked out anew only when something changes in it', () => {
  const list = shallowRef([1, 2, 3, 4])
  const { of } = inGroups(list, number => number % 2)
  const worked: number[][] = []
  const sumOf = once((group: readonly number[]) => {
    worked.push([...group])
    return group.reduce((sum, number) => sum + number, 0)
  })
  const sums = () => [0, 1, 2].map(key => sumOf(of(key)))
  expect(sums()).toEqual([6, 4, 0])
  list.value = [1, 2, 3, 4, 6]
  expect(sums()).toEqual([12, 4, 0])
  // [1, 3] stands here once: regrouping finds the same items and keeps the earlier array, under
  // which `once` still has the sum 4.
  expect(worked).toEqual([[2, 4], [1, 3], [], [2, 4, 6]])
})

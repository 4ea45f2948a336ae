/*
 * Checks the community store with the request function mocked, so the real `CommunityApi` and the
 * reading of answers run too. Answers are queued in the order in which the store will ask for
 * them.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useCommunityStore } from './community'

const { request } = vi.hoisted(() => ({ request: vi.fn() }))
vi.mock('@/marlo/request', () => ({ request }))
const answer = (data: unknown) => request.mockResolvedValueOnce({ code: 0, msg: '', data })
beforeEach(() => {
  setActivePinia(createPinia())
  vi.resetAllMocks()
})

test('what was taken stands in front, and a vote counts once', async () => {
  const store = useCommunityStore()
  answer({ list: [{ id: 5, voteCount: 3 }] })
  await store.fetchFeatureList()
  answer(41)
  expect(await store.createFeatureRequest({ title: '夜间模式' })).toMatchObject({ id: 41, status: 'pending' })
  // The second round meets a record that has the vote already, so the count stays at 1.
  for (const _ of [1, 2]) {
    answer(true)
    await store.voteFeatureRequest(41, true)
  }
  expect(store.featureList).toMatchObject([{ id: 41, voteCount: 1, hasVoted: true }, { id: 5 }])
  // Sorted by votes, 3 before 1, though 41 stands first in the list itself.
  expect(store.popularFeatures.map(({ id }) => id)).toEqual([5, 41])
  expect(store.myFeatureVotes).toHaveLength(1)
})

test('what didn’t get there has failed: nothing is kept, and what was shown stays', async () => {
  const store = useCommunityStore()
  answer([{ id: 1, status: 'pending', priority: 'critical' }])
  await store.fetchMyBugReports()
  answer({ items: [{ id: 1, status: 'completed' }] })
  await store.fetchRoadmap()
  // From here on every request fails.
  request.mockResolvedValue(false)
  expect(await store.createBugReport({ title: '打不开' })).toBeNull()
  expect(await store.voteFeatureRequest(1, true)).toBe(false)
  // The callers get empty lists, while the next line finds the earlier records still in the store.
  expect([await store.fetchMyBugReports(), await store.fetchRoadmap()]).toEqual([[], []])
  expect([store.criticalBugs.length, store.completedRoadmapItems.length, store.bugLoading]).toEqual([1, 1, false])
})

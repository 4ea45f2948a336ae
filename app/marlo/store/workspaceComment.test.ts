/*
 * Runs the comment, activity and template stores with their API modules, while a map in memory
 * stands in for the device's storage and a fixed user with id 7 for the user store. Before each
 * test the map is emptied and a new Pinia is set, so nothing carries over. The tests then go
 * through whole sequences, since counts and refusals depend on the calls made before.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useWorkspaceActivityStore } from './workspaceActivity'
import { useWorkspaceCommentStore } from './workspaceComment'
import { useWorkspaceTemplateStore } from './workspaceTemplate'

// what these stores hold stands on the device alone
vi.mock('./user', () => ({ useUserStore: () => ({ userInfo: { id: 7 } }) }))
/**
 * Vitest moves vi.mock above the imports, so the map its factory uses must be hoisted too, or it
 * would not exist yet.
 */
const stored = vi.hoisted(() => new Map<string, unknown>())
vi.mock('@/marlo/store/storage', () => ({
  getStorageSync: (key: string) => stored.get(key),
  setStorageSync: (key: string, value: unknown) => stored.set(key, value),
}))
beforeEach(() => {
  // Both are needed: a new Pinia alone would read the old records from the map, and an empty map
  // alone would leave the old lists in the stores.
  stored.clear()
  setActivePinia(createPinia())
})

test('a comment has its author, counts its replies and likes, and goes with its replies', async () => {
  const store = useWorkspaceCommentStore()
  // The id given as text and the spaces around the content are there on purpose: below, the number
  // 12 and the trimmed text are expected.
  const comment = (await store.createComment({ workspaceId: '12', itemId: 3, content: ' 好 ' }))!
  await store.createReply(comment.id, { workspaceId: 12, content: '谢谢' })
  await store.likeComment(comment.id)
  // Sends only the pin. The like and the reply in the answer come from the two calls before, which
  // shows that an update keeps the counts.
  expect(await store.updateComment({ id: comment.id, isPinned: true })).toMatchObject({
    content: '好',
    workspaceId: 12,
    likeCount: 1,
    replyCount: 1,
  })
  // The reply counts as well, as it was made by the same user 7.
  expect(store.myComments).toHaveLength(2)
  expect(store.pinnedComments).toMatchObject([{ content: '好' }])
  // One like on two comments is 0.5, which is rounded to 1.
  expect(store.commentStats).toMatchObject({ totalComments: 2, replyComments: 1, averageLikes: 1 })
  expect(await store.deleteComment(comment.id)).toBe(true)
  // The list is empty because the reply went with its comment, and a like for a comment that is
  // gone answers `false`.
  expect([store.commentList, await store.likeComment(comment.id)]).toEqual([[], false])
})

test('the log is read anew at most every five seconds, and another space begins anew', async () => {
  const store = useWorkspaceActivityStore()
  store.setCurrentWorkspace(1)
  for (const type of ['task_create', 'task_update']) await store.createActivity({ workspaceId: 1, type })
  // Two entries were made, but the second fell within five seconds of the first reading, so the
  // store still shows 1.
  expect([store.totalCount, store.stats?.total]).toEqual([1, 1])
  expect(await store.clearWorkspaceActivities(2)).toBe(true)
  expect(store.totalCount).toBe(1)
  store.setCurrentWorkspace(2)
  // Goes through without a wait, because changing the space put the time of the last reading back
  // to 0.
  await store.refreshActivities()
  expect(store.totalCount).toBe(0)
})

test('templates of the system stay as they are, copies are one’s own, and uses are counted', async () => {
  const store = useWorkspaceTemplateStore()
  expect(await store.refreshTemplateList()).toHaveLength(4)
  // The refusals differ in form: a deletion answers `false`, an update `null`.
  expect([await store.deleteCustomTemplate('team'), await store.updateCustomTemplate({ id: 'team' })]).toEqual([
    false,
    null,
  ])
  expect(await store.createWorkspaceFromTemplate('team', { name: '我们' })).toMatchObject({
    name: '我们',
    maxMembers: 50,
  })
  // The copy takes over the limit of 50 members but not the use counted just before.
  expect(await store.duplicateTemplate('team')).toMatchObject({
    name: '团队模板 (副本)',
    maxMembers: 50,
    usageCount: 0,
  })
  expect(store.customTemplates).toHaveLength(1)
  // The one use puts this template ahead of the others, which have none.
  expect(store.popularTemplates[0]).toMatchObject({ id: 'team', usageCount: 1 })
  expect(await store.fetchTemplateStats('team')).toMatchObject({ usageCount: 1 })
})

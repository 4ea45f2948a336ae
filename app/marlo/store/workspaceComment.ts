// No page shows this yet: comments on what a space holds. They live on this device alone.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { type Draft, type Envelope, type Id, isOk, rowsOf, sameId } from '#core/value'
import { normalizeWorkspaceComment, toCommentPayload, type WorkspaceComment } from '#core/workspaceComment'
import { WorkspaceCommentApi } from '@/marlo/api/tallora/workspaceComment'
import { dataFrom } from './answers'
import { useUserStore } from './user'

/**
 * Taken from the API function, so the store accepts just the filters that it does.
 */
type Filter = Parameters<typeof WorkspaceCommentApi.getComments>[0]

export const useWorkspaceCommentStore = defineStore('workspaceComment', () => {
  // Shallow, so the list has to be replaced as a whole for the computed values to follow.
  const commentList = shallowRef<readonly WorkspaceComment[]>([])
  const currentComment = shallowRef<WorkspaceComment | null>(null)
  const filter = ref<'all' | 'pinned' | 'my'>('all')
  const sortBy = ref<'createTime' | 'likes' | 'replies'>('createTime')
  const find = (id: Id) => commentList.value.find(comment => sameId(comment.id, id))

  // The filter of the latest fetch. It decides whether a reply is still wanted, and writes reuse
  // it to read the same selection again.
  let asked: Filter = {}
  async function fetchCommentList(wanted: Filter = {}) {
    asked = wanted
    const comments = rowsOf(await dataFrom(WorkspaceCommentApi.getComments(wanted))).map(normalizeWorkspaceComment)
    // Compares the objects, not their contents. If filter A is asked for and then B, a late reply
    // to A no longer replaces the list of B, though the caller of A still gets its comments.
    if (asked === wanted) commentList.value = comments
    return comments
  }
  async function fetchCommentDetail(id: Id) {
    const comment = await dataFrom(WorkspaceCommentApi.getCommentDetail(id))
    // With nothing found, currentComment becomes empty too and doesn't keep the comment before.
    currentComment.value = comment && normalizeWorkspaceComment(comment)
    return currentComment.value
  }
  /** A write may change other comments too: a reply is counted. */
  async function refreshAfter(reply: Promise<Envelope>) {
    // After a refusal the list is not read again, as nothing has changed.
    const isDone = isOk(await reply)
    if (isDone) await fetchCommentList(asked)
    return isDone
  }

  async function createComment(draft: Draft<WorkspaceComment>) {
    const userId = useUserStore().userInfo.id
    // The user's id comes last and so wins over one in the draft.
    const made = await dataFrom(WorkspaceCommentApi.createComment({ ...toCommentPayload(draft), userId }))
    if (made) await fetchCommentList(asked)
    // Built from the reply and not looked up in the list, since the current filter may leave the
    // new comment out.
    return made && normalizeWorkspaceComment(made)
  }
  async function updateComment(changes: Draft<WorkspaceComment> & { id: Id }) {
    // The payload is made from the whole comment, so the fields that `changes` doesn't name are
    // filled in from the present one. If it isn't in the list it is fetched, which also makes it
    // the current comment.
    const before = find(changes.id) ?? (await fetchCommentDetail(changes.id))
    const comment = { ...toCommentPayload({ ...before, ...changes }), id: changes.id }
    // Read from the refreshed list, so the counts are up to date. The answer is `null` after a
    // refusal, but also when the filter in use doesn't include the comment.
    return (await refreshAfter(WorkspaceCommentApi.updateComment(comment))) ? (find(changes.id) ?? null) : null
  }

  // A function, so that myComments asks the user store on each run and follows when another user
  // signs in.
  const userId = () => useUserStore().userInfo.id
  const myComments = computed(() => commentList.value.filter(comment => sameId(comment.userId, userId())))
  const topLevelComments = computed(() => commentList.value.filter(({ parentId }) => !parentId))
  const pinnedComments = computed(() => commentList.value.filter(({ isPinned }) => isPinned))
  const filteredComments = computed(() => {
    // The table holds the refs themselves, and only the chosen one is read. Its keys must match
    // the values of `filter`.
    const meant = { all: commentList, pinned: pinnedComments, my: myComments }[filter.value].value
    const counted = { likes: 'likeCount', replies: 'replyCount' } as const
    // Replies are left out here. This filter also makes the new array that the sort below may
    // reorder without touching commentList.
    const first = meant.filter(({ parentId }) => !parentId)
    const by = sortBy.value
    // For 'createTime' nothing is sorted: the comments stay in the order of the list. The other
    // two put the highest count first, and equal counts keep their order.
    return by === 'createTime' ? first : first.sort((a, b) => b[counted[by]] - a[counted[by]])
  })
  // replyComments counts the replies in the loaded list, while totalReplies adds up the counts on
  // the comments, so under a filter the two can differ. The average is rounded: 3 likes on 2
  // comments give 2. An empty list gives 0 and avoids a division by zero.
  const commentStats = computed(() => {
    const sum = (name: 'likeCount' | 'replyCount') =>
      commentList.value.reduce((total, comment) => total + comment[name], 0)
    const [totalComments, totalLikes] = [commentList.value.length, sum('likeCount')]
    return {
      totalComments,
      topLevelComments: topLevelComments.value.length,
      replyComments: totalComments - topLevelComments.value.length,
      totalLikes,
      totalReplies: sum('replyCount'),
      averageLikes: totalComments ? Math.round(totalLikes / totalComments) : 0,
    }
  })

  return {
    commentList,
    currentComment,
    filter,
    sortBy,
    fetchCommentList,
    fetchCommentDetail,
    createComment,
    // `parentId` stands last, so one in the draft can't send the reply elsewhere.
    createReply: (parentId: Id, draft: Draft<WorkspaceComment>) => createComment({ ...draft, parentId }),
    updateComment,
    deleteComment: (id: Id) => refreshAfter(WorkspaceCommentApi.deleteComment(id)),
    likeComment: (id: Id) => refreshAfter(WorkspaceCommentApi.likeComment(id)),
    unlikeComment: (id: Id) => refreshAfter(WorkspaceCommentApi.unlikeComment(id)),
    deleteCommentsByWorkspace: (id: Id) => refreshAfter(WorkspaceCommentApi.deleteCommentsByWorkspace(id)),
    deleteCommentsByItem: (workspaceId: Id, itemId: Id) =>
      refreshAfter(WorkspaceCommentApi.deleteCommentsByItem(workspaceId, itemId)),
    myComments,
    topLevelComments,
    pinnedComments,
    filteredComments,
    // Finds the direct replies only. Replies to those need another call with their own id.
    repliesByParent: (id: Id) => commentList.value.filter(({ parentId }) => sameId(parentId, id)),
    commentsWithMostLikes: computed(() =>
      [...commentList.value].sort((a, b) => b.likeCount - a.likeCount).slice(0, 10),
    ),
    commentStats,
  }
})

export default useWorkspaceCommentStore

// No page uses these calls yet.
import type { Fields, Id } from '#core/value'
import { sameId } from '#core/value'
import { answer, deviceList, newestFirst, refuse, timeId } from '../device'

interface CommentFilter {
  workspaceId?: Id | null | undefined
  itemId?: Id | null | undefined
  itemType?: string | undefined
  /** The replies to one comment; `null` asks for the comments that reply to none. */
  parentId?: Id | null | undefined
}

const comments = deviceList('tallora_workspace_comments', '保存数据失败')

/**
 * `parentId` has three cases. With comment 1 and its reply 2 stored, `undefined` finds both,
 * `null` finds 1, and `1` finds 2. The result keeps the stored order; `getComments` sorts it.
 */
function find({ workspaceId, itemId, itemType, parentId }: CommentFilter) {
  return comments
    .read()
    .filter(
      comment =>
        (!workspaceId || sameId(comment.workspaceId, workspaceId)) &&
        (!itemId || sameId(comment.itemId, itemId)) &&
        (!itemType || comment.itemType === itemType) &&
        (parentId === undefined || (parentId ? sameId(comment.parentId, parentId) : !comment.parentId)),
    )
}

const byId = (list: Fields[], id: unknown) => list.find(comment => sameId(comment.id, id))
/**
 * Returns the object that stands in `list` itself, so a changed `replyCount` is written along when
 * the caller keeps that list.
 */
const parentOf = (list: Fields[], { parentId }: Fields) => (parentId ? byId(list, parentId) : undefined)

const numberOf = (value: unknown, absent = 0) => (typeof value === 'number' ? value : absent)
const oneMore = (count: unknown) => numberOf(count) + 1
/**
 * A missing count is taken as 1, which gives 0, and a count of 0 stays 0 instead of turning
 * negative.
 */
const oneLess = (count: unknown) => Math.max(0, numberOf(count, 1) - 1)

/**
 * Changes the found comment in place and then writes the whole list. `reply` runs after the
 * change, so it sees the new values. Keys that `changes` doesn't return stay as they were, and an
 * unknown id is refused before anything is written.
 */
function change<T>(id: unknown, changes: (comment: Fields) => Fields, reply: (comment: Fields) => T) {
  const list = comments.read()
  const comment = byId(list, id)
  if (!comment) return refuse('评论不存在')
  Object.assign(comment, changes(comment))
  return comments.keep(list, reply(comment))
}

/**
 * Only a number is kept, not who liked, so liking twice counts two.
 */
const like = (id: Id, count: (likes: unknown) => number) =>
  change(
    id,
    ({ likeCount }) => ({ likeCount: count(likeCount) }),
    comment => ({ id: comment.id, likeCount: comment.likeCount }),
  )

/** Comments on what a workspace holds, with one level of replies. */
export const WorkspaceCommentApi = {
  getComments: (filter: CommentFilter = {}) => answer(find(filter).sort(newestFirst('createTime')), 100),
  getCommentDetail: (id: Id) => answer(byId(comments.read(), id) ?? null, 100),
  // `createTime` is made from the id, so both tell the same moment. The counts and times come
  // after the spread and win over those passed in. The parent's count and the new comment go out
  // in one write. A `parentId` that matches nothing is stored without counting anywhere.
  createComment(fields: Fields) {
    const id = timeId()
    const now = new Date(id).toISOString()
    const comment: Fields = { ...fields, id, likeCount: 0, replyCount: 0, createTime: now, updateTime: now }
    const list = comments.read()
    const parent = parentOf(list, comment)
    if (parent) parent.replyCount = oneMore(parent.replyCount)
    return comments.keep([...list, comment], comment, 200)
  },
  // The stored `id` comes after the spread, so the comment keeps the one it has, and `updateTime`
  // can't be passed in either.
  updateComment: (fields: Fields) =>
    change(
      fields.id,
      ({ id }) => ({ ...fields, id, updateTime: new Date().toISOString() }),
      comment => comment,
    ),
  // Deleting a top-level comment takes its replies along: of comment 1 and its replies 2 and 3,
  // nothing is left. Deleting reply 2 removes only that one and lowers the count of 1.
  deleteComment(id: Id) {
    const list = comments.read()
    const comment = byId(list, id)
    if (!comment) return refuse('评论不存在')
    const parent = parentOf(list, comment)
    if (parent) parent.replyCount = oneLess(parent.replyCount)
    return comments.keep(
      list.filter(each => each !== comment && (comment.parentId || !sameId(each.parentId, id))),
      null,
    )
  },
  likeComment: (id: Id) => like(id, oneMore),
  unlikeComment: (id: Id) => like(id, oneLess),
  deleteCommentsByWorkspace: (workspaceId: Id) =>
    comments.keep(
      comments.read().filter(comment => !sameId(comment.workspaceId, workspaceId)),
      null,
    ),
  // Both ids must match, so an item with the same id in another workspace keeps its comments.
  deleteCommentsByItem: (workspaceId: Id, itemId: Id) =>
    comments.keep(
      comments.read().filter(comment => !(sameId(comment.workspaceId, workspaceId) && sameId(comment.itemId, itemId))),
      null,
    ),
  // Only `workspaceId` and `itemId` narrow the count. Of 5 comments found, 2 with a parent, 3 are
  // top-level. A like count that isn't a number adds 0.
  getCommentStats({ workspaceId, itemId }: CommentFilter = {}) {
    const found = find({ workspaceId, itemId })
    const replies = found.filter(comment => comment.parentId).length
    return answer(
      {
        totalComments: found.length,
        topLevelComments: found.length - replies,
        replyComments: replies,
        totalLikes: found.reduce((sum, comment) => sum + numberOf(comment.likeCount), 0),
      },
      100,
    )
  },
}

export default WorkspaceCommentApi

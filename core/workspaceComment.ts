/*
 * Turns loosely typed comment data into fields with one settled form each. toCommentPayload covers
 * what a draft may bring, and normalizeWorkspaceComment spreads its result before adding id,
 * author, counts and time, so both follow the same rules.
 */
import { type Draft, fieldsOf, type Id, idOf, listOf, parseJson, textOf, toInteger, toNumber } from './value'

/** Said of what a space holds. A comment has replies, and these have none. */
export interface WorkspaceComment {
  id: Id
  workspaceId: number
  itemType: string
  itemId: number
  parentId: number | null
  content: string
  mentionedUserIds: unknown[]
  attachments: string
  userId: Id
  isPinned: boolean
  likeCount: number
  replyCount: number
  createTime: string
}

/** What a comment says, as it is stored. */
export function toCommentPayload(draft: Draft<WorkspaceComment>) {
  // Mentions may come as a list or as JSON text, and end as a list. Attachments go the other way:
  // if listOf finds entries they become JSON text, else textOf decides.
  const { mentionedUserIds, attachments } = draft
  // A parentId of 0 becomes null, so a comment without a parent has one form only.
  return {
    workspaceId: toInteger(draft.workspaceId),
    itemType: textOf(draft.itemType),
    itemId: toInteger(draft.itemId),
    parentId: toInteger(draft.parentId) || null,
    content: textOf(draft.content).trim(),
    mentionedUserIds: listOf(typeof mentionedUserIds === 'string' ? parseJson(mentionedUserIds) : mentionedUserIds),
    isPinned: Boolean(draft.isPinned),
    attachments: listOf(attachments).length ? JSON.stringify(attachments) : textOf(attachments),
  }
}

export function normalizeWorkspaceComment(value: unknown): WorkspaceComment {
  const record = fieldsOf(value)
  return {
    ...toCommentPayload(record),
    id: idOf(record.id),
    userId: idOf(record.userId),
    likeCount: toNumber(record.likeCount),
    replyCount: toNumber(record.replyCount),
    createTime: textOf(record.createTime),
  }
}

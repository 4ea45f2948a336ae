/*
 * Turns unknown values about families, their members and invites into records with a fixed set of
 * fields, and gives members their role texts and colours. The normalize functions read field by
 * field and put defaults where a role, phone or status is missing. The role and colour lookups
 * work on such records and have a fallback of their own, so they return something for any input.
 */
import { type DateTime, toDateTimeString } from './date'
import { fieldsOf, type Id, idOf, listOf, lookUp, textOf, toNumber } from './value'

export interface Family {
  id: Id
  name: string
  description: string
  inviteCode: string
  /** As the server counts them. */
  memberCount: number
  createTime: DateTime
  updateTime: DateTime
  /** What was written of it before, for those who may write it. */
  replaced: unknown[]
}
export function normalizeFamily(value?: unknown): Family {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    inviteCode: textOf(record.inviteCode),
    memberCount: toNumber(record.memberCount),
    createTime: toDateTimeString(record.createTime),
    updateTime: toDateTimeString(record.updateTime),
    replaced: listOf(record.replaced),
  }
}

/**
 * MEMBER has to stay third: familyRole falls back to familyRoles[2].
 */
export const familyRoles = [
  { value: 'OWNER', text: '家长', tone: 'warning' },
  { value: 'ADMIN', text: '管理员', tone: 'primary' },
  { value: 'MEMBER', text: '成员', tone: 'plain' },
] as const
/** Any other role is a member's. */
export const familyRole = (role: string) => familyRoles.find(({ value }) => value === role) ?? familyRoles[2]

/** Somebody in one family: `id` is his membership's, not his own. */
export interface FamilyMember {
  id: Id
  familyId: Id
  userId: Id
  role: string
  nickname: string
  avatar: string
  joinTime: DateTime
}
/**
 * A missing or empty role becomes MEMBER here. An unknown one such as GUEST is kept in the record,
 * and familyRole then shows it as a member's.
 */
export function normalizeFamilyMember(value?: unknown): FamilyMember {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    familyId: idOf(record.familyId),
    userId: idOf(record.userId),
    role: textOf(record.role) || 'MEMBER',
    nickname: textOf(record.nickname),
    avatar: textOf(record.avatar),
    joinTime: toDateTimeString(record.joinTime),
  }
}

export interface FamilyInvite {
  id: Id
  familyId: Id
  inviteCode: string
  /** Told only to whoever made the invite. */
  phone: string | null
  status: 'PENDING' | 'ACCEPTED' | 'REJECTED'
  inviterId: Id
  expireTime: DateTime
  createTime: DateTime
  acceptTime: DateTime
  rejectTime: DateTime
}
/**
 * Each status maps to itself, so that a lookup yields either a value of the narrow type or
 * nothing.
 */
const statuses = { PENDING: 'PENDING', ACCEPTED: 'ACCEPTED', REJECTED: 'REJECTED' } as const
/**
 * A status outside the three known ones counts as PENDING, and an empty phone becomes null, so
 * there is one way to say that no number was told.
 */
export function normalizeFamilyInvite(value?: unknown): FamilyInvite {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    familyId: idOf(record.familyId),
    inviteCode: textOf(record.inviteCode),
    phone: textOf(record.phone) || null,
    status: lookUp<FamilyInvite['status']>(statuses, record.status) ?? 'PENDING',
    inviterId: idOf(record.inviterId),
    expireTime: toDateTimeString(record.expireTime),
    createTime: toDateTimeString(record.createTime),
    acceptTime: toDateTimeString(record.acceptTime),
    rejectTime: toDateTimeString(record.rejectTime),
  }
}

/** By the place among the members. */
export const familyMemberColors = [
  '#3B82F6',
  '#10B981',
  '#F59E0B',
  '#EF4444',
  '#8B5CF6',
  '#EC4899',
  '#06B6D4',
  '#84CC16',
] as const
/**
 * Ids are compared as text, so '2' finds userId 2. Somebody who isn't in the list has place -1,
 * which Math.max lifts to 0, and he gets the first colour; without that, the index would be
 * negative and yield undefined. A colour hangs on the order of the list: when a member leaves it,
 * those after him move up by one colour.
 */
export function colorOfMember(members: readonly FamilyMember[], userId: unknown) {
  const place = members.findIndex(member => String(member.userId) === String(userId))
  return familyMemberColors[Math.max(0, place) % familyMemberColors.length]!
}

import { type DateTime, type Day, dayInWords, mondayOf, toDateTimeString, weeksAgo } from './date'
import type { GroupRole } from './group'
import { monthOf } from './month'
import { type Task, taskPriorities, taskStatus } from './task'
import { fieldsOf, type Id, idOf, listOf, percentOf, textOf, toNumber } from './value'

export interface Team {
  id: Id
  name: string
  description: string
  memberCount: number
  inviteCode: string
  /** The user's own in it. */
  role: string
  isOwner: boolean
  /** What was written of it before, for those who may write it. */
  replaced: unknown[]
}
export function normalizeTeam(value?: unknown): Team {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    memberCount: toNumber(record.memberCount),
    inviteCode: textOf(record.inviteCode),
    role: textOf(record.role),
    isOwner: record.isOwner === true,
    replaced: listOf(record.replaced),
  }
}
export const isFounder = ({ role, isOwner }: Team) => role === 'owner' || isOwner

/** Somebody in one team: `id` is his membership's, not his own. */
export interface TeamMember {
  id: Id
  userId: Id
  userName: string
  avatar: string
  role: string
  joinTime: DateTime
}
export function normalizeTeamMember(value?: unknown): TeamMember {
  const record = fieldsOf(value)
  return {
    id: idOf(record.id),
    userId: idOf(record.userId),
    userName: textOf(record.userName),
    avatar: textOf(record.avatar),
    role: textOf(record.role),
    joinTime: toDateTimeString(record.joinTime),
  }
}

/** What a member can be made. */
export const teamRoles = [
  { value: 'admin', text: '管理员' },
  { value: 'member', text: '成员' },
  { value: 'viewer', text: '观察者' },
] as const satisfies { value: GroupRole; text: string }[]
/** Among its people the founder is a member like any other. */
export const memberRole = (role: string) => teamRoles.find(({ value }) => value === role)?.text ?? '成员'
export const ownRole = ({ role }: Team) => (role === 'owner' ? '创建者' : memberRole(role))

/** "3天前", "2周前", "5月前", "1年前" */
export function joinedText({ joinTime }: TeamMember, today: Day) {
  const day = joinTime.slice(0, 10)
  if (!day) return '未知'
  return dayInWords(day, today, days => (days <= -365 ? `${Math.floor(-days / 365)}年前` : weeksAgo(days)))
}

export const teamSpans = [
  { value: 'week', text: '本周' },
  { value: 'month', text: '本月' },
  { value: 'all', text: '全部' },
] as const
export type TeamSpan = (typeof teamSpans)[number]['value']

/** What a team has to do in that time, by the day that a task is due or, where it has none, was made. */
export function teamFigures(all: readonly Task[], span: TeamSpan, today: Day) {
  const starts = { week: mondayOf, month: monthOf, all: () => '' }
  const tasks = all.filter(({ dueDate, createTime }) => {
    const day = (dueDate || createTime).slice(0, 10)
    return span === 'all' || (day !== '' && starts[span](day) === starts[span](today))
  })
  const completed = tasks.filter(({ status }) => status === taskStatus.done).length
  const priorities = taskPriorities.flatMap(({ value, label }) => {
    const count = tasks.filter(({ priority }) => priority === value).length
    return count ? [{ value, label, count, percent: percentOf(count, tasks.length) }] : []
  })
  return {
    total: tasks.length,
    completed,
    pending: tasks.length - completed,
    percent: percentOf(completed, tasks.length),
    priorities,
  }
}

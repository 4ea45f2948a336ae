// Families and teams: people who share some of their records.
import { limitTexts } from './limits'

/** The best first. Families call them OWNER, ADMIN and MEMBER. */
export const groupRoles = ['owner', 'admin', 'member', 'viewer'] as const
export type GroupRole = (typeof groupRoles)[number]

/** What members can be made: a team has one owner, a family nobody who only looks. */
export const givenRoles = {
  family: ['owner', 'admin', 'member'],
  team: ['admin', 'member', 'viewer'],
} as const satisfies Record<string, readonly GroupRole[]>
export type GroupType = keyof typeof givenRoles

/** Whether the one may change the other's role, and remove him. Nobody manages himself. */
export const canManage = (mine: GroupRole, others: GroupRole) =>
  mine === 'owner' || (mine === 'admin' && others !== 'owner')

export const groupTexts = limitTexts('group', {
  name: { name: '名称', longest: 50 },
  description: { name: '描述', longest: 200 },
})

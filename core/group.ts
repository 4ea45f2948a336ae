// Families and teams: people who share some of their records.
import { limitTexts } from './limits'
import { type Id, sameId } from './value'

/** The best first. Families call them OWNER, ADMIN and MEMBER. */
export const groupRoles = ['owner', 'admin', 'member', 'viewer'] as const
export type GroupRole = (typeof groupRoles)[number]

/** What members can be made: a team has one owner, a family nobody who only looks. */
export const givenRoles = {
  family: ['owner', 'admin', 'member'],
  team: ['admin', 'member', 'viewer'],
} as const satisfies Record<string, readonly GroupRole[]>
export type GroupType = keyof typeof givenRoles
export const groupTypes = ['family', 'team'] as const satisfies readonly GroupType[]
/** One of them, as lists are asked for what it shares. */
export type Group = { familyId: Id } | { teamId: Id }

/** Whether the one may change the other's role, and remove him. Nobody manages himself. */
export const canManage = (mine: GroupRole, others: GroupRole) =>
  mine === 'owner' || (mine === 'admin' && others !== 'owner')

/** What is written of a family or a team. */
export interface AboutGroup {
  name: string
  description: string
}

interface Person {
  userId: Id
  role: string
}
const roleOf = ({ role }: Person) => groupRoles.find(known => known === role.toLowerCase()) ?? 'member'

/** By their memberships; who has none manages nobody. */
export const canManageMember = (me: Person | undefined, other: Person) =>
  me !== undefined && !sameId(other.userId, me.userId) && canManage(roleOf(me), roleOf(other))

export const groupTexts = limitTexts('group', {
  name: { name: '名称', longest: 50 },
  description: { name: '描述', longest: 200 },
})

// How people come into a family or a team, what they may do there, and how they leave.
import { randomBytes } from 'node:crypto'
import { canManage, type GroupRole, type GroupType, givenRoles, groupRoles } from '#core/group'
import { textOf } from '#core/value'
import { sql } from './database'
import { Field, id, text, type Values } from './fields'
import { formers, groups, members } from './groups'
import { kinds, type Row } from './kinds'
import { leaves } from './leaves'
import { countTry } from './member/tries'
import { person } from './member/users'
import { houseOf, type Owner } from './owner'
import { Refusal, refuse } from './refusal'
import { forgetRoom, raise } from './room'
import { type Routes, routes } from './routes'

type Group = Row<typeof groups.fields>
type Member = Row<typeof members.fields>

/** Nobody has so many; but one person could fill the disk with them. */
const [mostGroups, mostMembers, mostFormers] = [50, 200, 1000]
const names: Record<GroupType, string> = { family: '家庭', team: '团队' }

/** Nobody guesses it, and it can be read out. */
const letters = '23456789ABCDEFGHJKLMNPQRSTUVWXYZ'
export const newCode = () => Array.from(randomBytes(12), byte => letters[byte % letters.length]).join('')

/** Families say it in capitals. */
const said = ({ type, role }: Pick<Member, 'type' | 'role'>) => (type === 'family' ? role.toUpperCase() : role)
const role = new Field<GroupRole>(
  'TEXT',
  value => groupRoles.find(role => role === textOf(value).toLowerCase()),
  'member',
).named('角色')

/** They write what a group is called, and see what others had written there. */
const managers: GroupRole[] = ['owner', 'admin']

/** A group that the user is in, and what he is there. Who isn't in it hears that there is none. */
export function enter(user: Owner, type: GroupType, groupId: number, ...roles: GroupRole[]) {
  const group = groups.first({ reader: user }, { id: groupId, type }) ?? refuse(`${names[type]}不存在，或你已不在其中`)
  const me = members.first(houseOf(user), { groupId, userId: user.id })!
  if (roles.length && !roles.includes(me.role)) refuse('没有权限', 403)
  return { group, me }
}

export const managed = (user: Owner, type: GroupType, groupId: number) =>
  groups.get(houseOf(user), enter(user, type, groupId, ...managers).group.id)

export function aboutGroup(user: Owner, { id, type, name, description, code, createTime, updateTime }: Group) {
  const { role = 'viewer' } = members.first(houseOf(user), { groupId: id, userId: user.id }) ?? {}
  const memberCount = members.count(houseOf(user), { groupId: id })
  const texts = managers.includes(role) && { replaced: groups.get(houseOf(user), id).replaced }
  const mine = { role: said({ type, role }), isOwner: role === 'owner' }
  // he could come in again by it, under another number, as a member
  const inviteCode = role === 'viewer' ? '' : code
  return { id, name, description, inviteCode, memberCount, ...mine, ...texts, createTime, updateTime }
}

export function aboutMember(user: Owner, { id, groupId, type, userId, role, createTime }: Member) {
  const { nickname, avatar } = person(user, userId)
  const membership = { id, [`${type}Id`]: groupId, userId, role: said({ type, role }), joinTime: createTime }
  return { ...membership, nickname, userName: nickname, avatar }
}

function admit(user: Owner, { id: groupId, type }: Group, role: GroupRole): Member {
  const house = houseOf(user)
  const known = members.first(house, { groupId, userId: user.id })
  if (known) return known
  if (members.count(house, { userId: user.id }) >= mostGroups) refuse(`你最多能加入 ${mostGroups} 个家庭和团队`)
  if (members.count(house, { groupId }) >= mostMembers) refuse(`一个${names[type]}最多 ${mostMembers} 人`)
  raiseAll(house, groupId)
  const former = formers.first(house, { groupId, userId: user.id })
  if (former) formers.remove(house, former.id)
  return members.get(house, members.create(house, { groupId, type, userId: user.id, role: former?.role ?? role }))
}
/** Whoever comes or goes brings or takes along what he shares; a viewer may write nothing there, and others may. */
function raiseAll({ db }: Owner, groupId: number) {
  for (const { kind, audience } of kinds.values()) if (audience?.groups) raise(db, -groupId, kind)
}
/** Somebody's groups see what he shares from now on, or no longer. */
export function raiseGroupsOf(user: Owner) {
  for (const { groupId } of members.find(houseOf(user), { userId: user.id })) raiseAll(user, groupId)
}

export function foundGroup(user: Owner, type: GroupType, about: Values<typeof groups.sent>): Group {
  const house = houseOf(user)
  const group = groups.get(house, groups.create(house, { ...about, type, code: newCode() }))
  admit(user, group, 'owner')
  return group
}

/** Finds what a code opens. A wrong one counts as a try: it is committed though nothing else is. */
export function opened<T>(user: Owner, code: string, find: (code: string) => T | undefined): T {
  const succeeded = countTry(houseOf(user), `invite codes by ${user.id}`, 20)
  const what = find(code.trim().toUpperCase())
  if (!what) throw new Refusal('邀请码不正确或已失效', 400, true)
  succeeded()
  return what
}

/**
 * The group that a code of its own opens. Every member can read it: as soon as one of them is removed it opens nothing any
 * more, to whomever he has told it. `removals` are the group's when the code was made.
 */
export function openedBy(house: Owner, { groupId, removals }: { groupId: number; removals: number }) {
  const group = groups.first(house, { id: groupId })
  return group?.removals === removals ? group : undefined
}

/** Joining twice is joining once. */
export const join = (user: Owner, type: GroupType, inviteCode: string, invited?: (code: string) => Group | undefined) =>
  admit(
    user,
    opened(user, inviteCode, code => groups.first(houseOf(user), { type, code }) ?? invited?.(code)),
    'member',
  )

/** He comes back as what he was, or a viewer would only have to leave. Who was removed manages nobody any more. */
function remember(house: Owner, { groupId, userId, type, role }: Member, isRemoved: boolean) {
  const isGiven = (givenRoles[type] as readonly GroupRole[]).includes(role)
  const most = isRemoved ? 'member' : isGiven ? role : 'admin'
  const worse = Math.max(groupRoles.indexOf(role), groupRoles.indexOf(most))
  formers.create(house, { groupId, userId, role: groupRoles[worse]! })
  const its = sql`formerMember WHERE groupId = ${groupId}`
  house.db.run(sql`DELETE FROM ${its} AND id NOT IN (SELECT id FROM ${its} ORDER BY id DESC LIMIT ${mostFormers})`)
}

/**
 * Ends a membership. When the last owner goes, the best of those who stay takes his place, by role, then by time; the last
 * member takes the group along.
 */
function endMembership(house: Owner, member: Member, isRemoved = false) {
  const { id, groupId } = member
  members.remove(house, id)
  remember(house, member, isRemoved)
  raiseAll(house, groupId)
  const rankOf = ({ role }: Member) => groupRoles.indexOf(role)
  const [first] = members.find(house, { groupId }).sort((a, b) => rankOf(a) - rankOf(b))
  if (!first) removeGroup(house, groupId)
  else if (first.role !== 'owner') members.update(house, first.id, { role: 'owner' })
}
export function removeGroup(house: Owner, id: number) {
  groups.remove(house, id)
  forgetRoom({ ...house, id: -id })
}
leaves('groups', function* (user) {
  for (const member of members.find(houseOf(user), { userId: user.id }))
    yield () => endMembership(houseOf(user), member)
  yield () => void user.db.run(sql`DELETE FROM formerMember WHERE userId = ${user.id}`)
})

/** Someone whom the user may manage. */
function another(user: Owner, type: GroupType, groupId: number, who: { id: number } | { userId: number }) {
  const { group, me } = enter(user, type, groupId)
  const member = members.first(houseOf(user), { ...who, groupId }) ?? refuse('没有这个成员')
  if (member.userId === user.id || !canManage(me.role, member.role)) refuse('没有权限', 403)
  return { group, member }
}
/** The codes that he knows end with his membership, or he would be back at once. */
export function exclude(user: Owner, type: GroupType, groupId: number, who: { id: number } | { userId: number }) {
  const { group, member } = another(user, type, groupId, who)
  endMembership(houseOf(user), member, true)
  const removals = group.removals + 1
  return aboutGroup(user, groups.update(houseOf(user), group.id, { code: newCode(), removals }))
}

/** The calls that families and teams have in common; each names the group in its own way. */
export function groupCalls(type: GroupType): Routes {
  const group = { familyId: id, teamId: id }
  return routes('', {
    'GET /list': {
      run: ({ user }) => groups.find({ reader: user }, { type }).map(group => aboutGroup(user, group)),
    },
    'PUT /update': {
      body: groups.sent,
      run({ user, body: { id, ...about } }) {
        const group = managed(user, type, Number(id))
        groups.device.update(houseOf(user), group.id, about)
        return aboutGroup(user, groups.get(houseOf(user), group.id))
      },
    },
    'GET /members': {
      query: group,
      run({ user, house, query }) {
        const { group } = enter(user, type, query.familyId || query.teamId)
        return members.find(house, { groupId: group.id }).map(member => aboutMember(user, member))
      },
    },
    'PUT /member-role': {
      keepsNoAnswer: true,
      query: { ...group, userId: id, role: role.required },
      run({ user, house, query: { familyId, teamId, userId, role } }) {
        const { member } = another(user, type, familyId || teamId, { userId })
        if (!(givenRoles[type] as readonly GroupRole[]).includes(role)) refuse('角色不正确')
        raiseAll(house, member.groupId)
        // he knows the code, which viewers aren't told
        if (role === 'viewer' && member.role !== role) groups.update(house, member.groupId, { code: newCode() })
        return aboutMember(user, members.update(house, member.id, { role }))
      },
    },
    'POST /leave': {
      query: group,
      run({ user, house, query }) {
        endMembership(house, enter(user, type, query.familyId || query.teamId).me)
        return true
      },
    },
  })
}

export const inviteCode = text(50).named('邀请码').required

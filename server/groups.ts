// Families and teams: who is in them, and what their members see of one another.
import { type GroupType, groupRoles, groupTexts } from '#core/group'
import { type Sql, sql } from './database'
import { id, limited, oneOf, text, whole } from './fields'
import type { Audience, Reader } from './kinds'
import { person } from './member/users'
import { houseId, houseOf, type Owner } from './owner'
import { records } from './records'
import { isSure, join, quoted } from './rows'

/** They belong to the house: it outlives the account of whoever made it. */
const itsMembers = (group: 'id' | 'groupId'): Audience => ({
  sees: ({ reader }) =>
    sql`${quoted(group)} IN
      (SELECT groupId FROM member WHERE owner = ${houseId} AND userId = ${reader.id} AND ${isSure('userId')})`,
  hears: (row, joins) => `SELECT -${row}."${group}" AS heard FROM (SELECT 0) ${joins}`,
})
const type = oneOf('family', 'team')
export const groups = records(
  'group',
  {
    type,
    name: limited(groupTexts.name).required,
    description: limited(groupTexts.description),
    code: text(20),
    /** How many have been removed so far. */
    removals: whole,
  },
  { backup: false, index: ['code'], shared: { with: itsMembers('id'), maker: ['name', 'description'] } },
)
export const members = records(
  'member',
  { groupId: id.partOf('group'), type, userId: id, role: oneOf(...groupRoles) },
  { backup: false, order: sql`id`, index: ['userId'], shared: { with: itsMembers('groupId'), maker: [] } },
)
/** Who was in a group, and what he is there when he comes back. */
export const formers = records(
  'formerMember',
  { groupId: id.partOf('group'), userId: id, role: oneOf(...groupRoles) },
  { backup: false, index: ['userId'] },
)

/** Who is in a group with the reader, himself included: pairs of group and user. */
const fellows = ({ reader, group }: Reader, as: Sql) => sql`
  SELECT them.groupId, them.userId FROM member AS me JOIN member AS them ON them.owner = me.owner AND them.groupId = me.groupId
  WHERE me.owner = ${houseId} AND me.userId = ${reader.id} AND ${as}
    AND ${isSure('me.userId')}
    AND ${group === undefined ? sql`TRUE` : sql`me.groupId = ${group}`}`

/**
 * The members of the group that a record is marked with. The mark counts while both its maker and the reader belong there:
 * nothing has to be cleared up when somebody leaves, or brings back an old record.
 */
export const markedWith = (...marks: `${GroupType}Id`[]): Audience => ({
  groups: marks,
  sees: (reader, toWrite) => {
    const among = fellows(reader, toWrite ? sql`me.role <> 'viewer'` : sql`TRUE`)
    return sql`(${join(
      marks.map(mark => sql`(${quoted(mark)}, owner) IN (${among})`),
      ' OR ',
    )})`
  },
  hears: (row, joins) => `SELECT -member.groupId AS heard FROM member ${joins}
    WHERE member.owner = 0 AND member.userId = ${row}.owner AND groupId IN (${marks.map(mark => `${row}."${mark}"`)})`,
  /** One of a group that he isn't in, or only looks at, is passed over: he may have left while his phone was in a tunnel. */
  allowedMarks(owner, now, before) {
    const settled = marks.map(mark => {
      const isOld = !now[mark] || now[mark] === before?.[mark]
      return [mark, isOld || mayMark(owner, mark, Number(now[mark])) ? now[mark] : (before?.[mark] ?? null)]
    })
    return Object.fromEntries(settled)
  },
})
const mayMark = (user: Owner, mark: string, groupId: number) => {
  const membership = { groupId, type: mark.slice(0, -2) as GroupType, userId: user.id }
  return (members.first(houseOf(user), membership)?.role ?? 'viewer') !== 'viewer'
}

/** The families of a record's maker: they see all that he has of the kind. */
export const makersFamilies: Audience = {
  groups: ['familyId'],
  sees: reader => sql`owner IN (SELECT userId FROM (${fellows(reader, sql`me.type = 'family'`)}))`,
  hears: (row, joins) => `SELECT -member.groupId AS heard FROM member ${joins}
    WHERE member.owner = 0 AND member.userId = ${row}.owner AND member.type = 'family'`,
}

/** What members learn of one of them. */
export const memberName = (reader: Owner, { userId = 0 }: { userId?: number }) => ({
  memberName: person(reader, userId).nickname,
})
/** Somebody by his membership, as long as he is in one of these groups, and the user is there too. */
export function memberOf(user: Owner, membership: number | null, ...groupIds: (number | null)[]) {
  const member = membership && members.first({ reader: user }, sql`id = ${membership} AND groupId IN ${groupIds}`)
  return member ? { ...person(user, member.userId), id: member.id } : undefined
}

/*
 * Checks who may manage whom in a family, and what unknown roles and a ninth member fall back to.
 */
import { expect, test } from 'vitest'
import { colorOfMember, familyRole, normalizeFamilyMember } from './family'
import { canManageMember } from './group'

/**
 * The membership's id is userId + 100, so here it never equals a userId and a mix-up of the two
 * would show.
 */
const member = (userId: number, role?: string) => normalizeFamilyMember({ id: userId + 100, userId, role })

test.each([
  ['OWNER', 'OWNER', true],
  ['OWNER', 'MEMBER', true],
  ['ADMIN', 'OWNER', false],
  ['ADMIN', 'ADMIN', true],
  ['MEMBER', 'MEMBER', false],
  ['GUEST', 'MEMBER', false],
])('%s over %s: %s', (mine, others, may) => {
  expect(canManageMember(member(1, mine), member(2, others))).toBe(may)
  // Nobody manages himself, whatever the roles: both members here have userId 1.
  expect(canManageMember(member(1, mine), member(1, others))).toBe(false)
  expect(canManageMember(undefined, member(2, others))).toBe(false)
})

test('a role that nobody knows is a member’s; colours go by the place, and begin anew after eight', () => {
  expect([member(1).role, familyRole('GUEST').text]).toEqual(['MEMBER', '成员'])
  const members = [1, 2, 3, 4, 5, 6, 7, 8, 9].map(userId => member(userId))
  // The ninth member's index is 8, and 8 % 8 is 0, the first colour again.
  expect([1, '2', 9].map(userId => colorOfMember(members, userId))).toEqual(['#3B82F6', '#10B981', '#3B82F6'])
})

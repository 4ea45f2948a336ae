/*
 * Adds a team's own calls to those that `groupCalls` brings for groups. Details and statistics go
 * through `enter` first and work with the group it returns. Founding, joining and excluding are
 * left to the membership functions.
 */
import type { GroupRole } from '#core/group'
import { id } from '../fields'
import { groups, members } from '../groups'
import { aboutGroup, enter, exclude, foundGroup, groupCalls, inviteCode, join } from '../membership'
import { routes } from '../routes'

export default routes('/tallora/team', groupCalls('team'), {
  'GET /detail': { query: { id }, run: ({ user, query }) => aboutGroup(user, enter(user, 'team', query.id).group) },
  'POST /create': { body: groups.sent, run: ({ user, body }) => foundGroup(user, 'team', body).id },
  'POST /join': {
    query: { inviteCode },
    // Joining yields a membership; its `groupId` leads to the group that is described in the
    // answer.
    run: ({ user, house, query }) => aboutGroup(user, groups.get(house, join(user, 'team', query.inviteCode).groupId)),
  },
  'DELETE /member': {
    query: { teamId: id, userId: id },
    run: ({ user, query: { teamId, userId } }) => exclude(user, 'team', teamId, { userId }),
  },
  'GET /stats': {
    query: { teamId: id },
    run({ user, house, query }) {
      const { id: groupId } = enter(user, 'team', query.teamId).group
      const count = (...role: GroupRole[]) => members.count(house, { groupId, role })
      // lists call the owner a member, and the shares have to add up
      const [adminCount, memberCount, viewerCount] = [count('admin'), count('owner', 'member'), count('viewer')]
      // The total is the sum of the three shares, not a count of its own: one owner, two admins,
      // three members and one viewer give 2, 4 and 1, so 7.
      return { totalMembers: adminCount + memberCount + viewerCount, adminCount, memberCount, viewerCount }
    },
  },
})

/*
 * Serves families and the personal invites to them. Groups, roles and membership are left to the
 * shared group code, while invites are a record type of their own, kept under the house. An invite
 * is made with a code and an expiry, is read or answered by that code, and counts as open while
 * its status is PENDING, its time hasn't run out and openedBy still finds the group for the stored
 * removals. Routes that take a family id call enter before they touch its data, except removal of
 * a member, which goes straight to exclude.
 */
import type { GroupRole } from '#core/group'
import { localTime } from '#core/zone'
import { sql } from '../database'
import { id, oneOf, text, whole } from '../fields'
import { groups, members } from '../groups'
import type { Row } from '../kinds'
import { leaves } from '../leaves'
import { mobile, users } from '../member/users'
import {
  aboutGroup,
  aboutMember,
  enter,
  exclude,
  foundGroup,
  groupCalls,
  inviteCode,
  join,
  newCode,
  opened,
  openedBy,
  removeGroup,
} from '../membership'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

/**
 * Seven days in milliseconds, 604,800,000, added to the time of making.
 */
const openFor = 7 * 86_400_000
/** Nobody has so many, as long as they are open. */
const mostInvites = 50

/** For one person, with a code of its own. It goes out by no message: whoever made it passes it on. */
const invites = records(
  'familyInvite',
  {
    familyId: id.partOf('group'),
    code: text(20),
    phone: mobile,
    inviterId: id,
    status: oneOf('PENDING', 'ACCEPTED', 'REJECTED'),
    expires: whole,
    /** The family's, when it was made. */
    removals: whole,
  },
  { backup: false, index: ['code'], days: 60 },
)
type Invite = Row<typeof invites.fields>

/** By the server's clock: a device may say that it accepted last week. */
const isPending = (user: Owner, { status, expires, familyId: groupId, removals }: Invite) =>
  status === 'PENDING' && expires > user.db.clock() && openedBy(houseOf(user), { groupId, removals }) !== undefined
/**
 * An unknown code, an answered invite and a lapsed one all give undefined, so a caller can't tell
 * them apart. Expiry is strict: at the very millisecond of expires the invite is no longer
 * pending.
 */
function pendingWith(user: Owner, code: string) {
  const invite = invites.first(houseOf(user), { code })
  return invite && isPending(user, invite) ? invite : undefined
}

/** The number is told to nobody but him who typed it. */
function aboutInvite(user: Owner, { code, phone, expires, removals: _, ...invite }: Invite) {
  // No time of the answer is stored. The last update can stand for it, because accepting and
  // rejecting write only to a pending invite, so an answer isn't written over by a second one.
  const { status, inviterId, updateTime } = invite
  return {
    ...invite,
    inviteCode: code,
    phone: inviterId === user.id ? phone || null : null,
    expireTime: localTime(expires, user.zone),
    acceptTime: status === 'ACCEPTED' ? updateTime : null,
    rejectTime: status === 'REJECTED' ? updateTime : null,
  }
}

/** Those that he made, and those that name his number. */
leaves('family invites', function* (user) {
  const house = houseOf(user)
  const { mobile } = users.get(house, user.id)
  // Each invite becomes a step of its own, and the removal happens when that step is run, not
  // while the list is read.
  for (const { id } of invites.find(house, sql`inviterId = ${user.id} OR phone = ${mobile}`))
    yield () => invites.remove(house, id)
})

const family = { familyId: id }

export default routes('/tallora/family', groupCalls('family'), {
  'GET /get': { query: { id }, run: ({ user, query }) => aboutGroup(user, enter(user, 'family', query.id).group) },
  'POST /create': {
    body: groups.sent,
    run: ({ user, body }) => aboutGroup(user, foundGroup(user, 'family', body)),
  },
  'DELETE /delete': {
    query: { id },
    run({ user, house, query }) {
      // Called for its check alone. It must come first, since removeGroup gets no user and so
      // can't ask who is deleting.
      enter(user, 'family', query.id, 'owner')
      removeGroup(house, query.id)
      return true
    },
  },
  'DELETE /remove-member': {
    query: { ...family, memberId: id },
    run: ({ user, query: { familyId, memberId } }) => exclude(user, 'family', familyId, { id: memberId }),
  },
  'GET /stats': {
    query: family,
    run({ user, house, query }) {
      const { id: groupId } = enter(user, 'family', query.familyId).group
      // The total is the sum of the three counts, so it agrees with them: 1 owner, 2 admins and 4
      // regular members give 7.
      const count = (role: GroupRole) => members.count(house, { groupId, role })
      const [owners, admins, regular] = [count('owner'), count('admin'), count('member')]
      return { total: owners + admins + regular, owners, admins, members: regular }
    },
  },
  'POST /generate-invite-code': {
    query: family,
    run({ user, house, query }) {
      const { group } = enter(user, 'family', query.familyId)
      // The new code takes the place of the old one in the group's row; personal invites have
      // codes of their own and keep them.
      return { inviteCode: groups.update(house, group.id, { code: newCode() }).code }
    },
  },
  'POST /accept-invite': {
    query: { inviteCode },
    run({ user, house, query }) {
      const member = join(user, 'family', query.inviteCode, code => {
        const invite = invites.first(house, { code })
        const isIn = invite && members.first(house, { groupId: invite.familyId, userId: user.id })
        // Who is in the family already gets it again even if the invite was answered or has run
        // out, so a repeated accept does no harm. Everybody else needs a pending invite.
        if (!invite || !(isIn || isPending(user, invite))) return undefined
        // Skipped for a member, which keeps the time of the first answer.
        if (!isIn) invites.update(house, invite.id, { status: 'ACCEPTED' })
        return groups.get(house, invite.familyId)
      })
      return aboutMember(user, member)
    },
  },

  'GET /invites': {
    query: family,
    run({ user, house, query: { familyId } }) {
      enter(user, 'family', familyId)
      const all = invites.find(house, { familyId })
      // Answered invites stay in the list as history; unanswered ones that can't be accepted any
      // more are left out.
      return all.filter(each => each.status !== 'PENDING' || isPending(user, each)).map(each => aboutInvite(user, each))
    },
  },
  'POST /create-invite': {
    keepsNoAnswer: true,
    query: { ...family, phone: mobile.required },
    run({ user, house, query: { familyId, phone } }) {
      const { removals } = enter(user, 'family', familyId).group
      // Counts the family's invites of every status, whoever made them: with 49 another is made,
      // with 50 it is refused.
      if (invites.count(house, { familyId }) >= mostInvites) refuse('邀请太多了，请过几天再试')
      // The group's removals are copied here, for isPending to hand to openedBy later.
      const about = { familyId, phone, inviterId: user.id, code: newCode(), expires: house.at + openFor, removals }
      return aboutInvite(user, invites.get(house, invites.create(house, about)))
    },
  },
  'GET /invite': {
    query: { inviteCode },
    run: ({ user, query }) =>
      aboutInvite(
        user,
        opened(user, query.inviteCode, code => pendingWith(user, code)),
      ),
  },
  'POST /reject-invite': {
    query: { inviteCode },
    run({ user, house, query }) {
      // Looks for pending invites only, so an accepted one can't be turned into a rejected one.
      const { id } = opened(user, query.inviteCode, code => pendingWith(user, code))
      return !!invites.update(house, id, { status: 'REJECTED' })
    },
  },
})

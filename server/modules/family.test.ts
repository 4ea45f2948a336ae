/*
 * Checks families and teams from the outside: who may manage whom, how codes and invites let
 * people in or keep them out, who inherits a group, and what members may change in a shared task.
 * `groupOf` builds a group with the wanted roles and returns calls that hide the differences
 * between both vocabularies. The tests share one clock, which only the invite test moves.
 */
import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { startServer } from '../testing'

/**
 * Nine in the morning in Shanghai, which explains the hour at which invites expire below.
 */
let now = Date.parse('2027-01-01T01:00:00Z')
const { person } = await startServer({ clock: () => now })
type Person = Awaited<ReturnType<typeof person>>

/** One of each role, the founder first, with what the vocabularies call the calls. */
async function groupOf(type: 'family' | 'team', roles: string[]) {
  const path = `/tallora/${type}`
  const people: Person[] = []
  for (const _role of roles) people.push(await person())
  const founder = people[0]!
  await founder(`POST ${path}/create`, { name: '我们' })
  const groups = async (user = founder) => (await user<Fields[]>(`GET ${path}/list`)).data
  const group = async (user = founder) => (await groups(user))[0]!
  const { id, inviteCode } = await group()
  // By default this uses the code read when the group was founded. Once the code has been renewed,
  // a test that wants to get in must pass the new one.
  const join = (user: Person, code = inviteCode) =>
    user<Fields>(`POST ${path}/${type === 'team' ? 'join' : 'accept-invite'}?inviteCode=${code}`)
  // They join one after another, so that place i in `roles` is also place i in the list of
  // members.
  for (const user of people.slice(1)) await join(user)
  const members = async (user = founder) => (await user<Fields[]>(`GET ${path}/members?${type}Id=${id}`)).data
  // Read once and kept: `give` and `remove` take their ids from here by place, even after people
  // have left.
  const all = await members()
  const give = (user: Person, i: number, role: unknown) =>
    user(`PUT ${path}/member-role?${type}Id=${id}&userId=${all[i]!.userId}&role=${role}`)
  // A team names the person by his user id, a family by the id of his membership.
  const remove = (user: Person, i: number) =>
    type === 'team'
      ? user(`DELETE ${path}/member?teamId=${id}&userId=${all[i]!.userId}`)
      : user(`DELETE ${path}/remove-member?familyId=${id}&memberId=${all[i]!.id}`)
  const leave = (user: Person) => user(`POST ${path}/leave?${type}Id=${id}`)
  // The founder, at 0, has his role already.
  for (const [i, role] of roles.entries()) if (i) await give(founder, i, role)
  return { id, people, group, groups, join, members, give, remove, leave }
}

const [yes, no] = [0, 403]
// A row is who acts, a column on whom. The third row of the family says that an admin may manage
// the other admin and the member, but neither owner nor himself.
test.each([
  {
    type: 'family',
    roles: ['OWNER', 'OWNER', 'ADMIN', 'ADMIN', 'MEMBER'],
    may: [
      [no, yes, yes, yes, yes],
      [yes, no, yes, yes, yes],
      [no, no, no, yes, yes],
      [no, no, yes, no, yes],
      [no, no, no, no, no],
    ],
  },
  {
    type: 'team',
    roles: ['owner', 'admin', 'admin', 'member', 'viewer'],
    may: [
      [no, yes, yes, yes, yes],
      [no, no, yes, yes, yes],
      [no, yes, no, yes, yes],
      [no, no, no, no, no],
      [no, no, no, no, no],
    ],
  },
] as const)('who may manage whom in a $type', async ({ type, roles, may }) => {
  const { people, members, group, give, remove } = await groupOf(type, [...roles])
  expect((await members()).map(({ role }) => role)).toEqual(roles)
  const codes: number[][] = []
  for (const user of people) {
    codes.push([])
    // Each call gives the role that is already held, so an allowed one changes nothing for the
    // calls after it.
    for (const [i, role] of roles.entries()) codes.at(-1)!.push((await give(user, i, role)).code)
  }
  expect(codes).toEqual(may)
  // The lowest role fails to remove an admin or owner, then an admin removes the last member,
  // which leaves four of five.
  expect([(await remove(people.at(-1)!, 1)).code, (await remove(people[2]!, 4)).code]).toEqual([no, yes])
  expect(await group()).toMatchObject({ memberCount: 4 })
  // Even the founder can't give these: a team's owner isn't made this way, and a family has no
  // viewer.
  expect((await give(people[0]!, 3, type === 'team' ? 'owner' : 'viewer')).msg).toBe('角色不正确')
})

test('one joins once, by a code that is renewed when somebody is removed; wrong ones run out', async () => {
  const { people, group, groups, join, members, remove } = await groupOf('family', ['OWNER', 'MEMBER'])
  const [owner, member] = people as [Person, Person]
  const { inviteCode } = await group()
  expect(inviteCode).toMatch(/^[2-9A-Z]{12}$/)
  // A leading space and small letters do no harm, and joining again returns the existing
  // membership instead of adding one.
  expect((await join(member, `%20${String(inviteCode).toLowerCase()}`)).data).toMatchObject({ role: 'MEMBER' })
  expect(await members()).toHaveLength(2)
  await remove(owner, 1)
  expect([(await join(member)).msg, await groups(member)]).toEqual(['邀请码不正确或已失效', []])
  expect((await member(`GET /tallora/family/members?familyId=${(await group()).id}`)).code).not.toBe(0)
  // With the old code just tried, these make twenty wrong attempts. The headers spread them two
  // hours apart, yet they must count as made within one hour; then even the right code is refused.
  for (let i = 0; i < 19; i++)
    await member('POST /tallora/family/accept-invite?inviteCode=x', undefined, { 'made-at': `${now - i * 7_200_000}` })
  expect((await join(member, (await group()).inviteCode)).msg).toBe('尝试次数过多，请一小时后再试')
})

test('who was removed comes back only by a code that was made afterwards, whoever knows the older ones', async () => {
  const { id, people, group, join, remove } = await groupOf('family', ['OWNER', 'MEMBER', 'MEMBER'])
  const [owner, removed, other] = people as [Person, Person, Person]
  const invite = async (user: Person) =>
    (await user<Fields>(`POST /tallora/family/create-invite?familyId=${id}&phone=13912345678`)).data.inviteCode
  // All the codes he could know: his own invite, that of another member, and the group's.
  const codes = [await invite(removed), await invite(other), (await group()).inviteCode]
  await remove(owner, 1)
  const answers = async (user: Person, codes: unknown[]) => {
    const replies: number[] = []
    for (const code of codes) replies.push((await join(user, code)).code)
    return replies
  }
  expect(await answers(removed, codes)).toEqual([400, 400, 400])
  // A new account fares no better, so it is the codes that have ended and not just his access.
  expect(await answers(await person(), codes)).toEqual([400, 400, 400]) // under another number
  expect((await owner<Fields[]>(`GET /tallora/family/invites?familyId=${id}`)).data).toEqual([])
  // An invite made after the removal lets him in again.
  expect(await answers(removed, [await invite(other)])).toEqual([0])
})

// Leaving by oneself keeps the role for a return. Being removed costs an admin his rank, but
// doesn't lift a viewer to member.
test.each([
  ['viewer', 'leave', 'viewer'],
  ['admin', 'leave', 'admin'],
  ['viewer', 'remove', 'viewer'],
  ['admin', 'remove', 'member'],
] as const)('of a team’s %s who comes back after a %s becomes a %s', async (role, how, after) => {
  const { people, group, join, members, leave, remove } = await groupOf('team', ['owner', role])
  const [owner, other] = people as [Person, Person]
  await (how === 'leave' ? leave(other) : remove(owner, 1))
  // The code is read afresh, because a removal renews it.
  await join(other, (await group()).inviteCode)
  expect((await members())[1]).toMatchObject({ role: after })
})

test('a team’s viewer knows no code by which he could come in again as a member', async () => {
  const { people, group, join, give } = await groupOf('team', ['owner', 'member'])
  const [owner, other] = people as [Person, Person]
  const { inviteCode } = await group(other)
  // The change of role must also renew the code: the one he has seen fails below, while the one
  // the owner now sees works.
  await give(owner, 1, 'viewer')
  expect(await group(other)).toMatchObject({ role: 'viewer', inviteCode: '' })
  expect((await join(await person(), inviteCode)).code).toBe(400)
  expect((await join(await person(), (await group()).inviteCode)).code).toBe(0)
})

test('when the last owner goes, the best of those who stay takes his place, and the last one takes the group along', async () => {
  const { people, members, groups, leave } = await groupOf('team', ['owner', 'viewer', 'admin', 'admin'])
  const [owner, viewer, admin, second] = people as [Person, Person, Person, Person]
  // The owner deletes his whole account instead of leaving, and the group must still find an heir.
  await owner('DELETE /member/user/delete', { password: '1234' })
  // Admin goes before viewer, though the viewer joined earlier; of two equal admins the first in
  // the list inherits.
  expect((await members(admin)).map(({ role }) => role)).toEqual(['viewer', 'owner', 'admin'])
  // With both gone only the viewer is left, and he becomes owner for want of anyone better.
  for (const user of [admin, second]) await leave(user)
  expect(await groups(viewer)).toMatchObject([{ role: 'owner', isOwner: true, memberCount: 1 }])
  await leave(viewer)
  expect(await groups(viewer)).toEqual([])
})

test('an invite is for one person: it has a code of its own for a week, and its number is its sender’s to know', async () => {
  const { id, people } = await groupOf('family', ['OWNER', 'MEMBER'])
  const [owner, member] = people as [Person, Person]
  const guest = await person()
  const invite = async () =>
    (await owner<{ inviteCode: string }>(`POST /tallora/family/create-invite?familyId=${id}&phone=13912345678`)).data
  // One to reject, one to accept, and one to leave open until it expires.
  const [first, second, late] = [await invite(), await invite(), await invite()]
  // The guest sees the invite, but not the number it was sent to.
  const told = await guest(`GET /tallora/family/invite?inviteCode=${first.inviteCode}`)
  expect(told.data).toMatchObject({ familyId: id, status: 'PENDING', phone: null, expireTime: '2027-01-08T09:00:00' })
  const answer = async (how: string, { inviteCode }: typeof first, user = guest) =>
    (await user(`POST /tallora/family/${how}-invite?inviteCode=${inviteCode}`)).code
  const answers = [await answer('reject', first), await answer('accept', first)]
  for (const _time of [1, 2]) answers.push(await answer('accept', second))
  // A rejected invite can't be accepted later. The guest may accept his twice with the same
  // result, but nobody else can use it after him.
  expect([...answers, await answer('accept', second, await person())]).toEqual([0, 400, 0, 0, 400])

  const listed = async (user: Person) =>
    (await user<Fields[]>(`GET /tallora/family/invites?familyId=${id}`)).data.map(({ status, phone }) => [
      status,
      phone,
    ])
  // The last invite made stands first: the open one, then the accepted, then the rejected.
  const states = ['PENDING', 'ACCEPTED', 'REJECTED']
  expect(await listed(owner)).toEqual(states.map(status => [status, '13912345678']))
  expect(await listed(member)).toEqual(states.map(status => [status, null]))
  now += 7 * 86_400_000
  expect(await answer('accept', late, await person())).toBe(400)
  // The device claims to have accepted a day earlier, when the invite still held; that must not
  // help.
  const yesterday = { 'made-at': `${now - 86_400_000}` }
  const accept = `POST /tallora/family/accept-invite?inviteCode=${late.inviteCode}`
  expect((await (await person())(accept, undefined, yesterday)).code).toBe(400)
})

test('others tick a task and its steps, and change nothing else there; what they did isn’t its maker’s work', async () => {
  const { id: familyId, people } = await groupOf('family', ['OWNER', 'MEMBER', 'MEMBER'])
  const [maker, member] = people as [Person, Person]
  const step = (title: string, completed = false) => ({ id: title, title, completed, reminderTime: null })
  const subtasks = [step('牛奶'), step('鸡蛋')]
  const { data: id } = await maker<number>('POST /tallora/task/create', { title: '买菜', familyId, subtasks })
  const told = async () => (await maker<Fields>(`GET /tallora/task/detail?id=${id}`)).data
  // Returns the answer's code with the steps as the maker then sees them. `before` is the list the
  // writer had in front of him.
  const write = async (user: Person, subtasks: object[], before?: object[]) => {
    const { code } = await user('PUT /tallora/task/update', {
      id,
      subtasks,
      ...(before && { before: { subtasks: before } }),
    })
    return [code, (await told()).subtasks]
  }
  const ticked = [step('牛奶', true), step('鸡蛋')]
  // He ticks one step, renames another and adds a third. The call succeeds, but only the tick is
  // kept.
  expect(await write(member, [step('牛奶', true), step('鸡'), step('糖')])).toEqual([0, ticked])
  // he had another list before him than there was, and says so
  expect(await write(member, [step('盐', true)], [step('盐')])).toEqual([0, ticked])
  // it was renamed meanwhile
  const renamed = { ...step('鸡蛋'), title: '鸡蛋10个' }
  await write(maker, [step('牛奶', true), renamed], ticked)
  const both = [step('牛奶', true), { ...renamed, completed: true }]
  // He still sends the old title. His tick reaches the step by its id, and the maker's new title
  // stays.
  expect(await write(member, [step('牛奶', true), step('鸡蛋', true)], ticked)).toEqual([0, both])

  await member(`PUT /tallora/task/status?id=${id}&status=2`)
  const done = async () => (await maker<Fields>('GET /tallora/insights/productivity')).data.completedTasks
  // The task is done for everybody, but doesn't count as work that its maker completed.
  expect([(await told()).status, await done()]).toEqual([2, 0])
  // Reopened and finished by the maker himself, it does count.
  for (const status of [0, 2]) await maker(`PUT /tallora/task/status?id=${id}&status=${status}`)
  expect(await done()).toBe(1)
})

// A family's list on three phones, one of them in a tunnel for a while.
import { expect, test } from 'vitest'
import { listKeys } from '#core/storage-keys'
import type { Id } from '#core/value'
import { startWorld } from './device'

/**
 * Unlike in the other journeys, each person gets a device with a line of its own, so one can be
 * cut off while the others go on.
 */
const { person, device } = await startWorld()

/** Someone with a phone of his own, and what he sees on it of what his family has to do. */
async function member(name: string) {
  const user = await person()
  const phone = await device(name)
  async function open() {
    const app = await phone.open()
    const { useFamilyStore } = await import('@/marlo/store/family')
    const { useGroupTaskStore } = await import('@/marlo/store/groupTask')
    const { TeamApi } = await import('@/marlo/api/tallora/team')
    const { kept } = await import('@/phone/kept')
    // Functions and not stores: the store is looked up at the moment of each call.
    const { family, tasks } = { family: () => useFamilyStore(), tasks: () => useGroupTaskStore() }
    const list = () => tasks().listOf(family().group)
    /** "买菜✓: 牛奶✓ 鸡蛋" */
    const titles = () =>
      list().map(task => {
        // The task and its steps pass through one map, and the first result is split off as the
        // title. A task without steps therefore ends in a colon and a space, as in "买菜: ".
        const [title, ...steps] = [task, ...task.subtasks].map(each => each.title + (each.completed ? '✓' : ''))
        return `${title}: ${steps.join(' ')}`
      })
    return {
      ...app,
      family,
      tasks,
      teams: TeamApi,
      titles,
      /** As the page of its tasks does each time that it is shown. */
      show: () => family().openFamily(tasks().openList).then(titles),
      // Sends the whole array of steps with one of them changed, as an update takes it. The others
      // go along as this phone last knew them, so two phones may send arrays that disagree.
      async tick(step: number) {
        const { id, subtasks } = list()[0]!
        const ticked = subtasks.map((each, i) => (i === step ? { ...each, completed: true } : each))
        return tasks().update({ id, subtasks: ticked })
      },
      finish: () => tasks().update({ id: list()[0]!.id, status: 2 }),
      // Made into one string, so that a test can look for a word anywhere in the copies.
      copies: async () => JSON.stringify([...(await kept.read('part:'))]),
      /** A list's copy, as an earlier version left it. */
      leave: (userId: Id, name: string, records: object[]) =>
        kept.write([
          [listKeys(userId, name)[0], { version: 0, writtenAt: 1, parts: ['0'] }],
          [`${listKeys(userId, name)[1]}0`, records],
        ]),
    }
  }
  const app = await open()
  // Only the first start signs in. Calling open() again relies on the session that the phone kept,
  // and returns a new app; the `app` in the result stays the first one.
  const session = await user.signIn()
  app.signIn(session)
  return { ...user, userId: session.userId, line: phone.line, app, open }
}

test('what is ticked in a tunnel shows there at once, and later everywhere', async () => {
  const [mother, father, child] = [await member('mother'), await member('father'), await member('child')]
  const { id: familyId, inviteCode } = (await mother.app.family().createFamily({ name: '家' }))!
  for (const { app } of [father, child]) await app.family().acceptInvite(inviteCode)
  const step = (title: string) => ({ title, completed: false, reminderTime: '' })
  await mother.app.todo().createTask({ title: '买菜', familyId, subtasks: ['牛奶', '鸡蛋'].map(step) })
  // Everyone has seen the list before the line is cut, so the father has a copy to work on.
  for (const { app } of [mother, father, child]) expect(await app.show()).toEqual(['买菜: 牛奶 鸡蛋'])

  father.line.network = 'none'
  // True although nothing was sent: the change is accepted on the phone.
  expect(await father.app.tick(0)).toBe(true)
  expect(father.app.titles()).toEqual(['买菜: 牛奶✓ 鸡蛋'])
  const app = await father.open() // the phone was put away
  expect(await app.show()).toEqual(['买菜: 牛奶✓ 鸡蛋'])
  // The second tick is made in the new start, so it must build on the first, which is still
  // unsent.
  await app.tick(1)
  await app.finish()
  // meanwhile the mother thinks of something else
  const { id, subtasks } = mother.app.todo().taskList[0]!
  // Her array has the bread but no ticks, while the father's has two ticks but no bread. Whichever
  // came last would wipe out the other's change if arrays simply replaced each other.
  await mother.app.todo().updateTask({ id, subtasks: [...subtasks, step('面包')] })

  father.line.network = 'wifi'
  await app.sendAll()
  // Polled, as the other phones learn of it in their own time. Both ticks, the finished task and
  // the bread must all be there.
  for (const each of [mother.app, app, child.app]) await expect.poll(each.show).toEqual(['买菜✓: 牛奶✓ 鸡蛋✓ 面包'])
  // The shared task appears neither in the father's own list on the phone nor in the one on the
  // server.
  expect([app.todo().taskList, await father.tasks()]).toEqual([[], []])

  // who is removed while he is in a tunnel changes nothing more, and keeps nothing
  child.app.hide()
  // Hiding starts the writing but isn't waited for, hence the poll. The bread must be in the copy
  // first, or its absence later would prove nothing.
  await expect.poll(child.app.copies).toContain('面包')
  child.line.network = 'none'
  await child.app.tick(2)
  await mother.app.family().fetchFamilyMembers(familyId)
  // The child joined last and is taken from the end of the list. What is removed is the
  // membership, by its own id and not the user's.
  const { id: membership } = mother.app.family().currentFamilyMembers.at(-1)!
  await mother.app.family().removeMember(familyId, membership)
  child.line.network = 'wifi'
  await child.app.sendAll()
  // The whole list of messages is compared, so the refusal must be told exactly once.
  await expect.poll(() => child.app.told).toEqual(['已加入家庭', '共享的内容已不在或只能查看，你的更改没有保存'])
  expect(await child.app.show()).toEqual([])
  child.app.hide()
  await expect.poll(child.app.copies).not.toContain('面包')
  // The bread is still without a tick: the one the child made in the tunnel was dropped.
  expect(await mother.app.show()).toEqual(['买菜✓: 牛奶✓ 鸡蛋✓ 面包'])
})

test('who is made a viewer while he is in a tunnel hears that his tick isn’t saved, and sees the task as it is', async () => {
  const [founder, fellow] = [await member('founder'), await member('fellow')]
  await founder.app.teams.createTeam({ name: '产品组' })
  // The invite code is asked of the server, as the result of createTeam isn't used here.
  const team = (await founder.ask<{ id: number; inviteCode: string }[]>('GET /tallora/team/list'))[0]!
  await fellow.app.teams.joinTeam(team.inviteCode)
  await founder.app.todo().createTask({ title: '写周报', teamId: team.id })
  const shown = () => fellow.app.tasks().listOf({ teamId: team.id })
  await fellow.app.tasks().openList({ teamId: team.id })
  fellow.line.network = 'none'
  await fellow.app.tasks().update({ id: shown()[0]!.id, status: 2 })
  // On the phone the tick counts at once, marked as waiting. This is the state that has to be
  // undone later.
  expect(shown()).toMatchObject([{ status: 2, syncState: 'waiting' }])
  await founder.app.teams.updateMemberRole(team.id, fellow.userId, 'viewer')
  fellow.line.network = 'wifi'
  await fellow.app.sendAll()
  expect(fellow.app.told.at(-1)).toBe('共享的内容已不在或只能查看，你的更改没有保存')
  // Back from [2, 'waiting'] to [0, undefined]: the task as the team has it, with nothing left to
  // send.
  await expect.poll(() => shown().map(({ status, syncState }) => [status, syncState])).toEqual([[0, undefined]])
})

test('what he shares from a tunnel where he may only look by then is his alone, and he hears of it', async () => {
  const [founder, fellow] = [await member('lead'), await member('viewer')]
  await founder.app.teams.createTeam({ name: '产品组' })
  const team = (await founder.ask<{ id: number; inviteCode: string }[]>('GET /tallora/team/list'))[0]!
  await fellow.app.teams.joinTeam(team.inviteCode)
  fellow.line.network = 'none'
  // He may still write when he enters this; the role changes before it is sent.
  await fellow.app.todo().createTask({ title: '写周报', teamId: team.id })
  await founder.app.teams.updateMemberRole(team.id, fellow.userId, 'viewer')
  fellow.line.network = 'wifi'
  await fellow.app.sendAll()
  const what = '你已不能在那里添加内容，它没有共享过去'
  expect(fellow.app.told.at(-1)).toBe(`“写周报”：${what}`)
  // Kept as a notification too, so that he can read it after the message is gone.
  expect(await fellow.list('notification')).toMatchObject([{ title: '“写周报”没有共享', content: what }])
  // The task itself isn't lost: it loses its team and stays in his own list.
  expect(await fellow.list('task')).toMatchObject([{ title: '写周报', teamId: null }])
})

test('a list that was never opened is there without a network, and what was added to it last', async () => {
  const [mother, father] = [await member('mother again'), await member('father again')]
  const { id: familyId, inviteCode } = (await mother.app.family().createFamily({ name: '家' }))!
  await mother.app.todo().createTask({ title: '买菜', familyId })
  await father.app.family().acceptInvite(inviteCode)
  const { isHeard, hearNews } = await import('@/marlo/service/news')
  isHeard.value = true
  // Reads titles and not show(), since show() would open the list and spoil the point. The list
  // has to come by itself.
  await expect.poll(father.app.titles, { timeout: 10_000 }).toEqual(['买菜: '])
  // The first number is heard before the car is added, the second after it, so it is the change
  // from 1 to 2 that must bring the new task.
  hearNews({ 'task of groups': 1 })
  await mother.app.todo().createTask({ title: '洗车', familyId })
  hearNews({ 'task of groups': 2 })
  await expect.poll(father.app.titles).toEqual(['洗车: ', '买菜: '])
  father.line.network = 'none'
  // The first time that the father opens the list, and there is no line to fetch it from.
  expect(await father.app.show()).toEqual(['洗车: ', '买菜: '])
})

test('a list that is asked for twice on a slow line isn’t empty until its last answer', async () => {
  const [mother, father] = [await member('mother on wifi'), await member('father on the train')]
  const { id: familyId, inviteCode } = (await mother.app.family().createFamily({ name: '家' }))!
  await mother.app.todo().createTask({ title: '买菜', familyId })
  await father.app.family().acceptInvite(inviteCode)
  let asked = 0
  // Only calls for this list are counted. The first is answered without delay; the second gets a
  // promise that never settles.
  father.line.delay = call => (call.includes('task/list?familyId') && ++asked > 1 ? new Promise(() => {}) : 0)
  const { openList } = father.app.tasks()
  // A race, because waiting for both would never end.
  await Promise.race([openList({ familyId }), openList({ familyId })])
  // The 2 proves that the second question was really under way while the first answer was already
  // shown.
  expect([asked, father.app.titles()]).toEqual([2, ['买菜: ']])
})

test('what an earlier version kept of a family is there without a network', async () => {
  const user = await member('old phone')
  const task = { id: 9, title: '买菜', status: 0, subtasks: [], familyId: 5, userId: 1, sharedAs: 'member' }
  // Written in the old form: a family's record that holds its members and tasks within it.
  await user.app.leave(user.userId, 'tallora-family-cache', [
    { id: 5, family: { id: 5, name: '家' }, members: [], tasks: [task] },
  ])
  // Cut before the new start, so that what is shown can only come from the phone.
  user.line.network = 'none'
  const app = await user.open()
  expect([await app.show(), app.family().currentFamily?.name]).toEqual([['买菜: '], '家'])
})

test('whoever declares another kind leaves in its records whose they are, and what waits to be sent', async () => {
  await member('new phone')
  const { allKinds } = await import('@/marlo/offline/kinds')
  const marks = { sharedAs: 'reader', syncState: 'waiting' }
  // A record of nothing but an id and the two marks goes through the clean of each kind. The
  // kind's name is the message, so a failure tells which one drops a mark.
  for (const [name, kind] of await allKinds()) expect(kind.clean({ id: 5, ...marks }), name).toMatchObject(marks)
})

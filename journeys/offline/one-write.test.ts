// What is written online, on a line that fails: a form makes one record, however often it is saved.
import { expect, test, vi } from 'vitest'
import { type Fate, startWorld } from './device'

/**
 * The three are shared by all tests below, so a fate set on the line stays in force until a test
 * sets another. Any test that needs good luck has to set 'arrives' itself.
 */
const { person, open, line } = await startWorld()
const tooLong = '早'.repeat(51)

// Only calls that create or update a rule use up a fate, in order; once the row is empty they
// arrive. Only the last save of a row may succeed. In the third row that works out when the second
// save makes two calls: one arrives, the next is lost, and the third save finds no fate left.
test.each<[what: string, fates: Fate[], saved: string[]]>([
  ['its answer got lost', ['loses its answer'], ['早安', '早安']],
  ['and a word was changed', ['loses its answer'], ['早安', '晚安']],
  ['and the change got lost too', ['loses its answer', 'arrives', 'is lost'], ['早安', '晚安', '午安']],
  ['but the first word was better', ['loses its answer', 'arrives', 'loses its answer'], ['早安', '晚安', '早安']],
  ['it never arrived', ['is lost', 'meets trouble'], ['早安', '晚安', '午安']],
  ['what was wrong with it was changed', ['is lost'], [tooLong, '晚安']],
])('one record: %s', async (_, fates, saved) => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  // Imported after open(). A static import would be loaded before startWorld() had even run.
  const { automationService } = await import('@/marlo/service/automation')
  const { OneWrite } = await import('@/marlo/store/one-write')
  const names = async () => (await user.list<{ name: string }>('automation-rule')).map(({ name }) => name)
  const rule = { trigger: 'memo_created', actions: [{ type: 'create_task', config: { title: '读' } }] }
  // nobody can be asked either
  line.fate = call =>
    (/rule\/(create|update)/.test(call) && fates.shift()) || (/outcomes/.test(call) ? 'is lost' : 'arrives')

  // This one object is what ties the saves together. The rule itself is built anew for each save
  // and carries no id.
  const form = new OneWrite()
  const outcomes: boolean[] = []
  // One after the other, since the fates are dealt out in the order of the calls.
  for (const name of saved) outcomes.push((await automationService.saveRule({ ...rule, name }, form)).success)
  expect(outcomes).toEqual(saved.map((_, i) => i === saved.length - 1))
  // 早安, 晚安, 午安 must leave just ['午安']: neither a second record nor an earlier word.
  expect(await names()).toEqual(saved.slice(-1))
  await automationService.saveRule({ ...rule, name: '早安' }) // another form may say the same
  expect(await names()).toHaveLength(2)
})

/** What the device holds of them after a restart. */
async function startAgain(user: Awaited<ReturnType<typeof person>>, isFirst = false) {
  // Signs in only the first time; later starts must find the session on the device. The functions
  // returned belong to this start, so a test has to use those of its latest one.
  const app = await open()
  if (isFirst) app.signIn(await user.signIn())
  const { TeamApi } = await import('@/marlo/api/tallora/team')
  const { findOut } = await import('@/marlo/service/outcomes')
  return { app, findOut, make: () => TeamApi.createTeam({ name: '登山队' }) }
}

test.each<[what: string, fate: Fate, isFoundOut: boolean, taken: number]>([
  ['it was taken, and is done again after a restart', 'loses its answer', false, 1],
  ['it was taken, which the app finds out by itself', 'loses its answer', true, 1],
  ['it never arrived, and is sent again when its user says so', 'is lost', true, 1],
])('one team: %s', async (_, fate, isFoundOut, taken) => {
  const user = await person()
  const { make } = await startAgain(user, true)
  line.fate = () => fate
  // The answer is false whether the team was taken or not, as the app can't tell the two apart
  // yet.
  expect(await make()).toBe(false)
  line.fate = () => 'arrives'
  const again = await startAgain(user)
  // Without useFakeTimers this replaces only Date, so requests and real timers go on as usual.
  vi.setSystemTime(Date.now() + 120_000)
  // Either the app asks what became of the team, or its user makes the same team again. The second
  // way must report success without adding a team.
  if (isFoundOut) await again.findOut()
  else expect(await again.make()).toMatchObject({ code: 0 })
  expect(await user.list('team')).toHaveLength(taken)
  await again.make() // what is known to be done is another one
  // Once the first is settled, the same name no longer stands for it: one team becomes two.
  expect(await user.list('team')).toHaveLength(taken + 1)
  vi.useRealTimers()
})

test('one stage of life, though its wizard is gone through again after a restart', async () => {
  const user = await person()
  async function begin() {
    const { useLifeStageStore } = await import('@/marlo/store/lifestage')
    const store = useLifeStageStore()
    await store.openWizard()
    await store.saveWizardProgress({ toStage: 'STUDENT', profileName: '上学' })
    // Handed back uncalled, so that the line can turn bad for this last step alone, after the
    // wizard's progress was saved.
    return () => store.initiateTransition({ toStage: 'STUDENT', newProfileName: '上学' })
  }
  await startAgain(user, true)
  const finish = await begin()
  line.fate = () => 'loses its answer'
  expect(await finish()).toBeNull()
  line.fate = () => 'arrives'
  await startAgain(user)
  expect(await (await begin())()).toMatchObject({ toStage: 'STUDENT' })
  // One entry means that the second transition was recognised as the one whose answer got lost.
  expect(await user.ask('GET /tallora/lifestage/transition/history')).toHaveLength(1)
})

test.each([
  ['as it was', '登山队'],
  ['with another word', '读书会'],
])('who goes on in the form after a restart isn’t offered the same beside it: he sends it %s', async (_, name) => {
  const user = await person()
  // Both forms hand out this same object, so the change of name further down shows in the form
  // that is open then.
  const entered = { name: '登山队' }
  const form = async () => {
    const { openForms } = await import('@/marlo/offline/forms')
    const [isSaving, isResumed] = [() => true, () => true]
    openForms.add({
      key: () => 'own:form',
      isSaving,
      isResumed,
      entered: () => entered,
      handOver() {},
      sent() {},
      saved() {},
    })
  }
  const { make } = await startAgain(user, true)
  // Registered again after the restart too, because the forms are imported anew there.
  await form()
  line.fate = () => 'is lost'
  expect(await make()).toBe(false)
  line.fate = () => 'arrives'
  const { findOut } = await startAgain(user)
  await form()
  vi.setSystemTime(Date.now() + 120_000)
  await findOut()
  // The lost team has not been sent by itself while the form that holds it is open.
  expect(await user.list('team')).toEqual([])
  entered.name = name
  const { TeamApi } = await import('@/marlo/api/tallora/team')
  await TeamApi.createTeam({ ...entered })
  const { openForms } = await import('@/marlo/offline/forms')
  // With no form open nothing holds findOut back any more, so a leftover of the first attempt
  // would come to light now.
  openForms.clear()
  await findOut()
  // Arrays must match in length, so with 读书会 sent, a 登山队 beside it fails the test.
  expect(await user.list('team')).toMatchObject([{ name }])
  vi.useRealTimers()
})

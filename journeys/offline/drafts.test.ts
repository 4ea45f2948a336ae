// What is written in a form stays on the device as a draft until it is saved, whenever the app ends.
import { expect, test, vi } from 'vitest'
import { fieldsOf } from '#core/value'
import { storage } from '@/phone/storage'
import { pause, startWorld } from './device'

const { person, open, line } = await startWorld()

/** A form in which somebody has written a title, and which he saves. */
async function write(title: string, key: string, isSaving = true) {
  // Loaded here and not at the top, because modules belong to the app that was opened last. A form
  // added to the set of an earlier app would be unknown to the present one.
  const { kept } = await import('@/phone/kept')
  const { openForms } = await import('@/marlo/offline/forms')
  const draft = { title }
  await kept.write([[key, draft]])
  // It always hands over the same draft and does nothing on sent and saved. What happens to the
  // stored draft is therefore the work of the app's own code.
  const form = {
    key: () => key,
    isSaving: () => isSaving,
    isResumed: () => false,
    entered: () => draft,
    handOver: () => draft,
    sent() {},
    saved() {},
  }
  openForms.add(form)
}
/**
 * Titles of the changes that wait, read straight from storage, so that they show what would
 * outlast the end of the app.
 */
const changes = () =>
  storage.keys().flatMap(key => (key.startsWith('change:') ? [fieldsOf(fieldsOf(storage.get(key)).data).title] : []))

test('at each moment it is a draft or a change that waits, and neither both nor none', async () => {
  const user = await person()
  let app = await open()
  app.signIn(await user.signIn())
  const drafts: boolean[] = []
  for (let steps = 0; steps < 12; steps++) {
    const [title, key] = [`浇花${steps}`, `own:1:form:${steps}`]
    line.network = 'none'
    await write(title, key)
    void app.todo().createTask({ title })
    // Each round lets the app live one turn of the event loop longer, from none to eleven, before
    // it is opened anew.
    for (let step = 0; step < steps; step++) await new Promise(setImmediate)
    const isDraft = storage.get(key) !== undefined
    // Exactly one of the two must hold. The number of steps stands in both arrays only so that a
    // failure names its round.
    expect([steps, isDraft]).toEqual([steps, !changes().includes(title)])
    drafts.push(isDraft)
    app = await open()
  }
  // Both outcomes must have come up, or the rounds would all have ended on the same side of the
  // handover.
  expect(new Set(drafts)).toEqual(new Set([true, false]))
})

test('what is written while a form is only open leaves its draft alone, whatever stands in it', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  await write('17', 'own:1:form:booking', false)
  // The draft '17' is also the beginning of this title. As the form is not saving, that likeness
  // must not cost it its draft.
  await app.todo().createTask({ title: '17日开会' })
  await pause(10)
  expect(storage.get('own:1:form:booking')).toEqual({ title: '17' })
})

test('what the server has taken is no draft, however long the device takes to write that down', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  await write('浇花', 'own:1:form:flowers')
  const { kept } = await import('@/phone/kept')
  // The real function is taken before the spy replaces it, else the slow version would call
  // itself.
  const writeDown = kept.write
  vi.spyOn(kept, 'write').mockImplementation(async entries => {
    await pause(50)
    return writeDown(entries)
  })
  const drafts: unknown[] = []
  line.fate = call => {
    // Looks at the draft in the moment the creation goes out, with each write to storage held up
    // by 50 ms.
    if (call.includes('/task/create')) drafts.push(storage.get('own:1:form:flowers'))
    return 'arrives'
  }
  await app.todo().createTask({ title: '浇花' })
  expect(drafts).toEqual([undefined])
})

test('what is refused is a draft again; other drafts stay as they are', async () => {
  const user = await person()
  const app = await open()
  app.signIn(await user.signIn())
  await write('浇花', 'own:1:form:flowers')
  await write('买菜', 'own:1:form:shopping')
  line.fate = call => (call.includes('/task/create') ? 'is refused' : 'arrives')
  // A refusal answers null, and the draft must return after it.
  expect(await app.todo().createTask({ title: '浇花' })).toBeNull()
  await pause(10)
  expect(storage.get('own:1:form:flowers')).toEqual({ title: '浇花' })
  line.fate = () => 'arrives'
  await app.todo().createTask({ title: '浇花' })
  await pause(10)
  // Both forms claim to be saving, so only what was entered tells which draft belongs to the saved
  // task.
  expect(['flowers', 'shopping'].map(name => storage.get(`own:1:form:${name}`))).toEqual([undefined, { title: '买菜' }])
})

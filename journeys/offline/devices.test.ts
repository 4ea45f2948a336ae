// Two phones and a computer of one user, for days of chance: records are made, written, starred, ticked one by one or
// all together, and deleted. Nobody reloads before he writes, nobody waits for a step to end, two clocks are hours off,
// and phones run out of battery. In the end what was typed last is there, on all three. SEEDS=1-500 runs more of them.
import process from 'node:process'
import { expect, test, vi } from 'vitest'
import { taskStatus } from '#core/task'
import type { Id } from '#core/value'
import { chances, type Fate, pause, startWorld } from './device'

const { device, person } = await startWorld()

/**
 * Memos and tasks seen as one shape, so the checks can read both. The optional fields belong to
 * one kind or the other: a memo has content and isPinned, a task has description and status.
 */
interface Shown {
  id: Id
  tempId?: string
  title: string
  content?: string
  description?: string
  isPinned?: boolean
  status?: number
}
type App = Awaited<ReturnType<Awaited<ReturnType<typeof device>>['open']>>

/** How each kind is used: its texts, and what is only tapped. */
const kinds = {
  memo: {
    texts: ['title', 'content'],
    mark: 'isPinned',
    list: (app: App): readonly Shown[] => app.memos().memoList,
    fetch: (app: App) => app.memos().fetchMemoList(),
    create: (app: App, text: string) => app.memos().createMemo({ title: text, content: text }),
    update: (app: App, id: Id, field: string, value: string) => app.memos().updateMemo({ id, [field]: value }),
    tap: (app: App, id: Id) => app.memos().togglePin(id),
    delete: (app: App, id: Id) => app.memos().deleteMemo(id),
  },
  task: {
    texts: ['title', 'description'],
    mark: 'status',
    list: (app: App): readonly Shown[] => app.todo().taskList,
    fetch: (app: App) => app.todo().fetchTaskList(),
    create: (app: App, text: string) => app.todo().createTask({ title: text, description: text }),
    update: (app: App, id: Id, field: string, value: string) => app.todo().updateTask({ id, [field]: value }),
    tap: (app: App, id: Id) => app.todo().toggleTaskComplete(id),
    delete: (app: App, id: Id) => app.todo().deleteTask(id),
  },
} as const
type Kind = keyof typeof kinds

/** What people did to a record. */
interface Story {
  kind: Kind
  /**
   * Entries stand in the order of the steps, and lastOf relies on that: it takes the time of the
   * final entry as the latest.
   */
  written: { field: string; value: unknown; at: number }[]
  /** The record as it stood before whoever deleted it. */
  deleted: Shown[]
}
/**
 * tempId goes before id, so a record made on a device keeps its key once an id from the server
 * joins it. The map of stories and the comparison at the end both rest on this key.
 */
const keyOf = ({ id, tempId }: Shown) => String(tempId || id)
const fieldOf = (record: Shown, field: string) => record[field as keyof Shown]

/** A device knows the server's time only as exactly as its line lets it: of two writes so close either may stand. */
const blur = 80
/**
 * Answers each value that may rightly stand. With writes at 1000, 1950 and 2000 the last is 2000,
 * so whatever came after 1920 counts: the second and the third value. A field that nobody wrote
 * gives an empty list.
 */
function lastOf({ written }: Story, field: string) {
  const all = written.filter(each => each.field === field)
  const last = all.at(-1)?.at ?? 0
  return all.filter(({ at }) => at > last - blur).map(({ value }) => value)
}

/** What is wrong with a record in the end. */
function faultOf(story: Story, found: Shown[]) {
  const { texts, mark } = kinds[story.kind]
  const isLast = (record: Shown, field: string) => lastOf(story, field).includes(fieldOf(record, field))
  const [record] = found
  // A deletion is fair only if the deleted copy already showed one of the last values of every
  // text. Otherwise somebody's newer text was unknown to whoever deleted it, and the record has to
  // stay.
  const wasKnown = story.deleted.some(seen => texts.every(field => isLast(seen, field)))
  if (found.length > 1) return 'stands there twice'
  if (!record) return wasKnown ? undefined : 'is gone with a text that nobody deleted'
  if (!texts.every(field => isLast(record, field))) return 'has an old text'
  // what was only tapped while a record was deleted is lost, should a text bring it back
  if (!story.deleted.length && lastOf(story, mark).length && !isLast(record, mark)) return 'has an old mark'
  // Coming back is a fault only where each text has a single possible last value. If two writes
  // lie within the blur, the one that the deletion had not seen may have won, and then the record
  // stays rightly.
  return wasKnown && texts.every(field => lastOf(story, field).length === 1) ? 'came back' : undefined
}

test('a deletion spares the text that its own device hid under an older one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const user = await person()
  const [phone, tablet] = [await device('phone'), await device('tablet')]
  const [app, other] = [await phone.open(), await tablet.open()]
  for (const each of [app, other]) each.signIn(await user.signIn())
  const { id } = (await app.memos().createMemo({ title: '旧', content: '旧' }))!
  await other.memos().fetchMemoList()

  // Only the phone's updates get lost, so '早' never reaches the server, while the phone can still
  // fetch what the tablet wrote.
  phone.line.fate = call => (call.includes('/update') ? 'is lost' : 'arrives')
  await app.memos().updateMemo({ id, content: '早' })
  // Waits out the blur, so that '晚' is surely the later of the two writes.
  await pause(blur)
  await other.memos().updateMemo({ id, content: '晚' })
  await app.memos().fetchMemoList()
  phone.line.fate = () => 'arrives'
  // The phone's own '早' still waits when it deletes, so the deletion was decided before anybody
  // there saw '晚'. It must therefore not take '晚' along.
  await app.memos().deleteMemo(id)
  await app.sendAll()
  expect(await user.list('memo')).toMatchObject([{ content: '晚' }])
  // now he has it before him
  expect(app.memos().memoList).toMatchObject([{ content: '晚' }])
  // The same call again, but now the phone shows '晚' and the deletion goes through.
  await app.memos().deleteMemo(id)
  expect(await user.list('memo')).toEqual([])
})

const fates: Fate[] = ['is answered late', 'is lost', 'loses its answer', 'meets trouble']
/**
 * SEEDS=1-500 gives 1 and 500. Without SEEDS the split leaves one empty piece, filter drops it,
 * and the defaults 1 and 3 run.
 */
const [first = 1, last = 3] = (process.env.SEEDS ?? '').split('-').filter(Boolean).map(Number)

test.each(Array.from({ length: last - first + 1 }, (_, i) => first + i))('days of chance, number %i', async seed => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const pick = chances(seed * 7919)
  const user = await person()
  const devices: { own: Awaited<ReturnType<typeof device>>; app: App }[] = []
  // How far each clock is off, in milliseconds: right, one hour ahead, two hours behind.
  for (const ahead of [0, 3_600_000, -7_200_000]) {
    const own = await device(`device_${seed}_${ahead}`)
    own.line.ahead = ahead
    const app = await own.open()
    app.signIn(await user.signIn())
    await Promise.all(Object.values(kinds).map(kind => kind.fetch(app)))
    // Trouble starts only after the sign-in and the first lists have arrived. Indexes 4 to 7 lie
    // past the four fates and mean that a call arrives.
    own.line.fate = () => fates[pick(8)] ?? 'arrives'
    devices.push({ own, app })
  }

  const stories = new Map<string, Story>()
  // Writes are gathered here instead of awaited, so later steps run into unfinished ones. They are
  // awaited together once the days are over.
  const writes: Promise<unknown>[] = []
  // The action comes in as 0 to 19: 0 to 3 create, 4 to 12 write a text, 13 to 16 tap the mark, 17
  // completes all open tasks, 18 and 19 delete. With an empty list each of them creates.
  async function step(app: App, action: number, text: string) {
    const name = pick(2) ? 'memo' : 'task'
    const kind = kinds[name]
    const shown = kind.list(app)
    // With an empty list pick still gets 1, and the index finds undefined, which leads to a
    // creation below.
    const record = shown[pick(Math.max(shown.length, 1))]
    const at = Date.now()
    if (action < 4 || !record) {
      writes.push(kind.create(app, text))
      const written = kind.texts.map(field => ({ field, value: text, at }))
      // Read straight after the call, without awaiting it: the new record must already stand first
      // in the list, or the story would get the key of another one.
      stories.set(keyOf(kind.list(app)[0]!), { kind: name, written, deleted: [] })
      return
    }
    const story = stories.get(keyOf(record))!
    if (action === 17) {
      const open = app.todo().taskList.filter(({ completed }) => !completed)
      // Noted before the call, while the list still tells which tasks are open.
      for (const task of open) stories.get(keyOf(task))!.written.push({ field: 'status', value: taskStatus.done, at })
      await app.todo().batchCompleteTasks(open.map(({ id }) => id))
    } else if (action < 13) {
      const field = kind.texts[pick(2)]!
      // One time in four the field is written twice without a wait, such as '3-7' and then '3-7!'.
      // Both carry the same time, so lastOf accepts either.
      for (const value of pick(4) ? [text] : [text, `${text}!`]) {
        story.written.push({ field, value, at })
        writes.push(kind.update(app, record.id, field, value))
      }
    } else if (action < 18) {
      writes.push(kind.tap(app, record.id))
      // The tap has to show at once, since its new value is read from the list before the write is
      // done. If the record has left the list, nothing is noted.
      const now = kind.list(app).find(other => keyOf(other) === keyOf(record))
      if (now) story.written.push({ field: kind.mark, value: fieldOf(now, kind.mark), at })
    } else {
      // A copy, taken before the deletion: faultOf needs the texts as they stood at this moment.
      story.deleted.push({ ...record })
      writes.push(kind.delete(app, record.id))
    }
  }

  for (let count = 0; count < 100; count++) {
    const one = devices[pick(3)]!
    // The app is not taken out here, because a reopening replaces one.app.
    const { line, kill, open } = one.own
    const action = pick(24)
    if (action === 0) {
      line.network = line.network === 'none' ? 'wifi' : 'none'
      one.app.networkChanged()
    } else if (action === 1) {
      if (pick(2)) await kill()
      one.app = await open()
    } else if (action === 2) void kinds[pick(2) ? 'memo' : 'task'].fetch(one.app)
    else if (action === 3) one.app.queueManager.processSoon()
    else await step(one.app, action - 4, `${seed}-${count}`)
    // Two times in three the next step follows without a pause, so that steps overlap.
    if (!pick(3)) await pause(pick(12))
  }

  await Promise.all(writes)
  // The clocks stay wrong to the end; only network and fate are mended.
  for (const { own } of devices) Object.assign(own.line, { network: 'wifi', fate: () => 'arrives' })
  // The devices send in turn, twice over, so the first one sends again after the others have had
  // theirs taken.
  for (const { app } of [...devices, ...devices]) await app.sendAll()
  for (const [name, kind] of Object.entries(kinds)) {
    const kept = await user.list<Shown>(name)
    const faults = [...stories].flatMap(([key, story]) => {
      const fault =
        story.kind === name &&
        faultOf(
          story,
          kept.filter(record => record.tempId === key),
        )
      return fault ? [{ key, fault, ...story }] : []
    })
    expect(faults).toEqual([])
    // One row for each record with its id, texts and mark, sorted so that the order of a list does
    // not matter.
    const look = (records: readonly Shown[]) =>
      records.map(record => [record.id, ...[...kind.texts, kind.mark].map(field => fieldOf(record, field))]).sort()
    for (const { app } of devices) {
      await kind.fetch(app)
      expect(look(kind.list(app))).toEqual(look(kept))
      // Equal lists are not enough: a change still waiting could alter them later.
      expect(app.queue().totalCount).toBe(0)
    }
  }
})

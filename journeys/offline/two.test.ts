// Days of chance with two phones of one person, which are in a tunnel by turns, on bad lines and with empty batteries.
// Whatever stands on either may be ticked, renamed, deleted, removed for good and brought back there. In the end each
// sentence can be found again: in a record, in its history, or in a refused change. In the trash, or nowhere, is only what
// its deleter had read. Both phones show the same, and where one said that all was saved, it was. SEEDS=1-2000 lives more
// of them; every other day is about few kinds, where things meet more often.
import { expect, test } from 'vitest'
import type { QueuedChange } from '#core/change'
import {
  type App,
  act,
  faultsOf,
  meet,
  nameOf,
  onServer,
  open,
  type Phone,
  readable,
  seeds,
  startDays,
  types,
  withParts,
} from './chance'
import { type Chances, pause } from './device'

const { live, pair } = await startDays()

const few = [
  ['task', 'focus'],
  ['workspace', 'page', 'block'],
]
const allSaved = '离线时的更改都已保存'

interface OwnPhone extends Phone {
  /** What was deleted here after its user had read it, and hasn't come back since. */
  letGo: Set<string>
  /** What could be read here of each record so far, also what he wrote over it since. */
  read: Map<string, Set<string>>
  /** What waited there a moment ago. */
  waited: readonly QueuedChange[]
}
const textsIn = (value: unknown) => JSON.stringify(value).match(/第[\d-]+句/g) ?? []

test.each(seeds(1, 3, 4, 7))('two phones, day number %i', async seed => {
  await live(seed, async pick => {
    const among = seed % 2 ? types : few[(seed / 2) % 2]!
    const { phones: both } = await pair(seed)
    const phones = both.map((phone): OwnPhone => ({ ...phone, letGo: new Set(), read: new Map(), waited: [] }))
    const typed: string[] = []
    const faults: string[] = []
    /** Changes that may have been made before something came back from the trash: their answers come later. */
    const overtaken = new Set<string>()
    const isLetGo = (text: string) => phones.some(({ letGo }) => letGo.has(text))

    async function step(phone: OwnPhone, text: string) {
      const { app, own, letGo, read } = phone
      for (const [name, texts] of app.texts()) read.set(name, new Set([...(read.get(name) ?? []), ...textsIn(texts)]))
      const action = pick(30)
      if (action === 0) {
        if (pick(2)) await own.kill()
        phone.app = await open(own)
      } else if (action < 3) {
        // what shows while something waits here may be gone for good elsewhere
        const isTrue = (await app.fetch()) && !app.queue().pendingChanges.length
        if (isTrue) for (const back of textsIn(app.texts())) letGo.delete(back)
      } else if (action < 6 && own.line.network !== 'none') {
        const before = phones.flatMap(each => each.app.queue().pendingChanges)
        if (await tidy(app, pick)) for (const { id } of before) overtaken.add(id)
      } else {
        const isTaken = await act(app, pick, text, among, (type, records) => {
          for (const each of records.flatMap(record => withParts(app, type, record)))
            for (const text of [...textsIn(each), ...(read.get(nameOf(each)) ?? [])]) letGo.add(text)
          return true
        })
        if (isTaken) typed.push(text)
        phone.waited = [...new Set([...phone.waited, ...app.queue().pendingChanges])]
      }
    }
    /** Where a phone has said that all is saved, the server has it. */
    async function listen(phone: OwnPhone) {
      const { app, letGo, waited } = phone
      phone.waited = app.queue().pendingChanges
      const ended = waited.filter(change => !phone.waited.some(({ id }) => id === change.id))
      if (!app.told.splice(0).includes(allSaved) || !ended.length) return
      const there = await onServer(phone)
      // who writes over what he has read keeps that in his history
      const found = JSON.stringify([there, phones.map(({ own }) => own.own())])
      for (const [i, { id, dataType, operation, data }] of ended.entries()) {
        for (const text of textsIn(data))
          if (!found.includes(text) && !isLetGo(text)) faults.push(`${text} was said to be saved`)
        const record = there[dataType]!.find(({ id, tempId }) => [String(id), tempId].includes(String(data.id)))
        // unless he brought it back himself, or another one with what he wrote there
        const isIts = (later: QueuedChange) => [record?.id, record?.tempId].map(String).includes(String(later.data.id))
        const isRead = record && textsIn(record).every(text => letGo.has(text))
        if (
          operation === 'delete' &&
          isRead &&
          !overtaken.has(id) &&
          ![...ended.slice(i + 1), ...phone.waited].some(isIts)
        )
          faults.push(`${dataType} ${data.id} was said to be deleted`)
      }
    }

    for (let turn = 0; turn < 6; turn++) {
      for (const [i, { own, app }] of phones.entries()) {
        own.line.network = turn % 3 === i || turn % 3 === 2 ? 'none' : 'wifi'
        app.networkChanged()
      }
      for (let count = 10 + pick(15); count > 0; count--) {
        await step(phones[pick(2)]!, `第${seed}-${turn}-${count}句`)
        await pause(pick(30))
        for (const phone of phones) await listen(phone)
      }
    }

    await meet(phones, listen)
    faults.push(...(await faultsOf(phones)))
    const found = await readable(phones)
    for (const text of typed) if (!found.includes(text) && !isLetGo(text)) faults.push(`${text} is gone`)
    expect(faults).toEqual([])
  })
})

/** He goes to the trash, and brings something back or removes it for good. Answers whether he has brought it back. */
async function tidy(app: App, pick: Chances) {
  const trash = app.trash()
  await trash.fetchTrash()
  const item = trash.trashItems[pick(Math.max(trash.trashItems.length, 1))]
  const isBack = item !== undefined && pick(2) > 0
  if (item) await (isBack ? trash.restoreItem(item.id) : trash.permanentlyDelete(item.id))
  return isBack
}

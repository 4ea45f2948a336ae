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
  /** What waited there a moment ago. */
  waited: readonly QueuedChange[]
}
const textsIn = (value: unknown) => JSON.stringify(value).match(/第[\d-]+句/g) ?? []

test.each(seeds(1, 3, 4, 7))('two phones, day number %i', async seed => {
  await live(seed, async pick => {
    const among = seed % 2 ? types : few[(seed / 2) % 2]!
    const { phones: both } = await pair(seed)
    const phones = both.map((phone): OwnPhone => ({ ...phone, letGo: new Set(), waited: [] }))
    const typed: string[] = []
    const faults: string[] = []

    async function step(phone: OwnPhone, text: string) {
      const { app, own, letGo } = phone
      for (const shown of textsIn(app.looks())) letGo.delete(shown)
      const action = pick(30)
      if (action === 0) {
        if (pick(2)) await own.kill()
        phone.app = await open(own)
      } else if (action < 3) await app.fetch()
      else if (action < 6 && own.line.network !== 'none') await tidy(app, pick)
      else {
        const isTaken = await act(app, pick, text, among, (type, records) => {
          for (const each of records.flatMap(record => withParts(app, type, record)))
            for (const read of textsIn(each)) letGo.add(read)
          return true
        })
        if (isTaken) typed.push(text)
      }
    }
    /** Where a phone has said that all is saved, the server has it. */
    async function listen(phone: OwnPhone) {
      const { app, own, letGo, waited } = phone
      phone.waited = app.queue().pendingChanges
      const ended = waited.filter(change => !phone.waited.some(({ id }) => id === change.id))
      if (!app.told.splice(0).includes(allSaved) || !ended.length) return
      const there = await onServer(phone)
      const found = JSON.stringify([there, own.own()])
      for (const [i, { dataType, operation, data }] of ended.entries()) {
        for (const text of textsIn(data))
          if (!found.includes(text) && !letGo.has(text)) faults.push(`${text} was said to be saved`)
        const record = there[dataType]!.find(({ id, tempId }) => [String(id), tempId].includes(String(data.id)))
        // unless he brought it back himself
        const isIts = (later: QueuedChange) => [record?.id, record?.tempId].map(String).includes(String(later.data.id))
        if (operation === 'delete' && record && !ended.slice(i + 1).some(isIts))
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
    const isLetGo = (text: string) => phones.some(({ letGo }) => letGo.has(text))
    for (const text of typed) if (!found.includes(text) && !isLetGo(text)) faults.push(`${text} is gone`)
    expect(faults).toEqual([])
  })
})

/** He goes to the trash, and brings something back or removes it for good. */
async function tidy(app: App, pick: Chances) {
  const trash = app.trash()
  await trash.fetchTrash()
  const item = trash.trashItems[pick(Math.max(trash.trashItems.length, 1))]
  if (item) await (pick(2) ? trash.restoreItem(item.id) : trash.permanentlyDelete(item.id))
}

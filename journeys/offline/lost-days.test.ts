// Days of chance with two phones that write to the same texts, lists and pictures, from forms that stood open meanwhile,
// on bad lines and with empty batteries, while the operator puts the server back from a copy, twice a day. In the end each
// sentence that anybody typed can be found again, and nothing stands twice. SEEDS=1-1000 lives more of them.
import { expect, test, vi } from 'vitest'
import { act, faultsOf, meet, open, type Phone, readable, seeds, startDays } from './chance'
import { pause } from './device'

const { live, makeCopy, pair, putBack } = await startDays({ isOnDisk: true })

test.each(seeds(3, 4))('a day of copies, number %i', seed =>
  live(seed, async pick => {
    const { user, phones } = await pair(seed)
    const typed: string[] = []
    const writes: Promise<unknown>[] = []
    /** Of what is deleted with others no version stays on the phone: the trash has it, and may be lost with all the rest. */
    const selected: unknown[] = []
    function mayDelete(type: string, records: readonly unknown[], isSelection = false) {
      // a day has one period: in the trash there may be another one that can't come back, and nobody reads there
      if (type === 'period') return false
      if (isSelection) selected.push(...records)
      return true
    }
    async function step(phone: Phone, text: string) {
      const { app, own } = phone
      const action = pick(24)
      if (action === 0) {
        own.line.network = own.line.network === 'none' ? 'wifi' : 'none'
        app.networkChanged()
      } else if (action === 1) {
        if (pick(2)) await own.kill()
        phone.app = await open(own)
      } else if (action < 4) void app.fetch()
      else if (action < 6) void app.queueManager.processSoon()
      else
        writes.push(
          act(app, pick, text, ['memo', 'task', 'diary', 'period'], mayDelete).then(
            isTaken => isTaken && typed.push(text),
          ),
        )
    }

    /** Where the day begins, the copies are made, and the server is put back. */
    const moments = [makeCopy, putBack, makeCopy, putBack, () => {}]
    for (const [i, happens] of moments.entries()) {
      for (let count = 15 + pick(25); count > 0; count--) {
        await step(phones[pick(2)]!, `第${seed}-${i}-${count}句`)
        if (!pick(3)) await pause(pick(12))
      }
      vi.setSystemTime(Date.now() + 60_000) // an operator takes his time
      await happens()
    }
    await Promise.all(writes)
    // a session that began or was renewed after the copy was made is lost as well
    await meet(phones, async ({ app }) => {
      if (!app.isSignedIn()) app.signIn(await user.signIn())
    })

    const faults = await faultsOf(phones)
    const trash = phones[0].app.trash()
    await trash.fetchTrash()
    await trash.batchRestore(trash.trashItems.map(({ id }) => id))
    const found = (await readable(phones)) + JSON.stringify(selected)
    for (const text of typed) if (!found.includes(text)) faults.push(`${text} is gone`)
    expect(faults).toEqual([])
  }),
)

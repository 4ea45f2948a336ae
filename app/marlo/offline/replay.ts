// What waits is sent when it can be, several changes side by side.
import type { QueuedChange } from '#core/change'
import type { Envelope } from '#core/value'
import { serverAnswered } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { drop, inTurn, isAnswered, keepRefused, mend, namesIn, post, settle, touchedBy, withIds } from './delivery'
import * as outbox from './outbox'
import { together } from './together'
import { attended } from './write'

export interface Result {
  change: QueuedChange
  reply: Envelope
}

/** So many go out side by side: a browser has six connections, and one is left to the user. */
const lanes = 5
/** A long queue goes out in parcels, or a slow line would take minutes. */
const parcel = 50
const isLong = () => outbox.changes().length > 20
const firstRest = 3000
interface Rest {
  until: number
  tries: number
  /** Nobody answered it, as far as is known for want of a line. */
  isSilent: boolean
}
/** What gets no readable answer rests, longer each time, while others get through; not by the clock, which may jump. */
const rests = new Map<string, Rest>()
/** How many in a row got none: then the line or the server is at fault, and all of them rest. */
let silences = 0
let pauses = 0
let restsUntil = 0
const restFor = (tries: number, longest: number) => performance.now() + Math.min(firstRest * 2 ** tries, longest)

export const isResting = () => performance.now() < restsUntil
/** Nothing is sent now: what was on its first way is told to be waiting. */
export const halt = () => outbox.wait(({ id }) => !attended.has(id))
/** The line is new, the app was opened, or the user asks for it: all may try again. */
export function wake() {
  for (const rest of rests.values()) rest.until = 0
  silences = pauses = restsUntil = 0
}
/** There is a line after all. What gets no answer now either has itself to blame, and isn't woken by others again. */
serverAnswered.join(() => {
  for (const rest of rests.values())
    if (rest.isSilent) {
      rest.until = 0
      rest.isSilent = false
    }
  silences = pauses = restsUntil = 0
})

function isFree(change: QueuedChange, sending: ReadonlySet<string>) {
  if (change.status === 'failed' || sending.has(change.id) || attended.has(change.id)) return false
  return performance.now() >= (rests.get(change.id)?.until ?? 0)
}
export function next(sending: ReadonlySet<string> = new Set()) {
  const ahead = new Set<string>()
  for (const change of outbox.changes()) {
    if (isFree(change, sending) && !namesIn(change).some(name => ahead.has(name))) return change
    if (change.status !== 'failed' || change.operation === 'create')
      for (const name of touchedBy(change)) ahead.add(name)
  }
}

/** Sends what waits, also what joins meanwhile, until nothing is left that can go. */
export async function replay(mayGoOn: () => boolean): Promise<{ results: Result[]; isUnanswered: boolean }> {
  const results: Result[] = []
  const sending = new Map<string, Promise<unknown>>()
  const user = signedInUser()
  let isUnanswered = false
  for (;;) {
    await outbox.catchUp() // another window may have sent some of it
    while (sending.size < (isLong() ? parcel : lanes) && !isResting() && mayGoOn() && signedInUser() === user) {
      const change = next(new Set(sending.keys()))
      if (!change) break
      const sent = inTurn(change, async () => {
        // its turn may come late: it has learnt the id of its record, or somebody has dropped it
        const latest = outbox.changes().find(({ id }) => id === change.id)
        if (!latest || latest.status === 'failed') return // its first way took its time, and has ended
        const ready = await withIds(latest)
        // one that got no answer goes by itself from then on: it may be what spoilt the parcel
        const via = isLong() && !rests.has(change.id) ? together : undefined
        const reply = await post(ready, { silent: true, via })
        if (isAnswered(reply)) results.push({ change, reply: await judge({ ...ready, status: change.status }, reply) })
        else {
          isUnanswered = true
          rest(change.id, reply === false)
        }
      })
      const done = sent.catch(() => rest(change.id, false)).finally(() => sending.delete(change.id)) // a full device, say
      sending.set(change.id, done)
    }
    if (!sending.size) break
    await Promise.race(sending.values())
  }
  outbox.show()
  return { results, isUnanswered }
}

function rest(id: string, isSilent: boolean) {
  const before = rests.get(id)
  const tries = (before?.tries ?? 0) + 1
  rests.set(id, { tries, until: restFor(tries, 600_000), isSilent: isSilent && before?.isSilent !== false })
  if (isResting() || ++silences < lanes) return
  silences = 0
  restsUntil = restFor(pauses++, 60_000)
}

async function judge(change: QueuedChange, reply: Envelope): Promise<Envelope> {
  silences = pauses = 0
  rests.delete(change.id)
  if (reply.code === 0) settle(change, reply, false)
  else if (await mend(change, reply)) return { ...reply, code: 0 }
  else if (change.status === 'syncing')
    drop(change.id) // it takes itself back, as any write does at once
  else keepRefused(change, reply)
  return reply
}

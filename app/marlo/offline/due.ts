// Which of the waiting changes can go now: all of them in their order, but for what rests or was refused, and what builds
// on that.
import type { QueuedChange } from '#core/change'
import { serverAnswered } from '@/marlo/seams'
import { holdsUp, namesIn, touchedBy } from './order'
import * as outbox from './outbox'

const firstRest = 3000
interface Rest {
  until: number
  tries: number
  /** It got no answer at all, which may only be for want of a line. */
  isSilent: boolean
}
/** A change that gets no readable answer rests, longer each time, while others go out. */
const rests = new Map<string, Rest>()
/** How many times in a row nobody answered: then the line or the server is at fault, and all of them rest. */
let silences = 0
const patience = 5
let pauses = 0
let restsUntil = 0
/** Until when, by a time that goes on evenly: the device's clock may be put back. */
const restFor = (tries: number, longest: number) => performance.now() + Math.min(firstRest * 2 ** tries, longest)

export const isResting = () => performance.now() < restsUntil
/** Ends the rest of all together. A change that rests by itself rests on: that isn't the line's fault. */
export function hurry() {
  silences = pauses = restsUntil = 0
}
/** The line is new, the app was opened, or the user asks for it. */
export function wake() {
  for (const rest of rests.values()) rest.until = 0
  hurry()
}
/**
 * Some call was answered, so there is a line: what got no answer before tries again. If it gets none now either, the fault
 * is its own, and answers to others don't wake it any more.
 */
serverAnswered.join(() => {
  for (const rest of rests.values())
    if (rest.isSilent) {
      rest.until = 0
      rest.isSilent = false
    }
  hurry()
})

/** This change got no readable answer; `isSilent`: none at all. */
export function rest(id: string, isSilent: boolean) {
  const before = rests.get(id)
  const tries = (before?.tries ?? 0) + 1
  rests.set(id, { tries, until: restFor(tries, 600_000), isSilent: isSilent && before?.isSilent !== false })
}
/** Of a whole parcel nothing was answered. */
export function hearSilence() {
  if (isResting() || ++silences < patience) return
  silences = 0
  restsUntil = restFor(pauses++, 60_000)
}
export function hearAnswer(id: string) {
  rests.delete(id)
  hurry()
}

/** Changes that are underway outside the queue: sent for the first time, or waiting for their files to be uploaded. */
export const busy = new Map<string, { touches: readonly string[]; end: Promise<unknown> }>()
/** Does the job as soon as what the change builds on has ended. */
export function keepBusy<T>(change: QueuedChange, job: () => Promise<T>) {
  const names = namesIn(change)
  const before = [...busy.values()].filter(({ touches }) => touches.some(name => names.includes(name)))
  const end = Promise.allSettled(before.map(each => each.end))
    .then(job)
    .finally(() => busy.delete(change.id))
  busy.set(change.id, { touches: touchedBy(change), end })
  return end
}

const isFree = ({ id, status }: QueuedChange) =>
  status !== 'failed' && !busy.has(id) && performance.now() >= (rests.get(id)?.until ?? 0)

/** The changes that can go now, oldest first. */
export function due(most = 1) {
  const going: QueuedChange[] = []
  const blocked = new Set<string>()
  for (const change of outbox.changes()) {
    if (going.length === most) break
    const isGoing = isFree(change) && !namesIn(change).some(name => blocked.has(name))
    if (isGoing) going.push(change)
    // made anew, a record may get another id than the one by which the others call it; and a tick may make no next task
    const isOpen = change.operation === 'create' ? change.data.id : change.tempId
    if (!isGoing || isOpen) for (const name of holdsUp(change)) blocked.add(name)
  }
  return going
}

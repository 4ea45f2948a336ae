// The one way on which changes leave this window: in the order in which they were made. While some are on their way others
// gather, and go together when these have arrived.
import type { QueuedChange } from '#core/change'
import type { CallOptions } from '@/marlo/request'
import { type Call, fitting, sendParcel } from './together'

interface Place {
  change: QueuedChange
  /** What it touches, and what has to be there before it: see `namesIn`. */
  touches: readonly string[]
  names: readonly string[]
  call?: Call | undefined
  /** Its call has gone out. Should it make another one, nobody waits for that. */
  isOut: boolean
  isUndone?: boolean
}
const places: Place[] = []
let isBusy = false

/**
 * Gives a change its place on the lane until `job` has ended, which sends it `via` that. Nothing leaves before each change
 * here has made its call, so `job` makes it at once. Answers `undone` where a change wasn't taken that this one builds on:
 * then it has to be sent once more.
 */
export async function inLane<Answer>(
  change: QueuedChange,
  about: Pick<Place, 'touches' | 'names'>,
  job: (via: CallOptions['via']) => Promise<Answer>,
): Promise<Answer | 'undone'> {
  const place: Place = { change, ...about, isOut: false }
  places.push(place)
  const via = (url: string, init: RequestInit) =>
    new Promise<Response>((resolve, reject) => {
      place.call = { url, init, makes: change.tempId, resolve, reject }
      void go()
    })
  try {
    const answer = await job(via)
    return place.isUndone ? 'undone' : answer
  } finally {
    places.splice(places.indexOf(place), 1)
    void go()
  }
}

/** Sends what has gathered, as soon as the parcel before it is answered. */
async function go() {
  if (isBusy || places.some(({ call, isOut }) => !call && !isOut)) return
  const calling = places.filter(({ call }) => call)
  const parcel = calling.slice(0, fitting(calling.map(({ call }) => call!)))
  if (!parcel.length) return
  isBusy = true
  /** Which of the parcel was the last to touch something. */
  const last = new Map<string, number>()
  const calls = parcel.map((place, i) => {
    const after = [...new Set(place.names.flatMap(name => last.get(name) ?? []))]
    for (const name of place.touches) last.set(name, i)
    const leftUndone = () => {
      place.isUndone = true
    }
    const call = { ...place.call!, after, leftUndone }
    place.call = undefined
    place.isOut = true
    return call
  })
  await sendParcel(calls)
  isBusy = false
  void go()
}

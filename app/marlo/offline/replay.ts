// What waits is sent when it can be: in the order in which it was done, many changes in one parcel.
import type { QueuedChange } from '#core/change'
import { type Envelope, isOk } from '#core/value'
import { signedInUser } from '@/marlo/session/session'
import { isAnswered, post, withIds, withKnownIds } from './delivery'
import { busy, due, hearAnswer, hearSilence, isResting, keepBusy, rest } from './due'
import { isUploaded, uploadFiles } from './files'
import { kindOf } from './kinds'
import * as outbox from './outbox'
import { lossesOf } from './taken'
import { most } from './together'
import { drop, finish, isWithdrawn, keepRefused, mend } from './verdicts'
import { attended } from './write'

export interface Result {
  change: QueuedChange
  reply: Envelope
  isWithdrawn: boolean
}

/** Nothing can be sent now: pages say so of each change, unless its caller still waits for the outcome. */
export const halt = () => outbox.markWaiting(({ id }) => !attended.has(id))

/** How many go together: fewer after each silence, since one of them may have spoilt the parcel. */
let size = most

/** What a change was answered. `isItsOwn`: if that is nothing, the change itself may be at fault, and rests. */
type Hear = (sent: QueuedChange, reply: Envelope | false, isItsOwn: boolean) => Promise<void>

/** Sends what waits, also what joins meanwhile, until nothing is left that can go. */
export async function replay(mayGoOn: () => boolean): Promise<{ results: Result[]; isUnanswered: boolean }> {
  const results: Result[] = []
  const user = signedInUser()
  let isUnanswered = false
  const hear: Hear = async (sent, reply, isItsOwn) => {
    if (isAnswered(reply)) {
      results.push({ change: sent, reply: await takeLaterAnswer(sent, reply), isWithdrawn: isWithdrawn(sent, reply) })
      return
    }
    isUnanswered = true
    if (isItsOwn) rest(sent.id, reply === false)
  }
  for (;;) {
    await outbox.catchUp() // another window may have sent some of it
    if (isResting() || !mayGoOn() || signedInUser() !== user) break
    const changes = due(size)
    if (uploadFor(changes, hear)) continue // what builds on these waits for them
    if (changes.length) await sendAll(changes, hear)
    else if (!(await untilMoreMayGo())) break
  }
  outbox.show()
  return { results, isUnanswered }
}

/** Starts to upload what some of them name: they are due again when it is there. Answers whether there was any. */
function uploadFor(changes: readonly QueuedChange[], hear: Hear) {
  const withFiles = changes.filter(change => !isUploaded(change))
  for (const change of withFiles)
    void keepBusy(change, async () => {
      const files = await uploadFiles(change)
      if (!isOk(files)) await hear(change, files, true)
    }).catch(() => rest(change.id, false))
  return withFiles.length > 0
}

/** Waits for what is underway, or a moment, since others may join. Answers `false` when nothing is. */
async function untilMoreMayGo() {
  const left = [...busy].filter(([id]) => !attended.has(id)).map(([, { end }]) => end.catch(() => {}))
  if (left.length) await Promise.race([...left, new Promise(done => setTimeout(done, 300))])
  return left.length > 0
}

async function sendAll(changes: readonly QueuedChange[], hear: Hear) {
  const named: QueuedChange[] = []
  for (const change of changes) {
    await kindOf(change.dataType)
    named.push(await withIds(change))
  }
  const losses = named.map(({ dataType }) => lossesOf(dataType))
  const replies = await Promise.all(
    named.map(change => post(change, { silent: true }).catch(() => false as const)), // a full device, say
  )
  const isSilent = replies.every(reply => reply === false)
  size = isSilent ? Math.ceil(changes.length / 2) : Math.min(size * 2, most)
  if (isSilent) hearSilence()
  for (const [i, change] of named.entries()) {
    const reply = replies[i]!
    // a list may have told of a loss since the answer came: that is from the lost state, and the change is sent once more
    const isOutdated = lossesOf(change.dataType) !== losses[i]
    if (reply !== 'undone' && !isOutdated) await hear(withLatestIds(change), reply, changes.length === 1 || !isSilent)
  }
}
/** What came before it in the parcel may have got its id by now. */
function withLatestIds(change: QueuedChange): QueuedChange {
  const latest = outbox.changes().find(({ id }) => id === change.id)
  return latest ? withKnownIds({ ...change, data: latest.data }) : change
}

/** Answers a success also where the device mended it by itself: nothing is left for the user to do. */
async function takeLaterAnswer(change: QueuedChange, reply: Envelope): Promise<Envelope> {
  hearAnswer(change.id)
  if (reply.code === 0) await finish(change, reply, { isUrgent: false })
  else if (await mend(change, reply)) return { ...reply, code: 0 }
  else if (change.status === 'syncing')
    drop(change.id) // no page has said yet that it waits: it takes itself back, as any write does at once
  else keepRefused(change, reply)
  return reply
}

// The server was put back from an older copy: what it had told since then is on devices alone.
import { type DataType, type Gap, isWithin } from '#core/change'
import { type Envelope, type Fields, fieldsOf, type Id, listOf, toNumber } from '#core/value'
import { SyncApi } from '@/marlo/api/tallora/sync'
import type { Copy, Deletions } from './copies'
import { isAnswered } from './delivery'
import { kinds } from './kinds'
import * as outbox from './outbox'
import { sendAgain } from './taken'
import { madeAnew } from './verdicts'

/** So many records go in one call. */
const atOnce = 50

/**
 * Gives back what this device holds of the lost state, before the server's list of `now` takes its place. Answers how many
 * records that were; nothing, when nobody took them. Each start of the server leaves a gap: mostly nothing was lost in it.
 */
export async function giveBack(dataType: DataType, gaps: readonly Gap[], held: Copy, now: readonly Fields[]) {
  const isLost = (count: unknown) => isWithin(gaps, toNumber(count))
  const records = held.records as readonly Fields[]
  const read = outbox.shown.value.learnt.filter(each => each.dataType === dataType && each.operation === 'read')
  const lost = [...records, ...read.map(({ data }) => data)].filter(({ version }) => isLost(version))
  const refused: unknown[] = []
  for (let i = 0; i < lost.length; i += atOnce) {
    const some = lost.slice(i, i + atOnce)
    const reply = await SyncApi.giveBack(dataType, some, { silent: true, isKept: true })
    if (!isAnswered(reply)) return undefined
    refused.push(...(reply.code === 0 ? listOf(fieldsOf(reply.data).refused) : some.map(({ id }) => id)))
  }
  deleteAgain(dataType, held.deleted ?? {}, isLost, now)
  sendAgain(dataType)
  writeAnew(dataType, refused)
  return lost.length
}

/** So long a device remembers what was deleted, in milliseconds: as counts of changes are. */
const memory = 30 * 86_400_000
/** The deletions that the device remembers once it has heard this answer. What the server tells of is there again. */
export function deletedBy(reply: Envelope, rows: readonly Fields[], before: Deletions): Deletions {
  const { version, deleted } = fieldsOf(reply)
  const there = new Set(rows.map(({ id }) => String(id)))
  const all = Object.entries({ ...before, ...(fieldsOf(deleted) as Deletions) })
  return Object.fromEntries(all.filter(([id, count]) => !there.has(id) && count > toNumber(version) - memory))
}

/**
 * Deletions that the server has lost go out again, as old as they are: they knew all that had been written until then, and
 * nothing of what was brought back since.
 */
function deleteAgain(
  dataType: DataType,
  deleted: Deletions,
  isLost: (count: number) => boolean,
  now: readonly Fields[],
) {
  const again = now.flatMap(({ id }) => {
    const count = deleted[String(id)]
    if (!count || !isLost(count)) return []
    const deletion = { dataType, operation: 'delete', data: { id }, isAgain: true } as const
    return outbox.build({ ...deletion, timestamp: count, seen: count })
  })
  if (again.length) void outbox.putBack(again, [])
}

/** What wasn't taken becomes a write like any other: it stays here with its text and the reason, if that is refused too. */
function writeAnew(dataType: DataType, ids: unknown[]) {
  const kind = kinds.get(dataType)
  for (const id of ids) {
    const shown = kind?.find(id as Id)
    const making = kind && shown && madeAnew(dataType, kind, { ...shown })
    const isWaiting = outbox.changes().some(each => each.operation === 'create' && each.tempId === making?.tempId)
    if (making && !isWaiting) void outbox.add(outbox.build({ ...making, isAgain: true }))
  }
}

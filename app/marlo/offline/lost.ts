// The server was put back from an older copy: what it had told since then is on devices alone.
import { type DataType, type Gap, isWithin } from '#core/change'
import { type Fields, fieldsOf, type Id, listOf, toNumber } from '#core/value'
import { SyncApi } from '@/marlo/api/tallora/sync'
import type { Copy } from './copies'
import { isAnswered } from './delivery'
import { kinds } from './kinds'
import * as outbox from './outbox'
import { sendAgain } from './taken'
import { madeAnew } from './verdicts'
import { write } from './write'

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
  if (isLost(held.version)) deleteAgain(dataType, held, now)
  sendAgain(dataType)
  writeAnew(dataType, refused)
  return lost.length
}

/** What had been deleted is back on the server, too: it is older than the list here, and missing in that. */
function deleteAgain(dataType: DataType, held: Copy, now: readonly Fields[]) {
  const here = new Set(held.records.map(record => String(fieldsOf(record).id)))
  for (const { id, version } of now)
    if (!here.has(String(id)) && toNumber(version) < held.version)
      void write({ dataType, operation: 'delete', data: { id }, seen: toNumber(version) })
}

/** What wasn't taken becomes a write like any other: it stays here with its text and the reason, if that is refused too. */
function writeAnew(dataType: DataType, ids: unknown[]) {
  const kind = kinds.get(dataType)
  for (const id of ids) {
    const shown = kind?.find(id as Id)
    const making = kind && shown && madeAnew(dataType, kind, { ...shown })
    const isWaiting = outbox.changes().some(each => each.operation === 'create' && each.tempId === making?.tempId)
    if (making && !isWaiting) void outbox.add(outbox.build(making))
  }
}

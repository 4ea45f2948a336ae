import { fieldsOf, idOf, listOf } from '#core/value'
import { sql } from '../database'
import { anything, flag, id, list, oneOf, record, text, whole } from '../fields'
import type { Owner } from '../owner'
import { kinds, listeners, records } from '../records'
import { Refusal, refuse } from '../refusal'
import { routes } from '../routes'

/** What devices keep a copy of: the name that travels, and the kind of record. */
const synced = {
  tasks: 'task',
  memos: 'memo',
  countdowns: 'countdown',
  goals: 'goal',
  habits: 'habit',
  diaries: 'diary',
  schedules: 'schedule',
  accounts: 'account',
  periods: 'period',
}
const typeOf = new Map(Object.entries(synced).map(([type, kind]) => [kind, type]))

/** The last change of each record. Versions grow with every write; they are times, as on the devices. */
const changes = records(
  'syncChange',
  { type: text(20), recordId: id, version: whole, isThere: flag },
  { index: ['recordId', 'version'], order: sql`version` },
)
const newest = (user: Owner) => changes.find(user, {}, { order: sql`version DESC`, limit: 1 })[0]?.version ?? 0

listeners.set('sync', (owner, kind, recordId, isThere) => {
  const type = typeOf.get(kind)
  if (!type) return
  const known = changes.first(owner, { type, recordId })
  const change = { type, recordId, isThere, version: Math.max(owner.at, newest(owner) + 1) }
  if (known) changes.update(owner, known.id, change)
  else changes.create(owner, change)
})

function versionsOf(user: Owner): Record<string, number> {
  const rows = user.db.all<{ type: string; version: number }>(
    sql`SELECT type, max(version) AS version FROM syncChange WHERE owner = ${user.id} GROUP BY type`,
  )
  return Object.fromEntries(rows.map(({ type, version }) => [type, version]))
}

const kindOf = (type: string) => kinds.get(synced[type as keyof typeof synced])

/** Whole lists, of the types that the server has ever seen. */
const listsOf = (user: Owner) =>
  Object.fromEntries(Object.keys(versionsOf(user)).map(type => [type, kindOf(type)?.find(user) ?? []]))

function changesSince(user: Owner, version: number) {
  const answer: Record<string, unknown[]> = {}
  for (const { type, recordId, isThere } of changes.find(user, sql`version > ${version}`)) {
    const data = isThere ? kindOf(type)?.get(user, recordId) : null
    ;(answer[type] ??= []).push({ id: recordId, operation: isThere ? 'update' : 'delete', data })
  }
  return { ...answer, newVersion: newest(user) }
}

const change = record({ id, operation: oneOf('create', 'update', 'delete'), data: anything(100_000), timestamp: whole })
const upload = record({ changes: list(change, 10_000) })

/** Takes a device's change, unless the record is gone or was changed later. New records come as ordinary creates. */
function apply(user: Owner, type: string, { id, operation, data, timestamp }: NonNullable<typeof change.initial>) {
  const kind = kindOf(type)
  const known = changes.first(user, { type, recordId: id })
  if (!kind || !known?.isThere || known.version > timestamp) return false
  try {
    if (operation === 'delete') kind.remove(user, id)
    else kind.update(user, id, kind.sent.read(data, user.zone))
    return true
  } catch (error) {
    if (error instanceof Refusal) return false
    throw error
  }
}

export default routes('/tallora/sync', {
  'GET /ping': { run: ({ user }) => ({ time: user.now }) },
  'GET /version': { run: ({ user }) => versionsOf(user) },
  'GET /download': { run: ({ user }) => listsOf(user) },
  'GET /delta': {
    query: { sinceVersion: whole },
    run: ({ user, query }) => changesSince(user, query.sinceVersion),
  },

  'POST /delta/apply': {
    body: Object.fromEntries(Object.keys(synced).map(type => [type, upload])),
    run: ({ user, body }) => {
      const taken = Object.entries(body).flatMap(([type, upload]) =>
        (upload?.changes ?? []).filter(change => change && apply(user, type, change)),
      )
      return { appliedCount: taken.length, newVersion: versionsOf(user) }
    },
  },

  /**
   * Compares all that a device holds with all that is here. Every write has come by itself, or is still on its way in
   * the device's queue: so what is here counts, and nothing is taken from these lists.
   */
  'POST /batch': {
    longest: 4_000_000,
    body: { data: anything(Infinity) },
    run: ({ user, body }) => {
      const known = new Set(changes.find(user).map(({ type, recordId }) => `${type} ${recordId}`))
      const strange = Object.entries(fieldsOf(body.data)).flatMap(([type, records]) =>
        listOf(records).filter(record => !known.has(`${type} ${idOf(fieldsOf(record).id)}`)),
      )
      if (strange.length) refuse(`本机有 ${strange.length} 条记录服务器还没有，请等离线变更同步后再试`)
      return { conflicts: [], mergedData: listsOf(user), newVersion: versionsOf(user) }
    },
  },
  'POST /conflict/:id/resolve': { run: () => refuse('冲突不存在或已解决') },
})

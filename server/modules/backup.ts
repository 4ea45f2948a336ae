// Brings back what a device's backup holds and its user no longer has. However often he asks, he has it once.
import { DataType } from '#core/change'
import { type Fields, fieldsOf, idOf } from '#core/value'
import { sql } from '../database'
import { anything, id, list, oneOf, text } from '../fields'
import { type AnyRecords, kinds } from '../kinds'
import type { Owner } from '../owner'
import { records, restore } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

/** What a record that was lost for good was made anew as. */
const successors = records('successor', { kind: text(20), former: id, now: id }, { index: ['former'] })

function presentId(user: Owner, kind: string, former: number): number {
  const successor = successors.first(user, { kind, former })
  return successor ? presentId(user, kind, successor.now) : former
}

const isThere = (user: Owner, kind: AnyRecords, record: number) => kind.find(user, sql`id = ${record}`).length > 0

/** The deletion in which each record went, by itself or as a part of another one. */
function deletionsOf(user: Owner, kind: AnyRecords) {
  const deleted = user.db.all<{ record: number; deletion: number }>(
    sql`SELECT json_extract(value, '$.row.id') AS record, trash.id AS deletion FROM trash, json_each(trash.rows)
      WHERE owner = ${user.id} AND json_extract(value, '$.kind') = ${kind.kind}`,
  )
  return new Map(deleted.map(({ record, deletion }) => [record, deletion]))
}

/** Answers whether something had to be done. */
function bringBack(user: Owner, kind: AnyRecords, deletions: Map<number, number>, record: Fields) {
  const former = Number(idOf(record.id))
  const id = presentId(user, kind.kind, former)
  if (isThere(user, kind, id)) return false
  const deletion = deletions.get(id)
  if (deletion) return restore(user, deletion)
  const { id: _id, ...values } = kind.sent.read(record, user.zone) as Fields
  const parent = Number(values.parentId)
  const now = kind.create(user, { ...values, ...(parent && { parentId: presentId(user, kind.kind, parent) }) })
  // a server whose database was itself put back gives out the same ids again
  if (now !== id) successors.create(user, { kind: kind.kind, former: id, now })
  return true
}

export default routes('/tallora/backup', {
  'POST /restore': {
    longest: 4_000_000,
    body: {
      dataType: oneOf('automationRule', ...Object.values(DataType)).named('数据类型').required,
      records: list(anything(200_000), 50).named('记录'),
    },
    run: ({ user, body }) => {
      const kind = kinds.get(body.dataType) ?? refuse('暂不支持恢复这类数据')
      const deletions = deletionsOf(user, kind)
      return body.records.filter(record => bringBack(user, kind, deletions, fieldsOf(record))).length
    },
  },
})

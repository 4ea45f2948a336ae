// What became of a write otherwise than its user meant stands among his notifications: the phone that sent it may lie in a
// pocket, or have been in a tunnel for a day.
import type { Fields } from '#core/value'
import { sql } from './database'
import { kinds } from './kinds'
import type { Owner } from './owner'

/** So many of his notifications are looked through: each has to be deciphered. */
const few = 100

/** Notes it once, though the write may come again: it was made at the same moment then. */
export function noteOtherwise(owner: Owner, record: number, title: string, content: string) {
  const notifications = kinds.get('notification')
  const about = { type: 'SYSTEM', title, content, relatedId: String(record) }
  const isSame = (each: Fields) =>
    each.relatedId === about.relatedId && each.title === title && each.createTime === owner.now
  const last = notifications?.find(owner, undefined, { order: sql`id DESC`, limit: few }) ?? []
  if (!last.some(each => isSame({ ...each }))) notifications?.create(owner, about)
}

// What became of a write otherwise than its user meant stands among his notifications: the phone that sent it may lie in a
// pocket, or have been in a tunnel for a day.
import { sql } from './database'
import { kinds } from './kinds'
import type { Owner } from './owner'

/** Notes it once, though the write may come again: it was made at the same moment then. */
export function noteOtherwise(owner: Owner, record: number, title: string, content: string) {
  const notifications = kinds.get('notification')
  const about = { type: 'SYSTEM', title, content, relatedId: String(record) }
  const same = sql`relatedId = ${about.relatedId} AND title = ${title} AND createTime = ${owner.now}`
  if (notifications && !notifications.count(owner, same)) notifications.create(owner, about)
}

// What records repeat of others that they name: a focus session has its task's title. It follows when that changes.
import type { DeclaredKind } from '#core/kinds'
import type { Fields, Id } from '#core/value'
import { sql } from './database'
import { due } from './due'
import type { Shape } from './fields'
import { kinds } from './kinds'
import { type Owner, ownerOf } from './owner'
import { quoted } from './rows'

/** So many are changed at once with the record whose words they repeat. */
const mostCopies = 5000

/** What notes which copies are still to be renewed: a kind of records, and so declared in `records`. */
const behind = () => kinds.get('behind')!

/** What the records of one kind repeat. */
export class Copies {
  /** `{ name: 'taskId', kind: 'task', copy: 'taskTitle', from: 'title' }` */
  private readonly all: { name: string; kind: string; copy: string; from: string }[]

  constructor(
    private readonly kind: string,
    fields: Shape,
    declared: DeclaredKind['copies'] = {},
  ) {
    this.all = Object.entries(declared).map(([copy, [name, from]]) => ({
      name,
      kind: fields[name]?.tie?.kind ?? '',
      copy,
      from,
    }))
  }

  /** What a record has to repeat, by the others that it names: a booking may come back after its category has gone. */
  for(owner: Owner, row: Fields): Fields {
    const copied = this.all.flatMap(({ name, kind, copy, from }) => {
      const named = row[name] ? kinds.get(kind)?.lastKnown(owner, row[name] as Id) : undefined
      return named ? [[copy, named[from]]] : []
    })
    return Object.fromEntries(copied)
  }

  /** Writes into the records here what one that they name says now: into the newest at once, into the rest by and by. */
  renew(owner: Owner, kind: string, before: Fields, now: Fields) {
    let isMore = false
    for (const { name, copy, from } of this.all.filter(copy => copy.kind === kind)) {
      if (before[from] === now[from]) continue
      const { changes } = owner.db.run(
        sql`UPDATE ${quoted(this.kind)} SET ${quoted(copy)} = ${now[from]}
          WHERE owner = ${owner.id} AND ${quoted(name)} = ${now.id} AND ${quoted(copy)} IS NOT ${now[from]}
          ORDER BY id DESC LIMIT ${mostCopies}`,
      )
      isMore ||= changes === mostCopies
    }
    if (isMore) behind().create(owner, { kind: this.kind, tied: kind, record: Number(now.id) })
  }
}

/** Each minute: what was too much to be renewed at once. */
due('copies', function* ({ db, at }) {
  const next = () =>
    db.get<Record<'id' | 'owner' | 'record', number> & Record<'kind' | 'tied', string>>(
      sql`SELECT id, owner, kind, tied, record FROM behind LIMIT 1`,
    )
  let entry = next()
  while (entry) {
    const { id, owner, kind, tied, record } = entry
    entry = undefined // a piece that fails is the last
    yield () => {
      const user = ownerOf(owner, db, at)
      behind().removeForGood(user, id)
      const now = kinds.get(tied)?.find(user, sql`id = ${record}`)[0]
      if (now) kinds.get(kind)?.renewCopies(user, tied, {}, { ...now })
      entry = next()
    }
  }
})

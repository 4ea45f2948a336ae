// Kinds of records. What is declared here can be listed, read and written by the app. All kinds are of one class, to which
// each of these files adds a storey that knows only those before it: `rows` finds records, `parts` puts one into another,
// `writes` makes and changes them, `removals` deletes them and brings them back, `forDevices` heeds that devices write late,
// and here are the calls.
import { declaredKinds } from '#core/kinds'
import { textLimitsOf } from '#core/limits'
import type { Fields } from '#core/value'
import { type Sql, sql } from './database'
import { id, type Shape, text } from './fields'
import { ForDevices } from './forDevices'
import { type Declared, kinds, type Reader, type Row } from './kinds'
import { Listing } from './long'
import { houseId, type Owner } from './owner'
import { trashFields } from './removals'
import { changesSince, deletedSince } from './room'
import { type Routes, routes } from './routes'
import { ownId } from './sent'

/** A list asked for without `pageNo` holds at most so many records that others show to everybody: the newest. */
const mostListed = 200

export class Records<S extends Shape> extends ForDevices<S> {
  /** A record as the app gets it, with what its kind `tells` beside its fields. */
  private answerOf(owner: Owner, row: Row<S>) {
    const { tells, shared } = this.options
    // one's own record has no `sharedAs`; among others' records it says `null` there
    const isOwn = !row.sharedAs
    const isAmongOthers = row.sharedAs !== undefined
    return { ...row, ...(isOwn && tells?.(owner, row)), ...(isAmongOthers && shared?.tells?.(owner, row)) }
  }
  told(owner: Owner, id: number): Fields {
    return this.answerOf(owner, this.device.get(owner, id))
  }
  private *answersOf(owner: Owner, rows: Iterable<Row<S>>) {
    for (const row of rows) yield this.answerOf(owner, row)
  }

  /** All that matches of the reader's own records and the house's, and the newest that match of everybody else's. */
  private newest(reader: Owner, matching: Sql) {
    const newest = sql`SELECT id FROM ${this.table} WHERE ${this.visible({ reader })} AND ${matching}
      ORDER BY id DESC LIMIT ${mostListed}`
    return sql`${matching} AND (owner IN ${[reader.id, houseId]} OR id IN (${newest}))`
  }

  /**
   * The owner's whole list, for a device that keeps it. It says up to which count of changes it holds. A device that tells
   * which count it has gets only what is new since then and the ids of what is gone, if the server knows.
   */
  private listToKeep(owner: Owner, asked: Fields) {
    const since = Number(asked.since)
    const { changes, ...count } = changesSince(owner, this.kind, since, asked.all === true)
    const about = { ...count, ...(since > 0 && { deleted: deletedSince(owner, this.kind, since) }) }
    if (!changes) return new Listing(about, this.answersOf(owner, this.each(owner)))
    const ids = (isGone: boolean) => changes.filter(each => !!each.isGone === isGone).map(({ record }) => record)
    const changed = this.each(owner, sql`id IN ${ids(false)}`)
    return new Listing({ ...about, since, gone: ids(true) }, this.answersOf(owner, changed))
  }

  /** A list as it was asked for: of the owner's records, of all that a reader sees, or of what one of his groups shares. */
  list(who: Owner | Reader, asked: Fields) {
    const owner = 'reader' in who ? who.reader : who
    // a family's tasks are asked for by `familyId`
    const group = this.options.shared?.with?.groups?.map(name => asked[name]).find(id => id != null)
    const whose = group === undefined ? who : { reader: owner, group: Number(group) }
    const isOwn = whose === owner
    this.options.makeFirst?.(owner)
    if (asked.pageNo) {
      const { rows, total } = this.eachOnPage(whose, asked)
      return new Listing({}, this.answersOf(owner, rows), total)
    }
    if (isOwn && this.options.offline && this.isWhole(asked)) return this.listToKeep(owner, asked)
    const matching = this.matching(asked)
    const where = !isOwn && this.isShownToAll ? this.newest(owner, matching) : matching
    return this.answersOf(owner, this.each(whose, where))
  }

  /** The calls by which the app writes records. */
  get writes(): Routes {
    return routes('', {
      'POST /create': { body: this.sent, run: ({ user, body }) => this.device.create(user, body) },
      'PUT /update': { body: this.sent, run: ({ user, body }) => this.device.update(user, body.id ?? 0, body) },
      'DELETE /delete': { query: { id: ownId }, run: ({ user, query }) => this.device.remove(user, query.id) },
    })
  }

  /** The calls that most kinds answer. */
  get crud(): Routes {
    const detail = {
      query: { id },
      run: ({ user, query }: { user: Owner; query: { id: number } }) => this.told(user, query.id),
    }
    return routes('', this.writes, {
      'GET /list': { query: this.asked, run: ({ user, query }) => this.list(user, query) },
      'GET /page': {
        query: this.asked,
        run: ({ user, query }) => this.list(user, { ...query, pageNo: query.pageNo || 1 }),
      },
      'GET /detail': detail,
      'GET /get': detail,
    })
  }
}

/** Ends the start of a server in which a kind's fields don't say all that they have to. */
function checkFields(kind: string, fields: Shape, isOffline: boolean) {
  if (isOffline && !declaredKinds.has(kind))
    throw new Error(`Devices keep "${kind}", but don't know it: declare it in core/kinds/${kind}.ts`)
  // what people write has a name, by which its earlier versions are shown
  for (const [name, { longest, isChosen, isLocked }] of Object.entries(isOffline ? fields : {}))
    if (longest && !isChosen && !isLocked && !(name in textLimitsOf(kind)))
      throw new Error(`"${kind}.${name}" is missing in limitTexts; or nobody types it, and it is "chosen"`)
  for (const [name, { column, merge, isLocked }] of Object.entries(fields))
    if (column === 'JSON' && !merge && !isLocked) throw new Error(`"${kind}.${name}" doesn't say how it merges`)
}

/** Declares a kind of record: by this it has its table, its reads and writes, and its usual calls. */
export function records<const S extends Shape>(kind: string, fields: S, options: Declared<S>) {
  // a module that is edited while the server runs declares its kinds again
  if (kinds.has(kind) && !import.meta.hot) throw new Error(`Two kinds of records are called "${kind}"`)
  checkFields(kind, fields, options.offline === true)
  // which further fields people write by hand stands in core/kinds, since devices have to know it, too
  const { byHand = [] } = declaredKinds.get(kind) ?? {}
  const shape = { ...fields, ...Object.fromEntries(byHand.map(name => [name, fields[name]!.byHand])) }
  const declared = new Records(kind, shape, options)
  kinds.set(kind, declared)
  return declared
}

// Two kinds that the other storeys need themselves

/** Kinds whose records still repeat what another record said before it changed: see `copies`. */
records('behind', { kind: text(50), tied: text(50), record: id }, { isNote: true })

export const trashDays = 30
/** What was deleted: see `removals`. */
export const trash = records('trash', trashFields, {
  backup: false,
  filters: ['dataType'],
  index: ['recordId', 'tempId'],
  days: trashDays,
  // older entries say all of this in `rows` alone
  steps: [
    db =>
      db.run(sql`UPDATE trash SET recordId = json_extract(rows, '$[0].row.id'),
        tempId = coalesce(json_extract(rows, '$[0].row.tempId'), '')`),
    db =>
      db.run(sql`INSERT OR IGNORE INTO hidden SELECT json_extract(value, '$.kind'), json_extract(value, '$.row.id'), trash.id
        FROM trash, json_each(rows) WHERE key > 0`),
  ],
})

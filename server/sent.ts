// What the app sends of a record, and how it is read.
import { isTempId } from '#core/change'
import type { DateTime } from '#core/date'
import { type Fields, type Id, isRecord } from '#core/value'
import { dateTime, Field, id, readAll, type Shape, type Values } from './fields'
import { kinds, type Options } from './kinds'
import type { Owner } from './owner'
import { Refusal } from './refusal'
import { tempId } from './rows'

/** Only what the app may write, and only what it sent. */
export type Sent<S> = Partial<Values<S>> & {
  id?: Id
  createTime?: DateTime | null
  tempId?: string
  /** The other records that it names by the ids that the device had given them. */
  named?: Record<string, string>
  /** What the user had before him in the fields that he changed. */
  before?: Fields
}

/** How a device calls one of its records: by the id, or by the one that it had given it. */
export const ownId = new Field<Id>('INTEGER', (value, zone) => (isTempId(value) ? value : id.read(value, zone)), 0)

/** In place of a long text that stood there the device sends its digest, in place of an empty one ''. */
const isDigest = /^([\da-f]{8})?$/

/**
 * What somebody says that he had before him. What exceeds the limits of its field never stood there, and is left out: a
 * write isn't refused for it.
 */
function readBefore(shape: Shape, before: Fields, zone: string): Fields {
  const read = ([name, value]: [string, unknown]) => {
    if (!Object.hasOwn(shape, name)) return []
    if (value === null || isDigest.test(String(value))) return [[name, value]]
    try {
      return [[name, shape[name]!.read(value, zone)]]
    } catch (error) {
      if (error instanceof Refusal) return []
      throw error
    }
  }
  return Object.fromEntries(Object.entries(before).flatMap(read))
}

/** The kind of the records that a field names by their ids. */
function kindNamedBy(fields: Shape, name: string) {
  const { parent, tie, column } = fields[name] ?? {}
  // a text such as a task's `next` keeps the device's own id: that task is still to be made
  return column === 'INTEGER' ? kinds.get(parent ?? tie?.kind ?? '') : undefined
}

/** The fields that the app may write: of records that others see, those that their kind names. */
function openFields<S extends Shape>(fields: S, shared: Options<S>['shared']): Shape {
  const open: string[] = shared ? [...shared.maker, ...(shared.members ?? [])] : Object.keys(fields)
  return Object.fromEntries(Object.entries(fields).filter(([name, { isLocked }]) => open.includes(name) && !isLocked))
}

/** Reads the body of a call that writes a record of this kind. */
export const sentOf = <S extends Shape>(fields: S, shared: Options<S>['shared']) =>
  new Field<Sent<S>>(
    'JSON',
    (value, zone) => {
      if (!isRecord(value)) return undefined
      const shape = { ...openFields(fields, shared), id: ownId, createTime: dateTime, tempId }
      const sent = Object.entries(shape).filter(([name]) => value[name] !== undefined)
      const named = Object.entries(value).filter(
        ([name, id]) => name in shape && kindNamedBy(fields, name) && isTempId(id),
      )
      return {
        ...(readAll(Object.fromEntries(sent), value, zone) as Partial<Values<S>>),
        ...(named.length && { named: Object.fromEntries(named) as Record<string, string> }),
        ...(isRecord(value.before) && { before: readBefore(shape, value.before, zone) }),
      }
    },
    {},
  )

/** What was sent, with the ids that the records named in it have here. */
export function withIds<S extends Shape>(owner: Owner, fields: S, { named = {}, ...sent }: Sent<S>): Sent<S> {
  const ids = Object.entries(named).map(([name, tempId]) => [name, kindNamedBy(fields, name)?.idOf(owner, tempId)])
  return { ...sent, ...Object.fromEntries(ids) } as Sent<S>
}

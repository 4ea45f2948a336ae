// What a page hands over, in the form that the server is sent.
import { isTempId } from '#core/change'
import { declaredKinds } from '#core/kinds'
import { digestOf, type Fields, fieldsOf, isEqual, settleNames } from '#core/value'
import { type Kind, kinds } from './kinds'

function payloadOf<Item>({ payload, dataType }: Kind<Item>, input: Fields): Fields {
  // a page may name another record by its temporary id, though that has its own by now
  const named = Object.entries(declaredKinds.get(dataType)?.names ?? {}).flatMap(([field, other]) => {
    const id = input[field]
    return isTempId(id) ? [[field, kinds.get(other)?.find(id)?.id ?? id]] : []
  })
  return { ...payload(input), ...Object.fromEntries(named) }
}

/** Of a new record, everything. */
export function madeOf<Item>(kind: Kind<Item>, input: Fields): Fields {
  const { id: _id, ...data } = payloadOf(kind, settleNames(input, fieldsOf(kind.normalize({})), kind.names))
  return data
}

/** For a second budget of the same month, say, of which there can be but one: what it adds to the first. */
export function addedTo<Item>(kind: Kind<Item>, there: object, made: Fields): Fields {
  const nothing = madeOf(kind, {})
  const former = payloadOf(kind, { ...there })
  const said = Object.entries(made).filter(([name, value]) => !isEqual(value, nothing[name]))
  const merges: Record<string, unknown> = kind.merge ?? {}
  return Object.fromEntries(
    said.map(([name, value]) => {
      const merge = merges[name]
      return [name, typeof merge === 'function' ? merge('', former[name], value) : value] // before both there was nothing
    }),
  )
}

/** Longer texts aren't sent once more: their digest tells the server which text stood there. */
const longest = 2000
const inShort = (value: unknown) =>
  typeof value === 'string' && value.length > longest ? digestOf(value.trim()) : value

/** Of a record that is there, what differs, and which texts and lists stood there before. */
export function changedIn<Item>(kind: Kind<Item>, known: object | undefined, input: Fields) {
  const former = payloadOf(kind, { ...known })
  const after = payloadOf(kind, settleNames({ ...known, ...input }, { ...known }, kind.names))
  const isChanged = ([name, value]: [string, unknown]) =>
    name !== 'id' && (!isEqual(value, former[name]) || (!known && name in input))
  // what it repeats of another record follows that one
  const { copies = {} } = declaredKinds.get(kind.dataType) ?? {}
  const isCopy = (name: string) => {
    const by = copies[name]?.[0]
    return by !== undefined && Boolean(after[by]) && isEqual(after[by], former[by])
  }
  const differing = Object.entries(after).filter(entry => isChanged(entry) && !isCopy(entry[0]))
  const before = differing.flatMap(([name]) => {
    const value = known && former[name]
    return typeof value === 'string' || Array.isArray(value) ? [[name, inShort(value)]] : []
  })
  return { differing: Object.fromEntries(differing), before: Object.fromEntries(before) as Fields }
}

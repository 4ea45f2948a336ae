// What a page hands over, in the form that the server is sent.
import { type DataType, isTempId } from '#core/change'
import { digestOf, type Fields, fieldsOf, isEqual, settleNames } from '#core/value'
import { type Kind, kinds } from './kinds'

function payloadOf<Item>({ payload, references = {} }: Kind<Item>, input: Fields): Fields {
  // a record that is still to be made is named by its temporary id
  const named = Object.entries(references).flatMap(([field, other]) => {
    const id = input[field]
    return isTempId(id) ? [[field, kinds.get(other as DataType)?.find(id)?.id ?? id]] : []
  })
  return { ...payload(input), ...Object.fromEntries(named) }
}

/** Of a new record, everything. */
export function madeOf<Item>(kind: Kind<Item>, input: Fields): Fields {
  const { id: _id, ...data } = payloadOf(kind, settleNames(input, fieldsOf(kind.normalize({})), kind.names))
  return data
}

/** Nobody reads longer texts twice: the server is told which one it was. */
const longest = 2000
const named = (value: unknown) => (typeof value === 'string' && value.length > longest ? digestOf(value.trim()) : value)

/** Of a record that is there, what differs, and which texts and lists stood there before. */
export function changedIn<Item>(kind: Kind<Item>, known: object | undefined, input: Fields) {
  const former = payloadOf(kind, { ...known })
  const after = payloadOf(kind, settleNames({ ...known, ...input }, { ...known }, kind.names))
  const isChanged = ([name, value]: [string, unknown]) =>
    name !== 'id' && (!isEqual(value, former[name]) || (!known && name in input))
  const differing = Object.entries(after).filter(isChanged)
  const before = differing.flatMap(([name]) => {
    const value = known && former[name]
    return typeof value === 'string' || Array.isArray(value) ? [[name, named(value)]] : []
  })
  return { differing: Object.fromEntries(differing), before: Object.fromEntries(before) as Fields }
}

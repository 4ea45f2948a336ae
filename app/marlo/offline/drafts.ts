// What a page hands over, in the form that the server is sent.
import { type DataType, isTempId } from '#core/change'
import { type Fields, fieldsOf, isEqual, settleNames } from '#core/value'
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

/** Of a record that is there, what differs. */
export function changedIn<Item>(kind: Kind<Item>, shown: object | undefined, input: Fields): Fields {
  const before = payloadOf(kind, { ...shown })
  const after = payloadOf(kind, settleNames({ ...shown, ...input }, { ...shown }, kind.names))
  const isChanged = ([name, value]: [string, unknown]) =>
    name !== 'id' && (!isEqual(value, before[name]) || (!shown && name in input))
  return Object.fromEntries(Object.entries(after).filter(isChanged))
}

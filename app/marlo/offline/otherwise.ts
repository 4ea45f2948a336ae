// What ended otherwise than it was meant when the queue was sent, though nothing is left to be done about it: pages name it
// in place of "all is saved". The server notes the same among the notifications.
import type { QueuedChange } from '#core/change'
import { groupTypes } from '#core/group'
import { thisOne } from '#core/kinds'
import { type Envelope, type Fields, fieldsOf, sameId, textOf } from '#core/value'
import { kinds } from './kinds'

interface Answered {
  change: QueuedChange
  reply: Envelope
}
const marks = groupTypes.map(type => `${type}Id`)

/** A deletion gave way to what another device had written: its refusal calls the record by its title. */
function keptOnes(answered: readonly Answered[]) {
  const refusals = answered.filter(({ change }) => change.operation === 'delete').map(({ reply }) => reply)
  return refusals.flatMap(({ msg, data }) => {
    const { title } = fieldsOf(data)
    return title === undefined ? [] : [{ name: textOf(title), what: msg }]
  })
}

/** He shared it with a group in which he may no longer write: the lists, which were fetched since, say so. */
function unsharedOnes(answered: readonly Answered[]) {
  /** How he wanted each record to be marked in the end. */
  const meant = new Map<object, Fields>()
  for (const { change, reply } of answered) {
    const { dataType, data, tempId, group } = change
    const record = kinds.get(dataType)?.find((data.id ?? tempId ?? '') as string)
    if (record && !group && reply.code === 0) meant.set(record, { dataType, ...meant.get(record), ...data })
  }
  return [...meant].flatMap(([record, wanted]) => {
    const { title, name, categoryName, ...now } = fieldsOf(record)
    const isUnshared = marks.some(mark => wanted[mark] && mark in now && !sameId(now[mark], wanted[mark]))
    const called = textOf(title || name || categoryName) || thisOne(textOf(wanted.dataType))
    return isUnshared ? [{ name: called, what: '你已不能在那里添加内容，它没有共享过去' }] : []
  })
}

/** "“菜谱”等 2 项：另一台设备刚改过它，已为你保留"; '' where all ended as it was meant. */
export function endedOtherwise(answered: readonly Answered[]) {
  const all = [...keptOnes(answered), ...unsharedOnes(answered)]
  const [first] = all
  const count = all.filter(({ what }) => what === first?.what).length
  return first ? `“${first.name}”${count > 1 ? `等 ${count} 项` : ''}：${first.what}` : ''
}

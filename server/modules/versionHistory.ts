import type { GroupType } from '#core/group'
import { sql } from '../database'
import { id, text, whole } from '../fields'
import { groups } from '../groups'
import { type AnyRecords, kinds } from '../kinds'
import { managed } from '../membership'
import { houseOf, type Owner } from '../owner'
import { missing, refuse } from '../refusal'
import { routes } from '../routes'

/** A record with the texts that gave way there, as far as the user may write them, and in whose name he does. */
function find(user: Owner, dataType: string, dataId: number) {
  if (dataType === 'family' || dataType === 'team') {
    const kind: AnyRecords = groups
    return { kind, writer: houseOf(user), record: managed(user, dataType satisfies GroupType, dataId) }
  }
  const kind = kinds.get(dataType) ?? refuse(missing)
  return { kind, writer: user, record: kind.find({ reader: user }, sql`id = ${dataId}`)[0] ?? refuse(missing) }
}

const which = { dataType: text(50), dataId: id }

/** What devices write offline comes with its texts; of all other records they are asked for here. */
export default routes('/tallora/version-history', {
  'GET /list': {
    query: which,
    run({ user, query: { dataType, dataId } }) {
      const { kind, record } = find(user, dataType, dataId)
      return (record.replaced ?? []).map(each => ({ ...each, name: kind.fields[each.field]?.label }))
    },
  },
  /** What was written together comes back together; what stood there gives way, and can be brought back likewise. */
  'POST /restore': {
    body: { ...which, at: whole, deviceId: text(200) },
    run({ user, body: { dataType, dataId, at, deviceId } }) {
      const { kind, writer, record } = find(user, dataType, dataId)
      const texts = (record.replaced ?? []).filter(each => Math.trunc(each.at) === at && each.deviceId === deviceId)
      if (!texts.length) refuse('这个版本已经不在了')
      const values = Object.fromEntries(texts.map(({ field, text }) => [field, text]))
      const before = Object.fromEntries(texts.map(({ field }) => [field, '']))
      return kind.device.update(writer, dataId, { ...kind.sent.read(values, user.zone), before })
    },
  },
})

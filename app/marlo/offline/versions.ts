// What an edit or a deletion replaces stays to be seen and brought back: here, or beside its record on the server.
import { type DataType, isEdit, type Replaced } from '#core/change'
import { listNameOf, syncedKinds, thisOne } from '#core/kinds'
import { hasTexts } from '#core/limits'
import { type Fields, fieldsOf, type Id, idOf, listOf } from '#core/value'
import { useVersionHistoryStore } from '@/marlo/store/version-history'
import { notify } from '@/phone/notify'
import { getDeviceId } from './device-id'
import { kinds } from './kinds'

/** Keeps a record as it was before an edit or its deletion. A save doesn't fail without it. */
export async function keepVersion(type: DataType, before: { id: Id }, changes?: Fields) {
  if (!hasTexts(type) || (changes && !isEdit({ ...before }, changes))) return
  try {
    await useVersionHistoryStore().createSnapshot({
      dataType: listNameOf(type),
      dataId: before.id,
      reason: changes ? 'before_edit' : 'before_delete',
      data: { ...before },
    })
  } catch {}
}

/** A record as it was before its last edit here, for a device that no longer has its list. */
export async function lastVersion(type: DataType, id: Id): Promise<Fields | undefined> {
  const history = useVersionHistoryStore()
  await history.restoreFromStorage()
  return history.findVersions(listNameOf(type), id)[0]?.snapshotData
}

const page = '/pages/version-history/list'
const restored = new WeakSet<object>()
/** Whether something is kept of a record's earlier texts, on this device or beside the record. */
export function hasVersions(dataType: string, record: object): boolean {
  const history = useVersionHistoryStore()
  if (!restored.has(history)) void history.restoreFromStorage()
  restored.add(history)
  const { id, tempId, replaced } = {
    ...record,
    ...kinds.get(syncedKinds[dataType] ?? '')?.find(idOf(fieldsOf(record).id)),
  } as Fields
  const ids = [id, tempId].map(String)
  return (
    listOf(replaced).length > 0 ||
    history.versionHistoryList.some(each => each.dataType === dataType && ids.includes(String(each.dataId)))
  )
}
export const versionsPage = (dataType: string, record: object) =>
  `${page}?dataType=${dataType}&dataId=${fieldsOf(record).id}`
/**
 * Tells the user where to find what he had written on this device, when a newer text has taken its place unread. Of records
 * that the device didn't know before it is no news.
 */
export function tellReplaced(type: DataType, now: readonly Fields[], before: readonly Fields[]) {
  const textsOf = (record?: Fields) =>
    (listOf(record?.replaced) as Replaced[]).filter(({ deviceId }) => deviceId === getDeviceId())
  const concerned = now.filter(record => textsOf(record).length)
  if (!concerned.length) return
  const known = new Map(before.map(record => [String(record.id), record]))
  const isReplacedNow = (record: Fields) => {
    const former = known.get(String(record.id))
    const old = new Set(textsOf(former).map(({ at }) => at))
    return former !== undefined && textsOf(record).some(({ at }) => !old.has(at))
  }
  const [first, ...others] = concerned.filter(isReplacedNow)
  if (!first) return
  const what = others.length ? `${others.length + 1} 条记录` : thisOne(type)
  // what isn't kept here is asked for record by record
  const isForAll = others.length > 0 && listNameOf(type) in syncedKinds
  const about = `?dataType=${listNameOf(type)}${isForAll ? '' : `&dataId=${first.id}`}`
  void notify({
    about: { id: first.id as Id, page: page + about },
    title: `另一台设备也改了${what}，你的版本在历史里`,
    text: '点这里查看',
  })
}

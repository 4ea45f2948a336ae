import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { syncedKinds } from '#core/kinds'
import { compareTexts, type Fields, fieldsOf, type Id, isOk, listOf, rowsOf, textOf } from '#core/value'
import { replacedVersions, type VersionRecord, versionFields, withVersion } from '#core/versionHistory'
import { VersionHistoryApi } from '@/marlo/api/tallora/version-history'
import { newId } from '@/marlo/helper/ids'
import { getDeviceId } from '@/marlo/offline/device-id'
import { ownKey, withRoom } from '@/marlo/offline/keep'
import { kindOf, kinds } from '@/marlo/offline/kinds'
import { lacksWhole } from '@/marlo/offline/ties'
import { type Entry, kept } from '@/phone/kept'

const name = 'tallora_version_history_list'
/** In characters: all of them are read and written together. */
const room = 1_000_000

interface Snapshot {
  dataType: string
  dataId: Id
  reason: string
  data: Fields
}

/** Earlier versions of records. They are kept on the device alone. */
export const useVersionHistoryStore = defineStore('version-history', () => {
  const versionHistoryList = shallowRef<readonly VersionRecord[]>([])
  /** Of a record that is written online only: what gave way there, as the server last told it. */
  const toldVersions = shallowRef<readonly VersionRecord[]>([])
  /** As the device has it: another window of the app may have added to it. */
  async function restoreFromStorage() {
    versionHistoryList.value = listOf(await kept.get(ownKey(name))) as VersionRecord[]
  }

  async function createSnapshot({ dataType, dataId, reason, data }: Snapshot) {
    const key = ownKey(name)
    const about = { dataType, dataId, snapshotData: data, snapshotReason: reason, deviceId: getDeviceId() }
    const createdAt = new Date().toISOString()
    const added = { id: newId('version_'), createdAt, ...about }
    let list: readonly VersionRecord[] = []
    const change = (present: unknown): Entry[] => {
      list = withVersion(listOf(present) as VersionRecord[], added)
      while (JSON.stringify(list).length > room) list = list.slice(0, Math.floor(list.length * 0.8))
      return [[key, list]]
    }
    await withRoom(
      () => kept.change(key, change),
      () => room,
    )
    versionHistoryList.value = list
  }

  /** For a record's page: a kind that devices keep comes with what gave way there, any other is asked for. */
  async function openVersions(dataType: string, dataId?: Id) {
    const type = syncedKinds[dataType]
    if (type) await (await kindOf(type))?.openList()
    else if (dataType && dataId !== undefined) {
      const reply = await VersionHistoryApi.getVersionHistory(dataType, dataId, { isUncovered: true })
      if (!isOk(reply)) return false
      const texts = rowsOf(reply.data).map(fieldsOf)
      const names = Object.fromEntries(texts.map(({ field, name }) => [field, textOf(name)]))
      toldVersions.value = replacedVersions(dataType, { id: dataId, replaced: texts }).map(each => ({ ...each, names }))
    }
    await restoreFromStorage()
    return true
  }

  /**
   * All of a type, or of one record, the newest first; it may have had a temporary id at first. What two devices wrote
   * over each other comes with the records themselves.
   */
  function findVersions(dataType: string, dataId?: Id) {
    const type = syncedKinds[dataType]
    const record = fieldsOf(dataId !== undefined && type && kinds.get(type)?.find(dataId))
    const ids = new Set([dataId, record.id, record.tempId].map(String))
    const concerned = (list: string) =>
      dataId === undefined ? (kinds.get(syncedKinds[list]!)?.read() ?? []) : [record]
    const replaced = (dataType ? [dataType] : Object.keys(syncedKinds)).flatMap(list =>
      concerned(list).flatMap(each => ('replaced' in each ? replacedVersions(list, { ...each }) : [])),
    )
    // within a minute by two clocks, what gave way comes first: the user was sent here to find it
    const minuteOf = ({ createdAt }: VersionRecord) => createdAt.slice(0, 16)
    return [...replaced, ...toldVersions.value, ...versionHistoryList.value]
      .filter(
        each => (!dataType || each.dataType === dataType) && (dataId === undefined || ids.has(String(each.dataId))),
      )
      .sort((a, b) => compareTexts(minuteOf(b), minuteOf(a)))
  }

  async function restoreOnline({ dataType, dataId, createdAt, deviceId }: VersionRecord) {
    const which = { dataType, dataId, at: Date.parse(createdAt), deviceId }
    return isOk(await VersionHistoryApi.restoreVersion(which)) && openVersions(dataType, dataId)
  }

  /** Brings its record back as it was; what stood there becomes a version itself. */
  async function restoreVersion(version: VersionRecord) {
    const type = syncedKinds[version.dataType]
    if (!type) return restoreOnline(version)
    const kind = await kindOf(type)
    if (!kind) return false
    const shown = kind.find(version.dataId)
    await kind.refresh() // deleted elsewhere, it comes back
    const now = { ...kind.find(version.dataId) }
    const [{ snapshotData } = version] = findVersions(version.dataType, version.dataId)
    const former = { ...snapshotData, ...shown } // of a text that gave way the version holds nothing else
    if (lacksWhole(type, { ...former, ...now })) return false
    return Boolean(await kind.update({ ...versionFields(version, now), id: version.dataId, former }))
  }

  return { versionHistoryList, restoreFromStorage, openVersions, createSnapshot, findVersions, restoreVersion }
})

export default useVersionHistoryStore

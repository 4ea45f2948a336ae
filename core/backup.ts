// What a backup is, on the device and as a file: all lists, the profile, the settings and what the user made himself.
import { syncedKinds } from './kinds'
import { type Fields, fieldsOf, isRecord, listOf, textOf } from './value'

/** Rises when an app of today would bring back less than the backup holds. */
export const backupFormat = '1.0.0'

/** How a file begins that is a backup. */
export const backupStart = /^\s*\{\s*"meta"\s*:\s*\{\s*"app"\s*:\s*"Tallora"/

/** Why this app can't bring it back, if it can't. */
export function flawOf({ meta, data }: Fields): string | undefined {
  if (!isRecord(data)) return '备份文件缺少数据'
  const { formatVersion } = fieldsOf(meta)
  const isNewer = textOf(formatVersion).localeCompare(backupFormat, 'en', { numeric: true }) > 0
  const isUnknown = ([name, list]: [string, unknown]) => !Object.hasOwn(syncedKinds, name) && listOf(list).length > 0
  if (isNewer || Object.entries(data).some(isUnknown)) return '这份备份来自更新的版本，请先更新应用'
}

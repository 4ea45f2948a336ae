// What a backup is, on the device and as a file: all lists, the profile, the settings and what the user made himself.
import { type Fields, fieldsOf, isRecord, listOf, textOf } from './value'

/** Rises when an app of today would bring back less than the backup holds. */
export const backupFormat = '1.2.0'

/** So many records come in one answer, the newest first: on a slow line it still arrives in time. */
export const mostTogether = 10_000

/** How a file begins that is a backup. */
export const backupStart = /^\s*\{\s*"meta"\s*:\s*\{\s*"app"\s*:\s*"Tallora"/

/** Its lists by their names. Until January 2027 what the user had made himself stood by its side. */
export const listsOf = ({ data, customizations }: Fields): Fields => {
  const { automationRules, customThemes } = fieldsOf(customizations)
  return {
    ...(automationRules ? { automationRule: automationRules } : {}),
    ...(customThemes ? { customTheme: customThemes } : {}),
    ...fieldsOf(data),
  }
}

/** Why this app can't bring it back, if it can't. `names` are those of the lists that it knows. */
export function flawOf(backup: Fields, names: readonly string[]): string | undefined {
  if (!isRecord(backup.data)) return '备份文件缺少数据'
  const { formatVersion } = fieldsOf(backup.meta)
  const isNewer = textOf(formatVersion).localeCompare(backupFormat, 'en', { numeric: true }) > 0
  const isUnknown = ([name, list]: [string, unknown]) => !names.includes(name) && listOf(list).length > 0
  if (isNewer || Object.entries(listsOf(backup)).some(isUnknown)) return '这份备份来自更新的版本，请先更新应用'
}

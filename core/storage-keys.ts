// What the app keeps on the device, by key: which of it the user can clear, and how much room it takes.

/** Earlier versions of what was edited: the first to go when the device is full. */
export const VERSION_HISTORY_KEY = 'tallora_version_history_list'

export const CLEARABLE_CACHE_KEYS: ReadonlySet<string> = new Set([
  'notification-store',
  'offline-queue-store',
  'version-history-store',
  'searchHistory',
  'shareId',
  'tallora-widget-sync-cache',
])
export const PROTECTED_STORAGE_KEYS: ReadonlySet<string> = new Set([
  'token',
  'refresh-token',
  'token-expire-time',
  'user-store',
  'app-store',
  'sys-store',
  'locale-store',
  'modal-store',
  'tallora-onboarding-store',
  'tallora-profile-settings-cache',
  'tallora-theme',
])
/** Settings of plugins, and what waits for another user: they exist nowhere else, whatever their names hold. */
const irreplaceable = /^(plugin_config_|aside:)/

/** The keys of device storage that can go, since the server has what they hold or nobody will miss it. */
export const listClearableKeys = (keys: readonly string[]) =>
  keys.filter(
    key =>
      !PROTECTED_STORAGE_KEYS.has(key) &&
      !irreplaceable.test(key) &&
      (CLEARABLE_CACHE_KEYS.has(key) || /^tallora-.*-store$|cache/.test(key)),
  )

/** A number of characters as '12.5KB' or '1.20MB'. */
export function cacheSizeText(characters: number) {
  const kilobytes = characters / 1024
  if (kilobytes < 1024) return `${kilobytes.toFixed(kilobytes < 100 ? 1 : 0)}KB`
  const megabytes = kilobytes / 1024
  return `${megabytes.toFixed(megabytes < 10 ? 2 : 1)}MB`
}

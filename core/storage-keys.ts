// What the app keeps on the device, by key: which of it the user can clear, and how much room it takes.
import type { Id } from './value'

/**
 * What is kept in quantity stands under its user: `change:7:…` waits for the server, and `own:7:…` exists nowhere else;
 * the server has what is in `list:7:…`, `part:7:…` and `news:7:…`. What a page was writing when it was left is `unwritten:…`.
 */
export const isKept = (key: string) => /^(change|own|list|part|news|unwritten):/.test(key)
/** What waits, and what became known beside the lists: how the keys begin. */
export const outboxKeys = (user: Id) => [`change:${user}:`, `news:${user}:`] as const
/** The head of a list's copy, and how the keys of its parts begin. */
export const listKeys = (user: Id, name: string) => [`list:${user}:${name}`, `part:${user}:${name}:`] as const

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
      !isKept(key) &&
      (CLEARABLE_CACHE_KEYS.has(key) || /^tallora-.*-store$|cache/.test(key)),
  )

/** A number of characters as '12.5KB' or '1.20MB'. */
export function cacheSizeText(characters: number) {
  const kilobytes = characters / 1024
  if (kilobytes < 1024) return `${kilobytes.toFixed(kilobytes < 100 ? 1 : 0)}KB`
  const megabytes = kilobytes / 1024
  return `${megabytes.toFixed(megabytes < 10 ? 2 : 1)}MB`
}

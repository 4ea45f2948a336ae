// A user's settings: the server's record, which several pages share, and the rules of the privacy lock.
import { cleaned, digestOf, type Fields, fieldsOf, isRecord, lookUp, parseJson, textOf } from './value'

export interface ReminderConfig {
  /** The master switch. */
  globalEnabled: boolean
  dndEnabled: boolean
  taskEnabled: boolean
  diaryEnabled: boolean
  anniversaryEnabled: boolean
  goalEnabled: boolean
  scheduleEnabled: boolean
  periodEnabled: boolean
  /** Minutes before a start: 5, 10, 30 or 60. */
  reminderAdvance: number
  reminderSound: string
  completionSound: string
  /** Notifications show more than their title. */
  showDetail: boolean
  /** What the system last said about notifications: 'granted', 'denied', 'default', 'unsupported' or 'unknown'. */
  permissionState: string
}
export const DEFAULT_REMINDER_CONFIG: Readonly<ReminderConfig> = {
  globalEnabled: true,
  dndEnabled: false,
  taskEnabled: true,
  diaryEnabled: true,
  anniversaryEnabled: true,
  goalEnabled: true,
  scheduleEnabled: true,
  periodEnabled: true,
  reminderAdvance: 10,
  reminderSound: 'default',
  completionSound: 'complete',
  showDetail: true,
  permissionState: 'unknown',
}

export interface PrivacyConfig {
  enabled: boolean
  /** '' while no passcode has been set. */
  passcodeHash: string
  lockOnForeground: boolean
  /** How long after an unlock the app opens without the passcode. */
  autoLockSeconds: number
  failedCount: number
  /** When the passcode was set, in milliseconds. */
  lastUpdatedAt: number
}
export const DEFAULT_PRIVACY_CONFIG: Readonly<PrivacyConfig> = {
  enabled: false,
  passcodeHash: '',
  lockOnForeground: true,
  autoLockSeconds: 30,
  failedCount: 0,
  lastUpdatedAt: 0,
}

/** The defaults with the top-level keys of a JSON text, or of what was read from one, over them. */
export const parseSettingsJson = (value: unknown, defaults: object = {}): Fields => ({
  ...defaults,
  ...fieldsOf(typeof value === 'string' ? parseJson(value, '[ProfileSettings] parse json failed:') : value),
})

/** A field of another type than its default counts as missing. Keys that are no fields of ours stay: other pages' own. */
function merge<Config extends object>(value: unknown, defaults: Config): Config {
  const given = parseSettingsJson(value)
  for (const [name, standard] of Object.entries(defaults))
    if (typeof given[name] !== typeof standard) given[name] = standard
  return given as Config
}
export function mergeReminderConfig(value?: unknown, isEnabled?: unknown): ReminderConfig {
  const config = merge(value, DEFAULT_REMINDER_CONFIG)
  return typeof isEnabled === 'boolean' ? { ...config, globalEnabled: isEnabled } : config
}
export function mergePrivacyConfig(value?: unknown, isEnabled?: unknown): PrivacyConfig {
  const config = merge(value, DEFAULT_PRIVACY_CONFIG)
  return typeof isEnabled === 'boolean' ? { ...config, enabled: isEnabled } : config
}

/** The server's record, its three JSON texts read. Each of them holds keys of several pages. */
export interface Setting {
  /** Chosen on the settings page: one of its own themes. */
  themeCode: string
  /** Chosen on the profile tab: the one that colours pages. */
  theme: string
  /** 'mon' or 'sun'; '' as long as nobody chose. */
  weekStart: string
  syncEnabled: boolean
  /** These two rank above the same switches in the texts; null as long as nobody chose. */
  notifyEnabled: boolean | null
  privacyMode: boolean | null
  reminderConfig: Fields
  homeWidgets: Fields
  privacyConfig: Fields
}

const choiceOf = (value: unknown) => (typeof value === 'boolean' ? value : null)

export function normalizeSetting(value?: unknown): Setting {
  const record = fieldsOf(value)
  return cleaned(record, {
    themeCode: textOf(record.themeCode),
    theme: textOf(record.theme),
    weekStart: textOf(record.weekStart),
    syncEnabled: record.syncEnabled !== false,
    notifyEnabled: choiceOf(record.notifyEnabled),
    privacyMode: choiceOf(record.privacyMode),
    reminderConfig: parseSettingsJson(record.reminderConfig || record.notificationConfig),
    homeWidgets: parseSettingsJson(record.homeWidgets),
    privacyConfig: parseSettingsJson(record.privacyConfig),
  })
}

/** What the server is sent of a change: objects travel as JSON texts. */
export const buildSettingPayload = (change: Partial<Setting>): Fields =>
  Object.fromEntries(
    Object.entries(change).map(([name, value]) => [name, isRecord(value) ? JSON.stringify(value) : value]),
  )

export const hashPasscode = (passcode = '') => digestOf(`quenmark::${passcode}`)

/** A lock that is off, with all that other pages keep beside it. */
export const withoutLock = (config: PrivacyConfig): PrivacyConfig => ({
  ...config,
  ...DEFAULT_PRIVACY_CONFIG,
  autoLockSeconds: config.autoLockSeconds,
})

export const isLockOn = ({ enabled, passcodeHash, lockOnForeground }: PrivacyConfig) =>
  enabled && passcodeHash !== '' && lockOnForeground

/** Whether a lock that is on asks an app that comes to the foreground. `unlockedAt` is 0 when nobody unlocked it yet. */
export function isLockDue({ autoLockSeconds }: PrivacyConfig, unlockedAt: number, now: number) {
  const elapsed = now - unlockedAt
  if (!unlockedAt || elapsed < 0) return true // a time to come is from before the clock was put back
  return autoLockSeconds > 0 ? elapsed >= autoLockSeconds * 1000 : elapsed > 1500
}

const themeAliases = { default: 'light', blue: 'ocean' }
export function normalizeThemeId(value?: unknown) {
  const id = textOf(value).trim().toLowerCase() || 'light'
  return lookUp(themeAliases, id) ?? id
}

// The user's settings: the server's record, which every page reads and writes through here, and the device's copy of
// those that are needed without a network.
import type { WeekStart } from '#core/month'
import type { Setting } from '#core/setting'
import {
  buildSettingPayload,
  DEFAULT_PRIVACY_CONFIG,
  DEFAULT_REMINDER_CONFIG,
  mergePrivacyConfig,
  mergeReminderConfig,
  normalizeSetting,
  parseSettingsJson,
} from '#core/setting'
import { cacheSizeText, listClearableKeys } from '#core/storage-keys'
import { type Fields, fieldsOf, isOk, isRecord, sameId, textOf } from '#core/value'
import { SettingApi } from '@/marlo/api/tallora/setting'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { copiesOf, sentFiles } from '@/marlo/offline/keep'
import type { CallOptions } from '@/marlo/request'
import { lastUser } from '@/marlo/session/session'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'
import { kept } from '@/phone/kept'
import { keptFiles } from '@/phone/kept-files'
import { storage } from '@/phone/storage'

const copyKey = 'tallora-profile-settings-cache'
export const unlockedAtKey = 'tallora-privacy-unlocked-at'

const defaults = { reminderConfig: DEFAULT_REMINDER_CONFIG, privacyConfig: DEFAULT_PRIVACY_CONFIG, weekStart: '' }

/** The device's copy, as it was stored: `mergeReminderConfig` and `mergePrivacyConfig` fill what it lacks. */
export function readProfileSettings() {
  const kept = parseSettingsJson(getStorageSync(copyKey), defaults)
  // nobody is asked for the passcode of whoever used the device before
  const isForeign = kept.userId !== undefined && !sameId(kept.userId, lastUser())
  const { reminderConfig, privacyConfig, weekStart } = isForeign ? defaults : kept
  return {
    reminderConfig: fieldsOf(reminderConfig),
    privacyConfig: fieldsOf(privacyConfig),
    weekStart: textOf(weekStart),
  }
}

/** Where the user's weeks begin: for whatever shows some and has no beginning of its own. */
export const firstWeekday = ({ weekStart }: { weekStart: string } = readProfileSettings()): WeekStart =>
  weekStart === 'sun' ? 0 : 1

export function writeProfileSettings(patch: { reminderConfig?: object; privacyConfig?: object; weekStart?: string }) {
  const settings = { ...readProfileSettings(), ...patch }
  setStorageSync(copyKey, JSON.stringify({ ...settings, userId: lastUser() }))
  return settings
}

/** Takes over of the server's record what is needed without a network. */
export function keepSetting(setting: Setting) {
  const reminderConfig = mergeReminderConfig(setting.reminderConfig, setting.notifyEnabled)
  const privacyConfig = mergePrivacyConfig(setting.privacyConfig, setting.privacyMode)
  writeProfileSettings({ reminderConfig, privacyConfig, weekStart: setting.weekStart })
  return { reminderConfig, privacyConfig }
}

/** The next check of the privacy lock asks for the passcode at once. */
export const resetPrivacyUnlock = () => setStorageSync(unlockedAtKey, '0')

/** How much room these values take; without a list, all that can be cleared. */
export async function getCacheSize(keys: readonly string[] = []) {
  const counted = keys.length ? keys : listClearableKeys(storage.keys())
  const copies = keys.length ? 0 : await kept.size(...copiesOf(lastUser() ?? ''))
  const files = keys.length ? 0 : await keptFiles.size(sentFiles)
  return cacheSizeText(counted.reduce((sum, key) => sum + storage.length(key), copies + files))
}

async function read(options: CallOptions = {}) {
  const reply = await SettingApi.getSetting({ isKept: true, timeout: 10_000, ...options })
  return isOk(reply) && isRecord(reply.data) ? normalizeSetting(reply.data) : undefined
}

/** Looks that were chosen here and that the server hasn't got yet. */
const looksKey = 'tallora-looks-waiting'
const waitingLooks = () => fieldsOf(getStorageSync(looksKey))
function withLooks({ theme, ...display }: Fields, { homeWidgets }: Setting): Partial<Setting> {
  return {
    ...(theme ? { theme: textOf(theme) } : {}),
    ...(Object.keys(display).length ? { homeWidgets: { ...homeWidgets, ...display } } : {}),
  }
}

/** The server's record as it is now, with the looks that it is about to get; nothing when it can't be had. */
export async function fetchSetting() {
  const setting = await read()
  const looks = waitingLooks()
  if (!setting || !Object.keys(looks).length) return setting
  void sendLooks()
  return { ...setting, ...withLooks(looks, setting) }
}

const inTurn = callsInTurn()

/**
 * Sends the fields that `change` makes of the server's present record, and tells whether they were saved. Their texts
 * hold keys of other pages, so each save reads first, one after another, and without a record nothing is sent. With
 * `isKept` nobody waits for it.
 *
 *   saveSetting(({ homeWidgets }) => ({ homeWidgets: { ...homeWidgets, fontSize: 'large' } }))
 */
export function saveSetting(
  change: (current: Setting) => Partial<Setting>,
  { isKept = false }: CallOptions = {},
): Promise<boolean> {
  const options: CallOptions = { isKept, isUncovered: true, owner: lastUser() ?? null }
  return inTurn(async () => {
    const current = await read(options)
    if (!current) return false
    const reply = await SettingApi.updateSetting(buildSettingPayload(change(current)), options)
    return isOk(reply)
  })
}

async function sendLooks() {
  const looks = waitingLooks()
  const isSaved = await saveSetting(current => withLooks(looks, current), { isKept: true })
  // others may have been chosen meanwhile
  if (isSaved && JSON.stringify(waitingLooks()) === JSON.stringify(looks)) removeStorageSync(looksKey)
  return isSaved
}

/** Theme, type and language hold on this device at once; what is chosen without a network is sent later. */
export function saveLooks(looks: Fields) {
  setStorageSync(looksKey, { ...waitingLooks(), ...looks })
  return sendLooks()
}

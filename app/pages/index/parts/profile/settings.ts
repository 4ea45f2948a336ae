/*
 * Keeps reminder, privacy, week start and theme in step between the server, the device and the
 * screen. It starts from what the device keeps, and `load` replaces that with the server's answer.
 * Each write is remembered in `saved` and followed by a new `load`, which waits for that write, so
 * an answer read earlier can't overwrite a newer choice.
 */
import { ref, shallowRef } from 'vue'
import type { PrivacyConfig, Setting } from '#core/setting'
import { isLockOn, mergePrivacyConfig, mergeReminderConfig } from '#core/setting'
import { useChoice } from '@/marlo/page/choice'
import {
  fetchSetting,
  keepSetting,
  readProfileSettings,
  resetPrivacyUnlock,
  saveLooks,
  saveSetting,
  writeProfileSettings,
} from '@/marlo/service/profile-settings'
import { themeService } from '@/marlo/service/theme'
import { useThemeStore } from '@/marlo/store/theme'
import { complain, toast } from '@/phone/feedback'
import { newest } from './newest'

/** The user's settings as the server has them; until it answers, those that the device keeps. */
export function useSettings() {
  const kept = readProfileSettings()
  const reminder = shallowRef(mergeReminderConfig(kept.reminderConfig))
  const privacy = shallowRef(mergePrivacyConfig(kept.privacyConfig))
  /** 'mon' or 'sun'; '' until it is known. */
  const savedWeekStart = ref('')

  // The latest write. A read waits for it, or it could fetch the settings from before.
  let saved: Promise<unknown> = Promise.resolve()
  const read = newest(async () => {
    await saved
    return fetchSetting()
  })
  async function load() {
    const setting = await read()
    if (!setting) return
    savedWeekStart.value = setting.weekStart || 'mon'
    const known = keepSetting(setting)
    reminder.value = known.reminderConfig
    privacy.value = known.privacyConfig
    void themeService.followTheme(setting.theme || setting.themeCode)
  }

  async function save(change: (current: Setting) => Partial<Setting>) {
    const saving = saveSetting(change)
    // Has to come before `load`, which picks up `saved` at once and would otherwise wait for the
    // write before this one.
    saved = saving
    void load() // waits for the save; what was being read before counts no more
    const isSaved = await saving
    if (!isSaved) complain('保存失败')
    return isSaved
  }

  const weekStart = useChoice(
    () => savedWeekStart.value,
    async day => {
      // A refused day leaves the old one in place.
      if (await save(() => ({ weekStart: day }))) savedWeekStart.value = day
    },
  )

  // The theme changes on screen before the server is asked; the answer tells whether the looks
  // were saved.
  function setTheme(id: string) {
    themeService.switchTheme(id)
    toast(`已切换到${useThemeStore().currentTheme.nameCn}`, { icon: 'success' })
    saved = saveLooks({ theme: id })
    void load()
    return saved
  }

  /** The device asks for the passcode that the server knows, and for no other. */
  async function setPrivacy(change: Partial<PrivacyConfig>) {
    let config = privacy.value
    // The change is laid over the server's current config, so settings beside it stay. `config`
    // keeps exactly what was sent, for the device to take over once it is accepted.
    const isSaved = await save(current => {
      config = { ...mergePrivacyConfig(current.privacyConfig, current.privacyMode), ...change }
      return { privacyMode: config.enabled, privacyConfig: { ...config } }
    })
    if (!isSaved) return false
    privacy.value = config
    writeProfileSettings({ privacyConfig: config })
    if (!isLockOn(config)) resetPrivacyUnlock()
    return true
  }

  return { reminder, privacy, weekStart, load, setTheme, setPrivacy }
}

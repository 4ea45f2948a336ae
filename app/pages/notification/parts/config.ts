import { computed, shallowRef } from 'vue'
import { mergeReminderConfig, type ReminderConfig } from '#core/setting'
import { fetchSetting, readProfileSettings, saveSetting, writeProfileSettings } from '@/marlo/service/profile-settings'
import { toast } from '@/phone/feedback'

/** How the user wants to be reminded: as the server has it, until it answers as the device does. */
export function useReminderConfig() {
  const saved = shallowRef(mergeReminderConfig(readProfileSettings().reminderConfig))
  /** Shows at once; what was saved returns where it couldn't be. */
  const chosen = shallowRef<Partial<ReminderConfig>>({})
  function keep(config: ReminderConfig) {
    saved.value = config
    writeProfileSettings({ reminderConfig: config })
  }

  /** Rises with each write: an answer from before one is old. */
  let writes = 0
  async function load() {
    const before = writes
    const setting = await fetchSetting()
    if (setting && before === writes) keep(mergeReminderConfig(setting.reminderConfig, setting.notifyEnabled))
  }

  async function set(change: Partial<ReminderConfig>) {
    writes++
    chosen.value = { ...chosen.value, ...change }
    const { globalEnabled } = change
    const isSaved = await saveSetting(({ reminderConfig }) => ({
      ...(globalEnabled !== undefined && { notifyEnabled: globalEnabled }),
      reminderConfig: { ...reminderConfig, ...change },
    }))
    if (isSaved) keep({ ...saved.value, ...change })
    else toast('保存失败')
    const isOther = ([name, value]: [string, unknown]) => Reflect.get(change, name) !== value
    chosen.value = Object.fromEntries(Object.entries(chosen.value).filter(isOther))
  }

  return { config: computed<ReminderConfig>(() => ({ ...saved.value, ...chosen.value })), load, set }
}

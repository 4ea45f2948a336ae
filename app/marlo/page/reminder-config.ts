import { computed, shallowRef } from 'vue'
import { mergeReminderConfig, type ReminderConfig } from '#core/setting'
import { fetchSetting, readProfileSettings, saveSetting, writeProfileSettings } from '@/marlo/service/profile-settings'
import { useUserStore } from '@/marlo/store/user'
import { complain } from '@/phone/feedback'

/** How the user wants to be reminded: as the server has it, until it answers as the device does. */
export function useReminderConfig() {
  const saved = shallowRef(mergeReminderConfig(readProfileSettings().reminderConfig))
  /** Shows at once; what was saved returns where it couldn't be. */
  const chosen = shallowRef<Partial<ReminderConfig>>({})
  function keep(config: ReminderConfig) {
    saved.value = config
    writeProfileSettings({ reminderConfig: config })
  }

  /** Rises as a write begins and as it ends: what was asked before that is old. */
  let turns = 0
  /** Answers the whole record, for a page that shows more of it. */
  async function load() {
    const turn = turns
    const setting = await fetchSetting()
    if (setting && turn === turns) keep(mergeReminderConfig(setting.reminderConfig, setting.notifyEnabled))
    return setting
  }

  async function set(change: Partial<ReminderConfig>) {
    turns++
    chosen.value = { ...chosen.value, ...change }
    const { globalEnabled } = change
    const save = () =>
      saveSetting(({ reminderConfig }) => ({
        ...(globalEnabled !== undefined && { notifyEnabled: globalEnabled }),
        reminderConfig: { ...reminderConfig, ...change },
      }))
    const isSaved = !useUserStore().isLogin || (await save())
    turns++
    if (isSaved) keep({ ...saved.value, ...change })
    else complain('保存失败')
    const isOther = ([name, value]: [string, unknown]) => Reflect.get(change, name) !== value
    chosen.value = Object.fromEntries(Object.entries(chosen.value).filter(isOther))
  }

  return { config: computed<ReminderConfig>(() => ({ ...saved.value, ...chosen.value })), load, set }
}

import { ref, shallowRef } from 'vue'
import { mergeReminderConfig, type ReminderConfig } from '#core/setting'
import { useChoice } from '@/marlo/page/choice'
import { customThemeService } from '@/marlo/service/custom-theme'
import { type Display, setDisplay } from '@/marlo/service/display'
import { fetchSetting, saveLooks, saveSetting } from '@/marlo/service/profile-settings'
import { themeService } from '@/marlo/service/theme'
import { useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'

const notSynced = '已在本机生效，还没有同步到其他设备'

export type Reminder = 'taskEnabled' | 'anniversaryEnabled' | 'scheduleEnabled'

/** What the settings page shows of the server's record, and how it changes that. */
export function useSetting() {
  const user = useUserStore()
  const reminder = shallowRef<ReminderConfig>(mergeReminderConfig())

  /** The server has what is on screen. */
  const isSynced = ref(false)

  /** Rises with each question and each write: an answer from before one of them is old. */
  let turns = 0
  async function load() {
    const turn = ++turns
    if (!user.isLogin) return
    const [setting] = await Promise.all([fetchSetting(), customThemeService.loadCustomThemes()])
    if (!setting || turn !== turns) return
    const { theme, themeCode, homeWidgets, reminderConfig, notifyEnabled } = setting
    isSynced.value = true
    reminder.value = mergeReminderConfig(reminderConfig, notifyEnabled)
    const { language, fontSize, fontFamily } = homeWidgets
    setDisplay({ language, fontSize, fontFamily })
    await themeService.followTheme(theme || themeCode)
  }
  async function save(send: () => Promise<boolean>) {
    turns++
    const isSaved = !user.isLogin || (await send())
    turns++
    isSynced.value = user.isLogin && isSaved
    return isSaved
  }

  /** Shows at once, and goes back when it couldn't be saved. */
  const switchOf = (name: Reminder) =>
    useChoice(
      () => reminder.value[name],
      async isOn => {
        const isSaved = await save(() =>
          saveSetting(({ reminderConfig }) => ({ reminderConfig: { ...reminderConfig, [name]: isOn } })),
        )
        if (isSaved) reminder.value = { ...reminder.value, [name]: isOn }
        else toast('保存失败')
      },
    )

  async function choose(change: Partial<Display>) {
    setDisplay(change)
    const isSaved = await save(() => saveLooks(change))
    toast(isSaved ? '设置已保存' : notSynced, isSaved ? { icon: 'success' } : {})
  }
  async function chooseTheme(id: string) {
    if (!themeService.switchTheme(id)) return toast('主题应用失败')
    const isSaved = await save(() => saveLooks({ theme: id }))
    toast(isSaved ? '主题已应用' : notSynced, isSaved ? { icon: 'success' } : {})
  }
  return { isSynced, load, switchOf, choose, chooseTheme }
}

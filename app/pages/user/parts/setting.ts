import { ref } from 'vue'
import { useReminderConfig } from '@/marlo/page/reminder-config'
import { customThemeService } from '@/marlo/service/custom-theme'
import { type Display, setDisplay } from '@/marlo/service/display'
import { saveLooks } from '@/marlo/service/profile-settings'
import { themeService } from '@/marlo/service/theme'
import { useUserStore } from '@/marlo/store/user'
import { toast } from '@/phone/feedback'

/** What the settings page shows of the server's record, and how it changes that. */
export function useSetting() {
  const user = useUserStore()
  const { config: reminders, load: loadReminders, set: remind } = useReminderConfig()

  /** The server has the looks that are on screen. */
  const isSynced = ref(false)

  /** Rises with each question and each choice: an answer from before one of them is old. */
  let turns = 0
  async function load() {
    const turn = ++turns
    if (!user.isLogin) return
    const [setting] = await Promise.all([loadReminders(), customThemeService.loadCustomThemes()])
    if (!setting || turn !== turns) return
    const { theme, themeCode, homeWidgets } = setting
    isSynced.value = true
    setDisplay(homeWidgets)
    await themeService.followTheme(theme || themeCode)
  }

  /** They hold on this device already. */
  async function save(looks: Partial<Display> | { theme: string }, done: string) {
    turns++
    const isSaved = !user.isLogin || (await saveLooks(looks))
    turns++
    isSynced.value = user.isLogin && isSaved
    if (isSaved) toast(done, { icon: 'success' })
    else toast('已在本机生效，还没有同步到其他设备')
  }
  async function choose(change: Partial<Display>) {
    setDisplay(change)
    await save(change, '设置已保存')
  }
  async function chooseTheme(id: string) {
    if (!themeService.switchTheme(id)) return toast('主题应用失败')
    await save({ theme: id }, '主题已应用')
  }
  return { reminders, remind, isSynced, load, choose, chooseTheme }
}

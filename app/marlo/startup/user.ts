// What a device has to know of its user before any page asks: who he is, his lock, his looks and his points.
import { watch } from 'vue'
import { userChanged } from '@/marlo/seams'
import { setDisplay } from '@/marlo/service/display'
import { fetchSetting, keepSetting } from '@/marlo/service/profile-settings'
import { themeService } from '@/marlo/service/theme'
import { signedInUser } from '@/marlo/session/session'
import { useExperienceStore } from '@/marlo/store/experience'
import { keepUser, useUserStore } from '@/marlo/store/user'

async function learn() {
  const user = signedInUser()
  if (user === undefined) return
  void useExperienceStore().fetchFromServer()
  const setting = await fetchSetting()
  if (!setting || user !== signedInUser()) return
  keepSetting(setting)
  setDisplay(setting.homeWidgets)
  void themeService.followTheme(setting.theme || setting.themeCode)
}

export default function watchUser() {
  const store = useUserStore()
  watch(() => store.userInfo, keepUser, { immediate: true, deep: true })
  watch(
    () => store.isLogin,
    isLogin => isLogin && void learn(),
    { immediate: true },
  )
  userChanged.join(learn)
}

import { watch } from 'vue'
import { useAppStore } from '@/marlo/store/app'
import { useUserStore } from '@/marlo/store/user'
import { deviceInfo } from '@/phone/device'
import { fetchTabs } from '@/phone/nav'

/** Sets up what the app knows of itself and, signed in, of its user. Pages don't wait for it; it may run again. */
export async function initApplication() {
  await useAppStore().init()
}

/** Whatever else there is to do, the first page comes first. */
const firstPage = () => new Promise(done => setTimeout(done, 1000))

/**
 * Once a run, when someone is signed in: before, there is nothing for them to do. Each module in startup/ joins by its
 * mere presence and exports what it starts; in order of name.
 */
const services = import.meta.glob<{ default: () => unknown }>('./startup/*.ts')

export async function launch() {
  await initApplication().catch(error => console.error('[启动]', error))
  await firstPage()
  const { platform, statusBarHeight, safeArea, windowHeight, windowWidth } = deviceInfo()
  console.info('[SafeArea] System Info:', { platform, statusBarHeight, safeArea, windowHeight, windowWidth })
  void fetchTabs() // also while somebody types his password: the tap finds the first one there
  const user = useUserStore()
  if (!user.isLogin) {
    await new Promise(resolve => watch(() => user.isLogin, resolve, { once: true }))
    await firstPage()
  }
  for (const load of Object.values(services)) {
    try {
      await (await load()).default()
    } catch (error) {
      console.error('[启动]', error)
    }
  }
}

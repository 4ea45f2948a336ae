// What the app runs on, as pages see it.
import { shareHelper } from '@/marlo/helper/share'
import { deviceInfo } from '@/phone/device'
import { dialog, toast } from '@/phone/feedback'
import { hasNewRelease, restartApp } from '@/phone/installed'
import { bars } from './bars'
import { platformName } from './name'
import { useProvider } from './provider'

async function checkUpdate() {
  const isOutdated = await hasNewRelease()
  if (isOutdated === undefined) return toast('检查更新失败，请稍后再试')
  if (!isOutdated) return toast('已是最新版本')
  if (await dialog({ title: '发现新版本', content: '重新打开应用后生效', confirmText: '立即更新' })) restartApp()
}

export const platform = {
  name: platformName,
  get os() {
    return deviceInfo().platform
  },
  get device() {
    const { statusBarHeight, safeArea, windowHeight } = deviceInfo()
    return {
      statusBarHeight,
      safeArea: { ...safeArea, height: windowHeight - safeArea.top - safeArea.bottom },
      safeAreaInsets: safeArea,
    }
  },
  get navbar() {
    return bars.navbar
  },
  capsule: bars.capsule,
  /** The service inside whose own app this one runs; none. */
  provider: '',
  /** The page through which a web build was entered. */
  landingPage: '',
  share: shareHelper,
  useProvider,
  /** One attempt to pay; answers whether it led on to the page with its result. */
  async pay(...attempt: ConstructorParameters<typeof import('@/marlo/service/pay').default>) {
    const { default: MallPay } = await import('@/marlo/service/pay')
    return new MallPay(...attempt).done
  },
  checkUpdate,
  /** Part of each start; nobody waits for it. */
  load: async () => useProvider()?.load(),
}

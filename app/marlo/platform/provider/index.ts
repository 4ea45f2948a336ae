import { alipayMiniProgramProvider } from './alipay/miniProgram'
import { appleProvider } from './apple'
import type { Provider } from './provider'
import { wechatOpenPlatformProvider } from './wechat/openPlatform'

const providers = {
  wechat: wechatOpenPlatformProvider,
  alipay: alipayMiniProgramProvider,
  apple: appleProvider,
} satisfies Record<string, Provider>
export type ProviderName = keyof typeof providers

/** The provider of that name; without one, that of the service inside which the app runs: there is none. */
export function useProvider(name: ProviderName): Provider
export function useProvider(): Provider | undefined
export function useProvider(name?: ProviderName): Provider | undefined {
  return name && providers[name]
}

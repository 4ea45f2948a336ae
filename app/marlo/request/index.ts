// Every call to the server goes through `request`. It never rejects: a caller gets the server's envelope, or `false`.
import { isSession } from '#core/session'
import type { Envelope, Fields, Id } from '#core/value'
import { isRecord } from '#core/value'
import { AppConfig, env } from '@/marlo/config'
import { newId } from '@/marlo/helper/ids'
import { canShowAuthModal, showAuthModal } from '@/marlo/helper/modal'
import { offlineHandOff } from '@/marlo/seams'
import { followUser } from '@/marlo/session/device'
import {
  isGuest,
  lastUser,
  pendingRenewal,
  renewSession,
  storedRefreshToken,
  storedToken,
} from '@/marlo/session/session'
import { useUserStore } from '@/marlo/store/user'
import { deviceInfo } from '@/phone/device'
import { dialog, loading, toast } from '@/phone/feedback'
import { pages, relaunch } from '@/phone/nav'
import { networkType } from '@/phone/network'
import { addQuery } from './query'

/** How a call behaves towards the user; each API object names only what differs from the defaults. */
export interface Custom {
  showLoading: boolean
  loadingMsg: string
  showError: boolean
  showSuccess: boolean
  successMsg: string
  /** The call needs a signed-in user. */
  auth: boolean
  /** The call carries the access token. */
  isToken: boolean
  timeout: number
}
const defaults: Custom = {
  showLoading: true,
  loadingMsg: '加载中...',
  showError: true,
  showSuccess: false,
  successMsg: '',
  auth: false,
  isToken: true,
  timeout: AppConfig.networkTimeout.request,
}

/** What a single caller asks for, after a method's own arguments. */
export interface CallOptions {
  /** The id of this write: the server counts a write that comes twice under one id once. */
  changeId?: string | undefined
  /** No loading indicator, no toast and no popup to sign in, whatever the method says. */
  silent?: boolean
  /**
   * The device has what the caller needs when nobody answers, be it the write or the record: a write isn't handed off,
   * and the network's silence isn't told.
   */
  isKept?: boolean
  /** The page shows by itself that it is loading. */
  isUncovered?: boolean
  /** When a write was made, in milliseconds, if it goes out later: the server dates by it. */
  madeAt?: number
  /** Whose call it is, where it may not be the present user's: it never goes out in another's name. */
  owner?: Id | null
  /** The session that the call belongs to, where the device no longer has it. */
  token?: string
  timeout?: number
}

export interface RequestConfig {
  url: string
  method: string
  params?: Fields | undefined
  data?: unknown
  header?: Record<string, string>
  custom?: Partial<Custom>
  options?: CallOptions | undefined
}

const serverBusy = '服务器开小差啦,请稍后再试~'
const statusTexts: Record<number, string> = {
  400: '请求错误',
  403: '拒绝访问',
  404: '请求出错',
  408: '请求超时',
  429: '请求频繁, 请稍后再访问',
  500: serverBusy,
  501: '服务未实现',
  502: '网络错误',
  503: '服务不可用',
  504: '网络超时',
  505: 'HTTP 版本不受支持',
}

/** How many calls in flight show the one loading indicator. */
let loadingCount = 0
function showLoading(title: string) {
  if (++loadingCount === 1) loading.show(title, { mask: true })
  return () => {
    if (--loadingCount === 0) loading.hide()
  }
}

const isSignIn = (url: string) => url.includes('/member/auth/')
const isWrite = (method: string) => ['POST', 'PUT', 'PATCH', 'DELETE'].includes(method.toUpperCase())
/** Someone else has signed in since the call was made: nothing of it may be sent, kept or told any more. */
const isForeign = ({ url, options }: RequestConfig) =>
  options?.owner != null && !isSignIn(url) && String(options.owner) !== String(lastUser())

export async function request<T = unknown>(call: RequestConfig): Promise<Envelope<T> | false> {
  if (followUser()) return false
  const isChange = isWrite(call.method)
  // whoever sends a write again does so under its first id, and it counts once
  const id = isChange && { changeId: newId('change_') }
  const options: CallOptions = { owner: lastUser() ?? null, ...id, ...call.options }
  const config = { ...call, options }
  const custom: Custom = { ...defaults, ...config.custom }
  if (options.timeout) custom.timeout = options.timeout
  if (options.isUncovered) custom.showLoading = false
  if (options.silent) Object.assign(custom, { showLoading: false, showError: false, showSuccess: false })

  const user = useUserStore()
  if (custom.auth && !user.isLogin && (!storedToken() || isGuest())) {
    console.warn('[认证] 该接口需要登录:', config.url)
    if (!options.silent) await showAuthModal('accountLogin')
    return false
  }
  const handOff = async (isOnline: boolean) =>
    isChange && !options.isKept && !isForeign(config)
      ? ((await offlineHandOff.take(config, isOnline)) as Envelope<T> | undefined)
      : undefined
  const waiting = await handOff((await networkType()) !== 'none')
  if (waiting) return waiting

  const hideLoading = custom.showLoading ? showLoading(custom.loadingMsg) : undefined
  try {
    const reply = await exchange<T>(config, custom)
    return !isForeign(config) && settle(reply, config, custom)
  } catch (error) {
    const queued = await handOff(false)
    if (queued) return queued
    if (custom.showError && !options.isKept && !isForeign(config)) toast(explain(error), { mask: true })
    return false
  } finally {
    hideLoading?.()
  }
}

/** Sends the call; one whose token has run out goes out once more under a renewed session. */
async function exchange<T>(config: RequestConfig, custom: Custom) {
  if (!custom.isToken || isSignIn(config.url)) return send<T>(config, custom)
  await pendingRenewal()
  let token = storedToken()
  let reply = await send<T>(config, custom)
  if (reply.code !== 401) return reply
  if (token) {
    const renewal = token === storedToken() ? await renewSession() : 'renewed'
    if (renewal === 'unanswered') return reply
    if (renewal === 'renewed' && storedToken()) {
      token = storedToken()
      reply = await send<T>(config, custom)
    }
  }
  if (reply.code === 401) handleUnauthorized(token, custom)
  return reply
}

/** The server no longer knows the session: it ends, unless another one has taken its place meanwhile. */
function handleUnauthorized(refused: string, custom: Custom) {
  if (refused !== storedToken()) return
  if (refused) {
    useUserStore().resetUserData()
    toast('您的登陆已过期')
  } else if (!custom.showError) return
  if (canShowAuthModal()) void showAuthModal()
  else if (pages().at(-1)?.route !== 'pages/auth/login') void relaunch('/pages/auth/login')
}

class Failure extends Error {
  constructor(
    readonly status: number,
    readonly told = '',
  ) {
    super(`status ${status}`)
  }
}

async function send<T>(config: RequestConfig, custom: Custom): Promise<Envelope<T>> {
  if (isForeign(config)) throw new Error('The caller has left')
  const token = custom.isToken ? (config.options?.token ?? storedToken()) : ''
  const hasBody = config.data !== undefined
  const path = config.url.startsWith('/') ? config.url : `/${config.url}`
  const reply = await fetch(env.baseUrl + env.apiPath + addQuery(path, config.params), {
    method: config.method.toUpperCase(),
    signal: AbortSignal.timeout(custom.timeout),
    headers: {
      ...config.header,
      ...(token && { Authorization: token.startsWith('Bearer ') ? token : `Bearer ${token}` }),
      ...(hasBody && { 'content-type': 'application/json' }),
      ...(config.options?.changeId && { 'change-id': config.options.changeId }),
      ...(config.options?.madeAt && { 'made-at': String(config.options.madeAt) }),
      terminal: env.terminal,
      Accept: '*/*',
      'tenant-id': env.tenantId,
      'time-zone': deviceInfo().timeZone,
    },
    ...(hasBody && { body: JSON.stringify(config.data) }),
  })
  const body: unknown = await reply.json().catch(() => undefined)
  const envelope = isRecord(body) && typeof body.code === 'number' ? body : undefined
  if (!reply.ok || !envelope) throw new Failure(reply.status, String(envelope?.msg ?? ''))
  return { msg: '', data: undefined, ...envelope } as unknown as Envelope<T>
}

function explain(error: unknown) {
  if (error instanceof Failure) {
    if (error.told) return error.told
    if (error.status === 401) return useUserStore().isLogin ? '您的登陆已过期' : '请先登录'
    return statusTexts[error.status] ?? '网络请求出错'
  }
  return error instanceof DOMException && error.name === 'TimeoutError' ? '请求超时' : '网络请求出错'
}

function settle<T>(reply: Envelope<T>, config: RequestConfig, custom: Custom) {
  const { code, msg, data } = reply
  // a renewal that comes after the user has signed out, or another one in, brings nobody back
  const { refreshToken = storedRefreshToken() } = config.params ?? {}
  if (isSignIn(config.url) && isSession(data) && refreshToken === storedRefreshToken())
    useUserStore().setToken(data.accessToken, data.refreshToken, data.expiresTime, data.userId)
  if (code === 401 && !isSignIn(config.url)) return reply
  if (String(code).includes('1011007'))
    void dialog({ title: '分销绑定', content: `分销用户绑定失败，原因：${msg}`, showCancel: false })
  else if (code !== 0 && custom.showError) toast(msg || serverBusy, { mask: true })
  else if (code === 0 && custom.showSuccess && custom.successMsg) toast(custom.successMsg)
  return reply
}

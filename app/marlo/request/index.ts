// Every call to the server goes through `request`. It never rejects: a caller gets the server's envelope, or `false`.
import { isTrouble } from '#core/change'
import { isSession } from '#core/session'
import type { Envelope } from '#core/value'
import { isRecord, sameId } from '#core/value'
import { env } from '@/marlo/config'
import { newId } from '@/marlo/helper/ids'
import { hearServerTime } from '@/marlo/offline/clock'
import { getDeviceId, windowId } from '@/marlo/offline/device-id'
import { serverAnswered } from '@/marlo/seams'
import { timeZone } from '@/phone/device'
import { dialog, loading, toast } from '@/phone/feedback'
import { networkType } from '@/phone/network'
import { giveReason } from '@/phone/reason'
import { readAnswer } from './answer'
import { app } from './app'
import { type CallOptions, type Custom, defaults, type RequestConfig } from './call'
import { addQuery } from './query'
import { hasOthers, note } from './unanswered'

export type { CallOptions, Custom, RequestConfig }

const serverBusy = '服务器开小差啦,请稍后再试~'
const noAnswer = '没有收到答复，可以再试一次，不会重复'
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
  options?.owner != null && !isSignIn(url) && !sameId(options.owner, app.user())

export async function request<T = unknown>(call: RequestConfig): Promise<Envelope<T> | false> {
  if (app.followUser()) return false
  const isChange = isWrite(call.method)
  // whoever sends a write again does so under its first id, and it counts once
  const id = isChange && { changeId: newId('change_') }
  const options: CallOptions = { owner: app.user() ?? null, ...id, ...call.options }
  const config = { ...call, options }
  const custom: Custom = { ...defaults, ...config.custom }
  if (options.timeout) custom.timeout = options.timeout
  if (options.isUncovered) custom.showLoading = false
  if (options.says) custom.successMsg = options.says
  if (options.silent) Object.assign(custom, { showLoading: false, showError: false, showSuccess: false })

  if (custom.auth && !app.isSignedIn()) {
    console.warn('[认证] 该接口需要登录:', config.url)
    if (!options.silent) app.askToSignIn()
    if (isChange) giveReason('请先登录')
    return false
  }
  const handOff = async (isOnline: boolean) =>
    isChange && !options.isKept && !isForeign(config)
      ? ((await app.handOff(config, isOnline)) as Envelope<T> | undefined)
      : undefined
  const waiting = await handOff((await networkType()) !== 'none')
  if (waiting) return waiting

  const user = isUsersOwn(call, custom) ? app.user() : undefined
  if (user !== undefined && (await hasOthers(user, call)) && !(await app.mayMakeAnother(call.url))) {
    toast('没有提交')
    return false
  }
  const hideLoading = custom.showLoading ? showLoading(custom.loadingMsg) : undefined
  const write = user === undefined ? undefined : await note(user, call)
  if (write) options.changeId = write.changeId
  if (isChange) giveReason('')
  try {
    const reply = await exchange<T>(config, custom)
    if (isVerdict(reply)) write?.answered(reply.code === 0)
    else write?.unanswered()
    return !isForeign(config) && passOn(reply, config, custom)
  } catch (error) {
    const queued = await handOff(false)
    const outcome = write && !queued && isSilence(error) ? await outcomesOf([write.changeId]) : undefined
    const isDone = write && outcome && write.changeId in outcome
    if (queued || isDone || !isSilence(error)) write?.answered(isDone === true)
    else write?.unanswered()
    if (queued || isForeign(config)) return queued ?? false
    if (isDone) return passOn({ code: 0, msg: '', data: outcome[write.changeId] as T }, config, custom)
    const told = isChange && isSilence(error) ? noAnswer : explain(error)
    if (write) giveReason(told)
    if (custom.showError && !options.isKept) toast(told, { mask: true })
    return false
  } finally {
    hideLoading?.()
  }
}

/** What the user does himself, and what nobody else sends again: not what goes on in the background, or waits in a queue. */
const isUsersOwn = ({ url, method, options }: RequestConfig, { hasOutcome, showError }: Custom) =>
  isWrite(method) &&
  hasOutcome &&
  showError &&
  !options?.isKept &&
  !options?.changeId &&
  !isSignIn(url) &&
  app.isSignedIn()

/** The server's own trouble, or a session that has ended, is no verdict on a write. */
const isVerdict = ({ code }: Envelope) => code !== 401 && !isTrouble(code)

/** By the ids of writes, what was answered to those that were taken; nothing, where the server can't be had. */
export async function outcomesOf(ids: readonly string[]) {
  const options = { silent: true, isKept: true, timeout: 5000 }
  const reply = await request({ url: '/tallora/sync/outcomes', method: 'GET', params: { ids: ids.join() }, options })
  return reply && reply.code === 0 && isRecord(reply.data) ? reply.data : undefined
}

/** Sends the call; one whose token has run out goes out once more under a renewed session. */
async function exchange<T>(config: RequestConfig, custom: Custom) {
  if (!custom.isToken || isSignIn(config.url)) return send<T>(config, custom)
  await app.pendingRenewal()
  let token = app.token()
  let reply = await send<T>(config, custom)
  if (reply.code !== 401) return reply
  if (token) {
    const renewal = token === app.token() ? await app.renew() : 'renewed'
    if (renewal === 'unanswered') return reply
    if (renewal === 'renewed' && app.token()) {
      token = app.token()
      reply = await send<T>(config, custom)
    }
  }
  if (reply.code === 401) app.sessionRefused(token, custom.showError)
  return reply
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
  const token = custom.isToken ? (config.options?.token ?? app.token()) : ''
  const hasBody = config.data !== undefined
  const path = config.url.startsWith('/') ? config.url : `/${config.url}`
  const askedAt = Date.now()
  const reply = await (config.options?.via ?? fetch)(env.baseUrl + env.apiPath + addQuery(path, config.params), {
    method: config.method.toUpperCase(),
    signal: AbortSignal.timeout(custom.timeout),
    headers: {
      ...config.header,
      ...(token && { Authorization: token.startsWith('Bearer ') ? token : `Bearer ${token}` }),
      ...(hasBody && { 'content-type': 'application/json' }),
      ...(config.options?.changeId && { 'change-id': config.options.changeId }),
      terminal: env.terminal,
      Accept: '*/*',
      'tenant-id': env.tenantId,
      'time-zone': timeZone(),
      'device-id': getDeviceId(),
      'window-id': windowId,
      ...config.options?.headers,
    },
    ...(hasBody && { body: JSON.stringify(config.data) }),
  })
  hearServerTime(reply.headers.get('server-time'), askedAt)
  const body = await readAnswer(reply, config.options?.each).catch(() => undefined)
  const envelope = isRecord(body) && typeof body.code === 'number' ? body : undefined
  if (envelope && !isTrouble(Number(envelope.code))) serverAnswered.run()
  if (!reply.ok || !envelope) throw new Failure(reply.status, String(envelope?.msg ?? ''))
  return { msg: '', data: undefined, ...envelope } as unknown as Envelope<T>
}

/** Nobody knows whether it was done. */
const isSilence = (error: unknown) => !(error instanceof Failure) || error.status === 408 || error.status >= 500

function explain(error: unknown) {
  if (error instanceof Failure) {
    if (error.told) return error.told
    if (error.status === 401) return app.token() ? '您的登陆已过期' : '请先登录'
    return statusTexts[error.status] ?? '网络请求出错'
  }
  return error instanceof DOMException && error.name === 'TimeoutError' ? '请求超时' : '网络请求出错'
}

/** Hands an answer to whoever called; its user is told of it as far as the call wants that. */
function passOn<T>(reply: Envelope<T>, config: RequestConfig, custom: Custom) {
  const { code, msg, data } = reply
  // a new password brings one, too
  if (config.url.includes('/member/') && isSession(data)) app.sessionBegan(data, config.params?.refreshToken)
  if (code === 401 && !isSignIn(config.url)) return reply
  if (String(code).includes('1011007'))
    void dialog({ title: '分销绑定', content: `分销用户绑定失败，原因：${msg}`, showCancel: false })
  else if (code !== 0 && custom.showError) toast(msg || serverBusy, { mask: true })
  else if (code === 0 && custom.showSuccess && custom.successMsg && config.options?.isAwaited?.() !== false)
    toast(custom.successMsg)
  return reply
}

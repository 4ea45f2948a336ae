/*
 * Calls both outside ways of signing in, with device, server and storage mocked, and checks that
 * each ends in a session or a text. What the device mock answers goes on to the server mock or
 * directly into the outcome, so each case sets the answers first and then awaits the call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signInByOneTap, signInByWechat } from './outside'

const device = vi.hoisted(() => ({
  authorize: vi.fn(),
  callCloud: vi.fn(),
  oneTap: { prepare: vi.fn(), open: vi.fn(), close: vi.fn() },
}))
const server = vi.hoisted(() => ({ socialLogin: vi.fn(), univerifyLogin: vi.fn() }))
const storage = vi.hoisted(() => ({ setStorageSync: vi.fn() }))
vi.mock('@/phone/providers', () => device)
vi.mock('@/marlo/api/member/auth', () => ({ AuthApi: server }))
vi.mock('@/marlo/store/storage', () => storage)

const session = { accessToken: 'a', refreshToken: 'r', expiresTime: 9, userId: 1 }
/**
 * Without a code the property is undefined, and the outcome depends on the message alone.
 */
const failure = (message: string, code?: number) => Object.assign(new Error(message), { code })
beforeEach(() => {
  vi.resetAllMocks()
  // The ways log what they catch; the failures provoked here would fill the test's output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('a WeChat code becomes a session, and its openid is kept', async () => {
  device.authorize.mockResolvedValue('once')
  server.socialLogin.mockResolvedValue({ code: 0, data: { ...session, openid: 'o' } })
  expect(await signInByWechat()).toMatchObject(session)
  expect(server.socialLogin).toHaveBeenCalledWith(32, 'once', 'app')
  expect(storage.setStorageSync).toHaveBeenCalledWith('openid', 'o')

  // Any code but 0 means no session, so the server's own words become the outcome.
  server.socialLogin.mockResolvedValue({ code: 1, msg: '账号已停用' })
  expect(await signInByWechat()).toBe('账号已停用')
  device.authorize.mockRejectedValue(failure('用户取消'))
  expect(await signInByWechat()).toBe('用户取消')
})

test("the cloud function's answer is a session, a number to sign in with, or a refusal", async () => {
  const carrier = { access_token: 'carrier', openid: 'o' }
  server.univerifyLogin.mockResolvedValue({ code: 0, data: session })
  // In turn: the function brings the session itself, finds a number that the server exchanges for
  // one, refuses with a message, or says nothing, which leaves the default text.
  const cases: [answer: object, outcome: unknown][] = [
    [{ result: { code: 0, data: session } }, session],
    [{ phoneNumber: '13800138000' }, session],
    [{ code: 500, message: '余额不足' }, '余额不足'],
    [{}, '本机号登录失败'],
  ]
  for (const [answer, outcome] of cases) {
    device.oneTap.open.mockResolvedValue(carrier)
    device.callCloud.mockResolvedValue(answer)
    expect(await signInByOneTap()).toEqual(outcome)
  }
  // Only the answer with a phone number leads to a call of the server, which gets the carrier's
  // token and openid along with it.
  expect(server.univerifyLogin.mock.calls).toEqual([[{ mobile: '13800138000', accessToken: 'carrier', openid: 'o' }]])
  // The sheet is closed however the exchange ends, once for each case.
  expect(device.oneTap.close).toHaveBeenCalledTimes(cases.length)
})

test('a carrier sheet that ends without an answer says why, unless the user chose another way', async () => {
  // Without an access token the exchange stops before the cloud function is called.
  device.oneTap.open.mockResolvedValueOnce({ openid: 'o' })
  expect(await signInByOneTap()).toBe('运营商授权数据缺失')
  // The first and last errors both have an empty message: 30002 turns it into silence, while no
  // code leads to the default text.
  for (const [error, text] of [
    [failure('', 30002), ''],
    [failure('网络不可用', 30005), '网络不可用'],
    [failure(''), '一键登录未完成'],
  ] as const) {
    device.oneTap.open.mockRejectedValueOnce(error)
    expect(await signInByOneTap()).toBe(text)
  }
})

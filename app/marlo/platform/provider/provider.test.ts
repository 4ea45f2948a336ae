/*
 * Runs the WeChat and Alipay providers against a mocked device and server, with real storage
 * between them. The cases follow a sign-in through each place where it can fail, the openid from
 * server to storage, and the choice of message templates by title.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * Calls of vi.mock are lifted above the imports, so what their factories use has to be hoisted as
 * well.
 */
const device = vi.hoisted(() => ({ authorize: vi.fn(), requestSubscription: vi.fn(), toast: vi.fn() }))
const server = vi.hoisted(() => ({
  socialLogin: vi.fn(),
  getSocialUser: vi.fn(),
  socialUnbind: vi.fn(),
  getSubscribeTemplateList: vi.fn(),
}))
const shareHelper = vi.hoisted(() => ({ bindBrokerageUser: vi.fn() }))
vi.mock('@/phone/providers', () => device)
vi.mock('@/phone/feedback', () => device)
vi.mock('@/marlo/api/member/auth', () => ({ AuthApi: server }))
vi.mock('@/marlo/api/member/social', () => ({ SocialUserApi: server }))
vi.mock('@/marlo/api/migration/third', () => ({ ThirdLoginApi: {} }))
vi.mock('@/marlo/helper/share', () => ({ shareHelper }))
vi.mock('@/marlo/store/user', () => ({ useUserStore: vi.fn() }))

import { storage } from '@/phone/storage'
import { useProvider } from '.'

const done = (data?: unknown) => ({ code: 0, msg: '', data })
const alipay = useProvider('alipay')
const wechat = useProvider('wechat')

// Resetting drops the mocked answers along with the recorded calls, so each test sets its own. The
// stored openid would outlast a test and has to be removed separately.
beforeEach(() => {
  vi.resetAllMocks()
  storage.remove('openid')
})

test.each([
  ['the service refuses', () => Promise.reject(new Error('用户取消')), done(), false],
  ['the server refuses', async () => 'code', { code: 1, msg: '暂不支持', data: null }, false],
  ['the server is out of reach', async () => 'code', false, false],
  ['all goes well', async () => 'code', done({ openid: 'o1' }), true],
])('a sign-in always ends: %s', async (_case, authorize, reply, isSignedIn) => {
  vi.spyOn(console, 'error').mockReturnValue()
  device.authorize.mockImplementation(authorize)
  server.socialLogin.mockResolvedValue(reply)
  // Both providers get the same code and reply, one after the other.
  expect([await wechat.login(), await alipay.login()]).toEqual([isSignedIn, isSignedIn])
  // Once for two sign-ins, since WeChat alone binds through the share helper; the openid checked
  // next is written by Alipay alone.
  expect(shareHelper.bindBrokerageUser).toHaveBeenCalledTimes(isSignedIn ? 1 : 0)
  expect(storage.get('openid')).toBe(isSignedIn ? 'o1' : undefined)
})

test('an unknown openid is fetched only when it has to be, and once', async () => {
  server.getSocialUser.mockResolvedValue(done({ openid: 'o2' }))
  expect(await alipay.getOpenid?.()).toBe('')
  expect(server.getSocialUser).not.toHaveBeenCalled()
  // The first forced call stores what the server answers, and the second finds it there.
  expect([await alipay.getOpenid?.(true), await alipay.getOpenid?.(true)]).toEqual(['o2', 'o2'])
  expect(server.getSocialUser).toHaveBeenCalledTimes(1)
})

test('messages are asked for by the words in their titles, once these are known', async () => {
  // No templates are loaded yet, so no id is found and the device isn't asked.
  await alipay.subscribeMessage?.('发货')
  expect(device.requestSubscription).not.toHaveBeenCalled()
  server.getSubscribeTemplateList.mockResolvedValue(
    done([
      { id: 't1', title: '订单发货通知' },
      { id: 't2', title: '发货提醒' },
      { id: 't3', title: '退款结果' },
    ]),
  )
  await alipay.load()
  const agreed = vi.fn()
  await alipay.subscribeMessage?.(['退款', '没有的', '发货'], agreed)
  // The ids follow the order of the words, not of the templates. The unknown word is left out, and
  // 发货 stands in the titles of t1 and t2 but yields only t1, the first.
  expect(device.requestSubscription).toHaveBeenCalledWith(['t3', 't1'])
  expect(agreed).toHaveBeenCalled()
})

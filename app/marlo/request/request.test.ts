/*
 * Runs calls through `request` against a stubbed `fetch` and checks three things: what the caller
 * gets, what was sent, and what the user sees of it. A test usually puts a session in storage with
 * `signIn`, scripts the server with `serve`, then calls the small `api` and looks at recorded
 * calls, storage, stores or the toast. Storage, network, toast and stores start afresh before each
 * test. What `giveToRequests` installs is not reset there, so a test that needs another hook has
 * to give its own.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { get, post, productApi } from '@/marlo/api/table'
import { checkSession } from '@/marlo/helper/auth-guard'
import { frameShown } from '@/marlo/helper/modal'
import { signRequests } from '@/marlo/session/requests'
import { workForLastUser } from '@/marlo/session/session'
import { useModalStore } from '@/marlo/store/modal'
import { useUserStore } from '@/marlo/store/user'
import { layers } from '@/phone/feedback'
import { storage } from '@/phone/storage'
import { request } from '.'
import { app, giveToRequests } from './app'
import { writeQuery } from './query'

/**
 * Hoisted because vitest lifts `vi.mock` above the imports; an ordinary constant would not be
 * initialised yet when the factories use it.
 */
const phone = vi.hoisted(() => ({ relaunch: vi.fn(), network: 'wifi' }))
vi.mock('@/phone/nav', () => ({ pages: () => [{ route: 'pages/index/schedule' }], relaunch: phone.relaunch }))
// The network is read at each call, so a test can set 'none' after the modules are loaded.
vi.mock('@/phone/network', () => ({ networkType: async () => phone.network, onNetworkChange: () => {} }))

type Call = { url: string; token: string | null; body: unknown }
type Answer = object | 'silence'
const ok = (data: unknown = null) => ({ code: 0, msg: '', data })
/**
 * The 401 stands in the envelope while the HTTP status is 200, so `send` returns it rather than
 * throwing, and `exchange` can decide on a renewal.
 */
const dead = { code: 401, msg: '登录已失效', data: null }
const user = { id: 1, nickname: '小序' }

const api = productApi({ read: get('/tallora/task/list'), write: post('/tallora/task/create', { body: ['title'] }) })

/** A server that answers as told, and remembers what it was asked. */
function serve(answer: (call: Call) => Answer | Promise<Answer>) {
  const calls: Call[] = []
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    const token = new Headers(init.headers).get('authorization')
    // A call without a body keeps `body` undefined, which lets a test tell writes from reads.
    const call = { url: address.replace('/api', ''), token, body: init.body && JSON.parse(String(init.body)) }
    // Recorded before the answer is made, so a call that ends in silence counts as well.
    calls.push(call)
    const reply = await answer(call)
    // What `fetch` itself rejects with when the network fails. It is no `Failure`, so `isSilence`
    // takes the outcome as unknown.
    if (reply === 'silence') throw new TypeError('Failed to fetch')
    return Response.json(reply)
  })
  return calls
}
const signIn = (token = 'old', userId = 1) => {
  storage.set('token', token)
  storage.set('refresh-token', 'again')
  // An hour ahead, so the token looks valid on the device and only the server's 401 shows that it
  // is not. Tests of an expired token overwrite this with 1, just after the epoch.
  storage.set('token-expire-time', Date.now() + 3_600_000)
  storage.set('user-id', userId)
}

signRequests()
beforeEach(() => {
  // Storage is emptied first, so that `workForLastUser` finds nothing of the previous test.
  storage.keys().forEach(storage.remove)
  workForLastUser()
  phone.relaunch.mockClear()
  phone.network = 'wifi'
  layers.toast = undefined
  setActivePinia(createPinia())
})

describe('a token that ran out', () => {
  // The same user id as in `signIn`; with another one the calls under way would turn foreign and
  // come back as `false`.
  const renewed = { accessToken: 'new', refreshToken: 'later', expiresTime: Date.now() + 7_200_000, userId: 1 }

  test('costs one renewal, whoever asks meanwhile', async () => {
    signIn()
    const calls = serve(({ url, token }) => {
      if (url.startsWith('/member/auth/refresh-token')) return ok(renewed)
      return token === 'Bearer new' ? ok(url.includes('/user/') ? user : [1]) : dead
    })
    // All three may go out with the old token and get a 401. Whoever finds the token already
    // changed skips the renewal and just sends again.
    const replies = await Promise.all([api.read(), api.read(), api.write('买菜')])
    expect(replies.map(reply => reply && reply.code)).toEqual([0, 0, 0])
    expect(calls.filter(({ url }) => url.includes('refresh-token'))).toHaveLength(1)
    expect(storage.get('token')).toBe('new')
  })

  test('is renewed before a file is sent with it', async () => {
    signIn()
    storage.set('token-expire-time', 1)
    serve(({ url }) => ok(url.includes('refresh-token') ? renewed : user))
    expect(await app.freshToken()).toBe('new')
  })

  test('and is renewed too late brings back nobody who has signed out', async () => {
    signIn()
    serve(({ url, token }) => {
      if (!url.includes('refresh-token')) return token === 'Bearer new' ? ok(user) : dead
      // The logout happens while the renewal is under way, so its answer comes for a session that
      // is gone. With no token left nothing is sent again, and the caller gets the first 401.
      useUserStore().logout()
      return ok(renewed)
    })
    expect(await api.read()).toMatchObject({ code: 401 })
    expect([storage.get('token'), useUserStore().isLogin]).toEqual([undefined, false])
  })

  test('ends the session only when the renewal is refused', async () => {
    signIn()
    // A renewal without an answer proves nothing about the session: `exchange` returns the 401
    // without calling `sessionRefused`, and the token stays.
    serve(({ url }) => (url.includes('refresh-token') ? 'silence' : dead))
    expect(await api.read()).toMatchObject({ code: 401 })
    expect(await checkSession({ verifyWithServer: true })).toBe(true)
    expect(storage.get('token')).toBe('old')

    // Now the renewal is refused too, with the session left from above, and this ends it.
    serve(() => dead)
    expect(await api.read()).toMatchObject({ code: 401 })
    expect(storage.get('token')).toBeUndefined()
    expect(useUserStore().isLogin).toBe(false)
    expect(phone.relaunch).toHaveBeenCalledWith('/pages/auth/login')
    expect(layers.toast?.text).toBe('您的登陆已过期')
  })
})

test('a call that needs a user sends nothing without one, and asks to sign in', async () => {
  const calls = serve(() => ok())
  const leave = frameShown()
  expect(await api.read()).toBe(false)
  expect(useModalStore().auth).toBe('accountLogin')
  leave() // to a page without that popup
  // A guest's token is a token, but does not count as being signed in.
  storage.set('token', 'guest_5')
  expect(await api.read()).toBe(false)
  expect(phone.relaunch).toHaveBeenCalledWith('/pages/auth/login')
  expect(calls).toEqual([])
  expect(layers.toast).toBeUndefined()
})

test('an answer for someone who has left the device is dropped', async () => {
  signIn()
  serve(() => {
    // User 2 signs in while the call is in flight. Its owner was fixed as user 1 at the start, so
    // `isForeign` holds when the answer arrives.
    signIn('other', 2)
    return ok(['not yours'])
  })
  expect(await api.read()).toBe(false)
})

test('something else is made where an answer got lost only if its user wants both', async () => {
  signIn()
  // The question for outcomes gets an empty record, which names no write as taken, so the first
  // one stays unanswered.
  const calls = serve(({ url }) => (url.includes('create') ? 'silence' : ok({})))
  const mayMakeAnother = vi.fn(async () => false)
  giveToRequests({ mayMakeAnother })
  // The second '浇花' equals the noted write and goes out again without a question. '浇水' is
  // something else at the same address, so `mayMakeAnother` is asked once, and its `false` stops
  // the call.
  for (const title of ['浇花', '浇花', '浇水']) expect(await api.write(title)).toBe(false)
  expect(mayMakeAnother.mock.calls).toEqual([['/tallora/task/create']])
  expect(calls.flatMap(({ body }) => (body ? [body] : []))).toEqual([{ title: '浇花' }, { title: '浇花' }])
  giveToRequests({ mayMakeAnother: async () => true })
})

test('a write that nobody answers is handed over under the id of its first try', async () => {
  signIn()
  const ids: (string | null)[] = []
  vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => {
    ids.push(new Headers(init.headers).get('change-id'))
    throw new TypeError('Failed to fetch')
  })
  // Asked twice: before sending it declines, as the network is there; after the silence it takes
  // the write. By then `request` has put the noted id into the options, so the data returned here
  // is the id that was sent.
  giveToRequests({ handOff: async ({ options }, isOnline) => (isOnline ? undefined : ok(options?.changeId)) })
  expect(await api.write('买菜')).toEqual(ok(ids[0]))
  expect(ids).toEqual([expect.stringMatching(/^change_/)])
})

test('a write without a network is handed over; the caller may keep it instead', async () => {
  signIn()
  phone.network = 'none'
  const calls = serve(() => 'silence')
  const taken = vi.fn(async (_config: unknown, isOnline: boolean) => (isOnline ? undefined : ok({ queued: true })))
  giveToRequests({ handOff: taken })
  expect(await api.write('买菜')).toEqual(ok({ queued: true }))
  expect(calls).toHaveLength(0)
  // With `isKept` the write is offered to `handOff` neither before nor after the attempt, and its
  // failure raises no toast, since the caller deals with it.
  expect(await api.write('买菜', { isKept: true })).toBe(false)
  expect(taken).toHaveBeenCalledOnce()
  expect(layers.toast).toBeUndefined()
})

// Silence and a 500 say nothing about the session, so it survives them. A 401 ends it, and so does
// a good answer without a user in it.
test.each<[what: string, answer: Answer, isSignedIn: boolean]>([
  ['knows the user', ok(user), true],
  ['says nothing', 'silence', true],
  ['has trouble of its own', { code: 500, msg: '', data: null }, true],
  ['no longer knows the session', dead, false],
  ['knows no such user', ok(), false],
])('opening a page when the server %s', async (_what, answer, isSignedIn) => {
  signIn()
  serve(() => answer)
  expect(await checkSession({ verifyWithServer: true })).toBe(isSignedIn)
  expect(storage.get('token')).toBe(isSignedIn ? 'old' : undefined)
})

test('who comes back after a month is told why he has to sign in', async () => {
  signIn()
  storage.set('token-expire-time', 1)
  serve(() => dead)
  // No check with the server is asked for here; the expired time alone leads to a renewal, and its
  // refusal to the toast.
  expect(await checkSession()).toBe(false)
  expect(layers.toast?.text).toBe('您的登陆已过期')
})

test.each([
  [{ code: 1, msg: '标题不能为空' }, '标题不能为空'],
  [{ code: 1, msg: '' }, '服务器开小差啦,请稍后再试~'],
  ['silence' as const, '网络请求出错'],
])('what the user is told about %j', async (answer, text) => {
  serve(() => answer)
  // The address has no leading slash and the method is in lower case; `send` evens out both. As
  // this is a read, silence gets the plain network text, not the one that says trying again is
  // harmless.
  await request({ url: 'product/spu/list', method: 'get' })
  expect(layers.toast?.text).toBe(text)
})

test('queries', () => {
  const params = {
    word: '明天 & 后天',
    none: undefined,
    nothing: null,
    empty: '',
    ids: [1, 2],
    where: { a: 1 },
    half: '😊'[0],
  }
  // Undefined and null vanish, while an empty string stays. Half an emoji is a lone surrogate:
  // `encodeURIComponent` would throw on it, whereas `URLSearchParams` writes the replacement
  // character, %EF%BF%BD.
  expect(writeQuery(params)).toBe(
    `word=${encodeURIComponent('明天 & 后天')}&empty=&ids=1&ids=2&where=${encodeURIComponent('{"a":1}')}&half=%EF%BF%BD`,
  )
})

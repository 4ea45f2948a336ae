/*
 * Signs users in and out against the real storage and user store; only the page navigation and
 * `fetch` are replaced. Each test fills the storage with keys of one or two users, ends a session
 * or forgets a user, and compares what is left. Some of the clearing and sending goes on after the
 * call returns, so those checks wait for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { setupStores } from '@/marlo/store/setup'
import { useUserStore } from '@/marlo/store/user'
import { storage } from '@/phone/storage'
import { forgetUser } from './device'
import { signOut } from './sign-out'

/**
 * `vi.mock` is lifted above the imports, so the spy its factory uses has to be lifted too, or it
 * wouldn't exist yet.
 */
const phone = vi.hoisted(() => ({ relaunch: vi.fn(async () => {}) }))
vi.mock('@/phone/nav', () => ({ pages: () => [{ route: 'pages/auth/login' }], relaunch: phone.relaunch }))

/**
 * The user's id is part of the token, so an authorization header shows whose session a request
 * went out under.
 */
const signIn = (userId: number) => useUserStore().setToken(`token of ${userId}`, '', 0, userId)

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  setupStores(createApp({}))
})

test('whoever signs out is gone at once: the server is told, and only what waits for it stays, for him alone', async () => {
  const sent: (string | null)[] = []
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    if (address.endsWith('/logout')) sent.push(new Headers(init.headers).get('authorization'))
    // It never settles: signing out has to finish without an answer from the server.
    return new Promise(() => {})
  })
  signIn(1)
  const unsent = {
    'change:1:a': { title: '买菜' },
    'tallora-looks-waiting': { theme: 'ocean' },
    'tallora-period-settings': JSON.stringify({ cycle: 28, isUnsent: true }),
  }
  const others = { 'own:2:tallora_custom_themes': '乙的主题', tallora_device_id: 'device_1' }
  const gone = {
    'own:1:tallora_custom_themes': '甲的主题',
    'own:1:form:diary': '写到一半',
    'list:1:tallora-todo-cache': { parts: ['a'] },
    'part:1:tallora-todo-cache:a': ['甲的事项'],
    'tallora-profile-bio': '甲的签名',
    tallora_theme: 'ocean',
  }
  for (const [key, value] of Object.entries({ ...unsent, ...others, ...gone })) storage.set(key, value)
  await signOut()
  expect(phone.relaunch).toHaveBeenCalledWith('/pages/auth/login')
  // `user-id` stays although nobody stored it here by hand: the session's end leaves it, for
  // `lastUser`.
  const left = [...Object.keys({ ...unsent, ...others }), 'user-id'].sort()
  // The header still carries the token of user 1, because `signOut` reads it before the store
  // drops it.
  await vi.waitFor(() => expect([storage.keys().sort(), sent]).toEqual([left, ['Bearer token of 1']]))

  signIn(2)
  // What waits for user 1 is out of sight for user 2, outlasts his sign-out and is back once user
  // 1 signs in.
  expect(storage.get('tallora-looks-waiting')).toBeUndefined()
  await signOut()
  signIn(1)
  expect(storage.get('tallora-looks-waiting')).toEqual({ theme: 'ocean' })
})

test('whoever signs in again at once is asked for anew: nothing is left of him in memory', async () => {
  const answered: string[] = []
  vi.stubGlobal('fetch', async (address: string, init: RequestInit) => {
    if (!address.endsWith('/member/user/get')) return new Promise(() => {})
    answered.push(String(new Headers(init.headers).get('authorization')))
    return Response.json({ code: 0, msg: '', data: { id: 1, nickname: '小序' } })
  })
  useUserStore().$reset()
  for (const turn of [1, 2]) {
    signIn(1)
    // The count matters as much as the name: in turn 2 a remembered nickname would pass, but only
    // a second request brings the count to 2.
    await vi.waitFor(() => expect([answered.length, useUserStore().userInfo.nickname]).toEqual([turn, '小序']))
    await signOut()
    expect([useUserStore().userInfo.nickname, useUserStore().isLogin]).toEqual(['', false])
  }
})

test('forgetting a user leaves the device and everybody else alone', async () => {
  signIn(1)
  storage.set('tallora_custom_themes', '甲的主题')
  storage.set('change:1:a', '甲的改动')
  storage.set('tallora_device_id', 'device_1')
  signIn(2)
  // Taken after user 2 signed in but before he has content, so it holds his session, the device's
  // id and all of user 1's keys.
  const others = storage.keys()
  storage.set('tallora-todo-cache', ['乙的事项'])
  storage.set('tallora_pending_changes', ['乙的改动'])
  storage.set('tallora_theme', 'ocean')
  storage.set('change:2:a', '乙的改动')
  // The function names what is kept: the theme stays, while the change of user 2 goes even though
  // it was never sent.
  forgetUser(key => key === 'tallora_theme')
  await vi.waitFor(() => expect(storage.keys().sort()).toEqual([...others, 'tallora_theme'].sort()))
})

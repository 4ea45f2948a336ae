import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { setupStores } from '@/marlo/store/setup'
import { useUserStore } from '@/marlo/store/user'
import { storage } from '@/phone/storage'
import { forgetUser } from './device'
import { signOut } from './sign-out'

const phone = vi.hoisted(() => ({ relaunch: vi.fn(async () => {}) }))
vi.mock('@/phone/nav', () => ({ pages: () => [{ route: 'pages/auth/login' }], relaunch: phone.relaunch }))

const signIn = (userId: number) => useUserStore().setToken(`token of ${userId}`, '', 0, userId)
const bio = () => storage.get('tallora-profile-bio')

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  setupStores(createApp({}))
})

test('whoever signs out is gone at once; the server is told, and his bio waits for him', async () => {
  const sent: (string | null)[] = []
  vi.stubGlobal('fetch', (address: string, init: RequestInit) => {
    if (address.endsWith('/logout')) sent.push(new Headers(init.headers).get('authorization'))
    return new Promise(() => {})
  })
  signIn(1)
  storage.set('tallora-profile-bio', '甲的签名')
  await signOut()
  expect([storage.get('token'), storage.get('tallora-privacy-unlocked-at'), bio()]).toEqual([undefined, '0', undefined])
  expect(phone.relaunch).toHaveBeenCalledWith('/pages/auth/login')
  await vi.waitFor(() => expect(sent).toEqual(['Bearer token of 1']))

  signIn(1)
  expect(bio()).toBe('甲的签名')
  await signOut()
  signIn(2)
  expect(bio()).toBeUndefined()
  await signOut()
  signIn(1)
  expect(bio()).toBe('甲的签名')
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
    await vi.waitFor(() => expect([answered.length, useUserStore().userInfo.nickname]).toEqual([turn, '小序']))
    await signOut()
    expect([useUserStore().userInfo.nickname, useUserStore().isLogin]).toEqual(['', false])
  }
})

test('forgetting a user leaves the device and everybody else alone', () => {
  signIn(1)
  storage.set('tallora-local-backup', '甲的备份')
  signIn(2)
  const others = storage.keys()
  storage.set('tallora-todo-cache', ['乙的事项'])
  storage.set('tallora_pending_changes', ['乙的改动'])
  storage.set('tallora_theme', 'ocean')
  forgetUser(key => key === 'tallora_theme')
  expect(storage.keys().sort()).toEqual([...others, 'tallora_theme'].sort())
})

/*
 * Checks what becomes of storage, stores and open pages when the user of a device changes, signing
 * in through the user store while navigation and the user request are mocked. The first test
 * changes the user behind this window's back; the second goes from user 1 to 2 and back again,
 * each step building on what the last one left in storage.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { useModalStore } from '@/marlo/store/modal'
import { useOnboardingStore } from '@/marlo/store/onboarding'
import { setupStores } from '@/marlo/store/setup'
import { useUserStore } from '@/marlo/store/user'
import { storage } from '@/phone/storage'
import { followUser } from './device'

/**
 * The open page isn't the login page, which is what makes startOver relaunch.
 */
const phone = vi.hoisted(() => ({ relaunch: vi.fn(async () => {}), pages: [{ route: 'pages/memo/edit' }] }))
vi.mock('@/phone/nav', () => ({ pages: () => phone.pages, relaunch: phone.relaunch }))
vi.mock('@/marlo/api/member/user', () => ({ UserApi: { getUserInfo: async () => false } }))

const signIn = (userId: number) => useUserStore().setToken(`token of ${userId}`, '', 0, userId)

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  phone.relaunch.mockClear()
  setupStores(createApp({}))
})

test('a window that was left open follows whoever signed in through another one', () => {
  signIn(1)
  useOnboardingStore().hasShownWizard = true
  useModalStore().auth = 'changePassword'
  expect(followUser()).toBe(false)
  // Written straight to storage, as another window would, so this window still works for user 1
  // until followUser catches up; the second call then finds nothing to do.
  storage.set('user-id', 2)
  expect(followUser()).toBe(true)
  expect([useOnboardingStore().hasShownWizard, useModalStore().auth]).toEqual([false, ''])
  expect(phone.relaunch).toHaveBeenCalledWith('/pages/index/schedule')
  expect(followUser()).toBe(false)
})

test('another user finds nothing of the former one, who gets his own things back', async () => {
  signIn(1)
  storage.set('tallora-todo-cache', ['甲的事项'])
  storage.set('tallora_custom_themes', '甲的主题')
  // These keys carry the user's number themselves, so they needn't be put aside.
  for (const key of ['list:1:tasks', 'part:1:tasks:1', 'change:1:a', 'own:1:versions']) storage.set(key, '甲的')
  storage.set('tallora_pending_changes', ['甲的改动'])
  storage.set('tallora_device_id', 'device_1')
  useOnboardingStore().hasShownWizard = true

  signIn(1) // a session that merely expired
  expect(storage.get('tallora-todo-cache')).toEqual(['甲的事项'])
  expect(phone.relaunch).not.toHaveBeenCalled()

  useUserStore().logout()
  signIn(2)
  expect(storage.get('tallora-todo-cache')).toBeUndefined()
  expect(storage.get('tallora_custom_themes')).toBeUndefined()
  expect(storage.get('tallora_pending_changes')).toBeUndefined()
  expect(storage.get('tallora_device_id')).toBe('device_1')
  // only what the server has too goes for good; the rest stands under his name
  const his = () => storage.keys().filter(key => /^[a-z]+:1:/.test(key) && storage.get(key) === '甲的')
  // The clearing isn't awaited by whoever starts it, hence the wait. A key wrongly moved to
  // aside:1: would match the pattern too and fail this.
  await vi.waitFor(() => expect(his()).toEqual(['change:1:a', 'own:1:versions']))
  expect(useOnboardingStore().hasShownWizard).toBe(false)
  expect(phone.relaunch).toHaveBeenCalledWith('/pages/index/schedule')

  // This has to move aside before user 1's theme can return, because giveBack skips a name that is
  // taken.
  storage.set('tallora_custom_themes', '乙的主题')
  signIn(1)
  expect(storage.get('tallora_custom_themes')).toBe('甲的主题')
  expect(storage.get('tallora_pending_changes')).toEqual(['甲的改动'])
  signIn(2)
  expect(storage.get('tallora_custom_themes')).toBe('乙的主题')
})

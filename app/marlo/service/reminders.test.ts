/*
 * Drives tellDue and openTold against a mocked request, router, notify and ring. In the first test
 * one device asks four times, and the stored mark of the last shown id moves on with each answer,
 * so the order of the steps matters. Calls to the mocks add up from step to step and aren't
 * cleared.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { request } from '@/marlo/request'
import { newEntry, newPage, openPages } from '@/phone/open-pages'
import { storage } from '@/phone/storage'
import { openTold, tellDue } from './reminders'

const { go, notify } = vi.hoisted(() => ({ go: vi.fn(), notify: vi.fn() }))
vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
vi.mock('@/marlo/router', () => ({ router: { go } }))
vi.mock('@/phone/notify', () => ({ notify }))
vi.mock('@/phone/tones', () => ({ ring: vi.fn() }))

test('a device shows what the server doesn’t tell it anyway, and a tap opens what that is about', async () => {
  setActivePinia(createPinia())
  storage.set('token', 'key')
  storage.set('user-id', 1)
  // Ids above this mark are new: 5 to 8 below each pass it once. With no mark stored, tellDue
  // would stay silent about everything.
  storage.set('tallora-notification-shown', 4)
  let reply: { data: unknown; isListening?: boolean } = { data: {} }
  const answer = async ({ url }: { url: string }) => ({
    code: 0,
    msg: '',
    ...(url.endsWith('/list') ? reply : { data: {} }),
  })
  vi.mocked(request).mockImplementation(answer as typeof request)

  // Id 5 is new, but the server tells it itself; the mark still moves to 5.
  reply = { isListening: true, data: [{ id: 5, type: 'TASK', relatedId: 8, title: '买菜' }] }
  await tellDue()
  expect(notify).not.toHaveBeenCalled()
  reply = { isListening: false, data: [{ id: 6, type: 'TASK', relatedId: 9, title: '给家里打电话' }] }
  await tellDue()
  expect(notify).toHaveBeenCalledWith(expect.objectContaining({ title: '给家里打电话' }))

  const chat = newPage(newEntry('/pages/chat/index'), {})
  openPages.live.set(chat.id, chat)
  openPages.top.value = chat.id
  // Off screen, 7 is the second notice; on screen, 8 adds none, so the count stays at 2.
  for (const [id, isShown] of [
    [7, false],
    [8, true],
  ] as const) {
    chat.shown = isShown // as long as it is on screen, answers are read there
    reply = { data: [{ id, type: 'SERVICE', title: '客服回复了你' }] }
    await tellDue()
    expect(notify).toHaveBeenCalledTimes(2)
  }

  openTold(notify.mock.calls[0]?.[0].about)
  expect(go.mock.calls).toEqual([['/pages/todo/detail?id=9']])
})

// FOCUS needs no id; SYSTEM and an unknown kind have no page of their own and fall back to the
// list.
test.each([
  ['ANNIVERSARY', '/pages/countdown/detail?id=7'],
  ['GOAL', '/pages/goal/detail?id=7'],
  ['FOCUS', '/pages/focus/timer'],
  ['SYSTEM', '/pages/notification/index'],
  ['', '/pages/notification/index'],
])('a notice of the kind "%s" opens %s', (type, page) => {
  openTold({ id: 5, type, relatedId: 7 })
  expect(go).toHaveBeenLastCalledWith(page)
})

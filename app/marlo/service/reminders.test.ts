import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { request } from '@/marlo/request'
import { userChanged } from '@/marlo/seams'
import { storage } from '@/phone/storage'
import { openTold, tellNews } from './reminders'

const { go, notify } = vi.hoisted(() => ({ go: vi.fn(), notify: vi.fn() }))
vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
vi.mock('@/marlo/router', () => ({ router: { go } }))
vi.mock('@/phone/notify', () => ({ notify }))
vi.mock('@/phone/tones', () => ({ ring: vi.fn() }))

test('a tap on a reminder opens what it is about, but nothing for whoever uses the device next', async () => {
  setActivePinia(createPinia())
  storage.set('token', 'key')
  storage.set('user-id', 1)
  storage.set('tallora-notification-shown', 4)
  const news = [{ id: 5, type: 'TASK', relatedId: 9, title: '给家里打电话' }]
  const answer = async ({ url }: { url: string }) => ({ code: 0, msg: '', data: url.endsWith('/list') ? news : {} })
  vi.mocked(request).mockImplementation(answer as typeof request)
  await tellNews()
  expect(notify).toHaveBeenCalledWith(expect.objectContaining({ id: '5' }))

  openTold('5')
  userChanged.run()
  openTold('5')
  expect(go.mock.calls).toEqual([['/pages/todo/detail?id=9']])
})

/*
 * Plays a server by handing messages straight to the store, and checks what is sent, which events
 * are heard and who is shown on the page. The store needs no socket, only a function that sends.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { Fields } from '#core/value'
import { getUserColor, useWebsocketStore } from './websocket'

// The user is 7, so person 12 counts as somebody else.
vi.mock('./user', () => ({ useUserStore: () => ({ isLogin: true, userInfo: { id: 7 } }) }))

test('people come to a page, write and leave; what is broken or of another page changes nothing', () => {
  setActivePinia(createPinia())
  const store = useWebsocketStore()
  const sent: Fields[] = []
  // Nothing can go out yet, but page 5 is remembered and turns up in the block update below.
  expect(store.sendPageChange(5, 1)).toBe(false)
  store.connect(message => sent.push(message) > 0)
  expect(store.sendBlockUpdate(9, '雨衣')).toBe(true)
  expect(sent).toEqual([{ type: 'block_update', blockId: 9, content: '雨衣', pageId: 5 }])

  const heard: unknown[] = []
  // Registered first, to show that a failing handler doesn't keep the next one from hearing the
  // event.
  store.on('user-join', () => {
    throw new Error('a handler of its own')
  })
  vi.spyOn(console, 'error').mockReturnValueOnce()
  for (const event of ['user-join', 'cursor-move', 'user-leave', 'message'])
    store.on(event, payload => heard.push([event, payload]))
  const join = (userId: number, pageId?: number) => ({ type: 'user_join', userId, pageId, nickname: '' })
  // Only the first gets through: the second is broken JSON, the third names no page.
  for (const message of [join(12, 5), '{"type"', join(13)]) store.receive(message)
  store.receive(JSON.stringify({ type: 'cursor_move', userId: 12, blockId: 9, position: 2, pageId: 5 }))
  store.receive({ type: 'constructor' })
  // The join, the cursor and the unknown kind, which arrives as a plain message.
  expect(heard).toHaveLength(3)
  expect(store.currentPageOnlineUsers).toEqual([{ id: 12, nickname: '未知用户', avatar: '', color: '#88B04B' }])
  expect(store.currentPageCursorPositions.get('12')).toMatchObject({ blockId: 9, position: 2 })

  store.receive({ eventType: 'user_leave', userId: 12, pageId: 5 })
  expect([store.onlineUsersCount, store.currentPageCursorPositions.size]).toEqual([0, 0])
  store.disconnect()
  expect([store.isConnected, store.send('page_change')]).toEqual([false, false])
})

test.each([
  [17, '#45B7D1'],
  [-3, '#FFA07A'],
  ['x', '#FF6B6B'],
])('the colour of user %s', (id, color) => {
  expect(getUserColor(id)).toBe(color)
})

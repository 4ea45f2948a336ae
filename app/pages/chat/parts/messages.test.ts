/*
 * Checks the loading of a conversation against a mocked server, and the splitting of texts into
 * words and emoji. The mock counts down from the newest message, so an expected list is a plain
 * range of numbers.
 */
import { expect, test, vi } from 'vitest'
import type { KeFuMessage } from '#core/chat'
import { withEmoji } from './emoji'
import { useMessages } from './messages'

const server = vi.hoisted(() => ({ getKefuMessageList: vi.fn() }))
vi.mock('@/marlo/api/promotion/kefu', () => ({ KeFuApi: server }))

/** How many messages there are; their ids are their numbers, and their times. */
let count = 0
const message = (id: number) => ({ id, createTime: id }) as KeFuMessage
// The page includes the message at createTime itself, so successive pages overlap by one and
// useMessages has to drop the repeated one.
server.getKefuMessageList.mockImplementation(async ({ limit = 0, createTime = count }) => {
  const data = Array.from({ length: Math.min(limit, createTime) }, (_, i) => message(createTime - i))
  return { code: 0, msg: '', data }
})
const from = (newest: number, oldest = 1) => Array.from({ length: newest - oldest + 1 }, (_, i) => newest - i)

test('a conversation grows at both ends, without a gap and each message once', async () => {
  const { rows, state, renew, more, add } = useMessages()
  const ids = () => rows.value.map(({ id }) => id)
  count = 50
  await renew()
  expect([ids(), state.value]).toEqual([from(50, 31), 'more'])
  server.getKefuMessageList.mockResolvedValueOnce(false)
  await more()
  expect(state.value).toBe('error')
  await more()
  // The second call finds the state at 'loading' and returns, so the last page is added once.
  await Promise.all([more(), more()])
  expect([ids(), state.value]).toEqual([from(50), 'end'])

  for (const id of [49, 51, 51]) add(message(id))
  count = 60
  await renew()
  expect([ids(), state.value]).toEqual([from(60), 'end'])

  // more came during a break than one page holds
  count = 100
  // The page 100 to 81 no longer touches 60, so the older rows are dropped.
  add(message(100))
  await renew()
  expect([ids(), state.value]).toEqual([from(100, 81), 'more'])
  await more()
  // Asked from 81, the server gives 81 to 62.
  expect(ids()).toEqual(from(100, 62))
})

test.each<[string, string[]]>([
  ['<b>好</b>[微笑][微笑]', ['<b>好</b>', 'smile.svg', 'smile.svg']],
  ['[没有] [[花]', ['[没有]', ' [', 'flower.svg']],
])('%s reads as it was typed, with emoji', (text, pieces) =>
  expect(withEmoji(text).map(piece => (typeof piece === 'string' ? piece : piece.file))).toEqual(pieces),
)

/*
 * Tests the customer service chat from both ends: members write and read through the routes, while
 * the shop reads and answers by commands. Both work on one shop whose clock is the variable `now`,
 * so a test decides how much time passes between messages.
 */
import { expect, test } from 'vitest'
import { ChatContentType, type KeFuMessage } from '#core/chat'
import { sql } from '../database'
import { startShop } from '../shop/testing'

const { TEXT, SYSTEM, ORDER } = ChatContentType
let now = Date.parse('2027-01-31T08:00:00Z')
const { house, shop, buyer } = await startShop(() => now)

async function member() {
  const { member, ask, write } = await buyer()
  // The sender type 2 has no effect: the route sets the member's own, which is why the lists below
  // show 1.
  const send = (content: object, contentType: number = TEXT) =>
    write('POST /promotion/kefu-message/send', { contentType, content: JSON.stringify(content), senderType: 2 })
  const list = async (query = '') => (await ask<KeFuMessage[]>(`GET /promotion/kefu-message/list?${query}`)).data
  return { id: String(member().id), send, list }
}
/** What the members' windows are about to be told. */
const told = () => house().db.all<{ userId: number; type: string }>(sql`SELECT userId, type FROM message ORDER BY id`)

test('a member writes, the shop reads and answers, and both see the same conversation', async () => {
  const [ann, eve] = [await member(), await member()]
  await ann.send({ text: '<b>在吗\u001b[2J' })
  await ann.send({ id: 5, no: 'D1', spuName: '杯子' }, ORDER)
  // SYSTEM is not among the content types that the route takes from a member.
  expect((await ann.send({ text: '假的' }, SYSTEM)).msg).toBe('内容不正确')
  expect(shop()).toContain(`${ann.id}  `)

  // 08:00 UTC is printed as 16:00, and the escape character as a space, though the member's own
  // list further down still holds it.
  expect(shop('chat', ann.id)).toMatch(/^2027-01-31 16:00 {2}会员：<b>在吗 \[2J\n.*\[订单 D1\] 杯子$/)
  expect(shop()).not.toContain('客服消息')
  now += 60_000
  shop('answer', ann.id, '在', '的')
  const heard = ['kefu_message_read_status_change', 'kefu_message_type'] // of what she wrote, her windows may know already
  expect(told().slice(-2)).toEqual(heard.map(type => ({ userId: Number(ann.id), type })))
  expect(shop('chats')).toContain('商家：在 的')
  expect((await ann.list()).map(({ content, senderType }) => [senderType, JSON.parse(content).text])).toEqual([
    [2, '在 的'],
    [1, undefined],
    [1, '<b>在吗\u001b[2J'],
  ])
  expect(await eve.list()).toEqual([])
  expect(() => shop('answer', eve.id, '你好')).toThrow('没有会话')
})

test('older pages begin at a time, and none of the messages of one moment is lost between them', async () => {
  const { send, list } = await member()
  // The clock stands still during the loop, so each message gets a time one millisecond after the
  // one before.
  for (let i = 0; i < 5; i++) await send({ text: i })
  const all = await list()
  const first = await list('limit=3')
  const next = await list(`limit=3&createTime=${first[2]!.createTime}`)
  // A page includes the message at its starting time, so the second page repeats the last of the
  // first: 3 + 3 - 1 makes 5.
  expect([...first, ...next.slice(1)]).toEqual(all)
  expect(all).toHaveLength(5)
})

import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()

test('a support ticket is open from the start, and only its writer sees it', async () => {
  const [ann, bob] = [await person(), await person()]
  const sent = { type: '问题反馈', content: '日历打不开' }
  const { data: id } = await ann('POST /tallora/community/help/ticket', { ...sent, status: 'closed' })
  const ticket = { id, ...sent, status: 'open' }
  expect((await ann('GET /tallora/community/help/tickets?status=open')).data).toMatchObject([ticket])
  expect((await ann(`GET /tallora/community/help/ticket/detail?id=${id}`)).data).toMatchObject(ticket)
  expect((await bob('GET /tallora/community/help/tickets')).data).toEqual([])
  expect((await bob(`GET /tallora/community/help/ticket/detail?id=${id}`)).code).toBe(400)
  expect((await ann('POST /tallora/community/help/ticket', { content: ' ' })).msg).toBe('请填写问题描述')
})

/*
 * Takes one yearly anniversary through create, partial update, a refused date and deletion,
 * against a started server.
 */
import { expect, test } from 'vitest'
import { buildCountdownPayload } from '#core/countdown'
import { startServer } from '../testing'

const { person } = await startServer()

test('an anniversary keeps what an update leaves out, and goes to the trash', async () => {
  const user = await person()
  const wedding = { title: '结婚', targetDate: '2018-06-20', type: 2, isRepeat: true, backgroundColor: '#ef4444' }
  const { data: id } = await user<number>('POST /tallora/countdown/create', buildCountdownPayload(wedding))
  // Only the description is sent; the list must still show the other fields as they were created.
  await user('PUT /tallora/countdown/update', { id, description: '晚餐' })
  expect((await user('GET /tallora/countdown/list')).data).toMatchObject([{ ...wedding, description: '晚餐' }])
  // Well formed, but February has no 30th.
  expect((await user('PUT /tallora/countdown/update', { id, targetDate: '2018-02-30' })).msg).toBe('日期不正确')
  await user(`DELETE /tallora/countdown/delete?id=${id}`)
  expect((await user('GET /tallora/trash?dataType=3')).data).toMatchObject([{ dataTitle: '结婚' }])
})

import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { Session, User } from '#core/session'
import { Db } from '../database'
import { kinds } from '../kinds'
import { ownerOf } from '../owner'
import { callerOf, startServer } from '../testing'

const dataDir = mkdtempSync(join(tmpdir(), 'user-'))
const { app, call, person } = await startServer({ dataDir })
afterAll(() => rmSync(dataDir, { recursive: true }))

test.each([
  [{ avatar: '/api/infra/file/0a.png' }, ''],
  [{ avatar: 'https://example.com/a.png' }, ''],
  [{ avatar: 'javascript:alert(1)' }, '头像不正确'],
  [{ avatar: 'data:text/html,<script>' }, '头像不正确'],
  [{ avatar: '//example.com/a.png' }, '头像不正确'],
  [{ avatar: ['https://example.com'] }, '头像不正确'],
  [{ nickname: '🌙'.repeat(30) }, ''],
  [{ nickname: ' ' }, '请填写昵称'],
  [{ nickname: '一'.repeat(31) }, '昵称最多 30 个字'],
])('a user who becomes %j is told %j', async (changes, msg) => {
  const user = await person()
  const { data: before } = await user<User>('GET /member/user/get')
  expect((await user('PUT /member/user/update', changes)).msg).toBe(msg)
  expect((await user('GET /member/user/get')).data).toEqual({ ...before, ...(!msg && changes) })
})

test('an account is deleted with all that it held, and nothing of anyone else', async () => {
  const form = '--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\n\x89PNG\r\n\x1a\n\r\n--x--\r\n'
  const header = { 'content-type': 'multipart/form-data; boundary=x' }
  const settle = async (mobile: string) => {
    const { data: session } = await call<Session>('POST /member/auth/register', { mobile, password: '1234' })
    const user = callerOf(app, session.accessToken)
    const { data: task } = await user('POST /tallora/task/create', { title: '旧事' })
    await user(`DELETE /tallora/task/delete?id=${task}`)
    await user('POST /tallora/task/create', { title: '事项' })
    await user('PUT /tallora/setting/update', { theme: 'dark' })
    const { data: picture } = await user<string>('POST /infra/file/upload', Buffer.from(form, 'latin1'), header)
    return { user, session, picture }
  }
  const [leaving, staying] = [await settle('18800000001'), await settle('18800000002')]
  const held = (id: unknown) => {
    const owner = ownerOf(Number(id), new Db(dataDir), 0)
    return [...kinds.values()].flatMap(kind => kind.find(owner)).length
  }
  const before = held(staying.session.userId)

  expect((await call('DELETE /member/user/delete')).code).toBe(401)
  const deleted = await leaving.user('DELETE /member/user/delete', undefined, { 'change-id': 'change_1' })
  expect(deleted.data).toBe(true)
  expect([held(leaving.session.userId), held(staying.session.userId)]).toEqual([0, before])
  expect(readdirSync(join(dataDir, 'uploads'))).toEqual([staying.picture.split('/').at(-1)])
  expect((await leaving.user('GET /member/user/get')).code).toBe(401)
  const renewal = `POST /member/auth/refresh-token?refreshToken=${leaving.session.refreshToken}`
  expect((await call(renewal)).code).toBe(401)
  expect((await call('POST /member/auth/login', { mobile: '18800000001', password: '1234' })).code).toBe(400)
  expect((await staying.user<[]>('GET /tallora/task/list')).data).toHaveLength(1)
})

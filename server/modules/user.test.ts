/*
 * Drives the account routes through a running server and then checks what remains, in its answers,
 * in the stored records and in the bytes on disk. The tests of profile changes and of deletion
 * share one server and one data folder, made at the top and removed at the end. The test of traces
 * has a folder of its own, because it closes its server, puts an older database file in place and
 * starts again.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { Session, User } from '#core/session'
import type { Fields } from '#core/value'
import { makeCopy } from '../copy'
import { Db, databaseOf } from '../database'
import { copyOf } from '../folder'
import { kinds } from '../kinds'
import { ownerOf } from '../owner'
import { callerOf, startServer } from '../testing'

/**
 * The folder is new for each run; the deletion test expects exactly one file under uploads and
 * would fail on leftovers.
 */
const dataDir = mkdtempSync(join(tmpdir(), 'user-'))
const { app, call, person } = await startServer({ dataDir })
afterAll(() => rmSync(dataDir, { recursive: true }))

// An empty message means that the change is accepted. The moon takes two UTF-16 units, so thirty
// of them have a length of 60 and still pass: the limit counts characters. Browsers read a
// backslash after the first slash as a second slash, which makes that avatar an address on another
// host.
test.each([
  [{ avatar: '/api/infra/file/0a.png' }, ''],
  [{ avatar: 'https://example.com/a.png' }, '头像不正确'],
  [{ avatar: '/\\example.com/a.png' }, '头像不正确'],
  [{ avatar: 'http:example.com/a.png' }, '头像不正确'], // elsewhere, as soon as the app comes by https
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
  // On success msg is empty and the changes are spread over the old record; otherwise the
  // expression is false, which spreads to nothing, so a refused change must leave the record as it
  // was.
  expect((await user('GET /member/user/get')).data).toEqual({ ...before, ...(!msg && changes) })
})

test('an account is deleted with all that it held, and nothing of anyone else', async () => {
  // The file starts with the signature of a PNG. The form is later encoded as latin1, so that \x89
  // stays one byte; UTF-8 would make two of it and spoil the signature.
  const form = '--x\r\nContent-Disposition: form-data; name="file"; filename="a"\r\n\r\n\x89PNG\r\n\x1a\n\r\n--x--\r\n'
  const header = { 'content-type': 'multipart/form-data; boundary=x' }
  // Registering and then logging in gives two sessions of one account, as if from two devices. One
  // task is deleted and one stays, so that the account holds both sorts when it goes.
  const openAccount = async (mobile: string) => {
    const { data: session } = await call<Session>('POST /member/auth/register', { mobile, password: '1234' })
    const { data: tablet } = await call<Session>('POST /member/auth/login', { mobile, password: '1234' })
    const user = callerOf(app, session.accessToken)
    const { data: task } = await user('POST /tallora/task/create', { title: '旧事' })
    await user(`DELETE /tallora/task/delete?id=${task}`)
    await user('POST /tallora/task/create', { title: '事项' })
    await user('PUT /tallora/setting/update', { theme: 'dark' })
    const { data: picture } = await user<string>('POST /infra/file/upload', Buffer.from(form, 'latin1'), header)
    return { user, session, tablet, picture }
  }
  const [leaving, staying] = [await openAccount('18800000001'), await openAccount('18800000002')]
  // Counts the records through a database object of its own instead of a route, so it still works
  // once the account can't sign in.
  const held = (id: unknown) => {
    const owner = ownerOf(Number(id), new Db(dataDir), 0)
    return [...kinds.values()].flatMap(kind => kind.find(owner)).length
  }
  const before = held(staying.session.userId)

  const leave = async (caller: typeof call, proof = {}) => caller('DELETE /member/user/delete', proof)
  // The refused attempts come first and the right password last: each step relies on the one
  // before having deleted nothing.
  expect((await leave(call)).code).toBe(401)
  expect((await leave(leaving.user)).msg).toBe('请输入登录密码')
  expect((await leave(leaving.user, { password: 'wrong' })).msg).toBe('密码不正确')
  expect((await leave(leaving.user, { password: '1234' })).data).toBe(true)
  expect([held(leaving.session.userId), held(staying.session.userId)]).toEqual([0, before])
  // The address of a picture ends in its file name, so the one file left must be that of the
  // account that stays.
  expect(readdirSync(join(dataDir, 'uploads'))).toEqual([staying.picture.split('/').at(-1)])
  expect((await leaving.user('GET /member/user/get')).code).toBe(401)
  // each of his devices learns that what it keeps is to go; one that the server merely doesn't know learns nothing
  const renew = async ({ refreshToken }: Session) =>
    call(`POST /member/auth/refresh-token?refreshToken=${refreshToken}`)
  for (const device of [leaving.session, leaving.tablet])
    expect(await renew(device)).toMatchObject({ code: 401, data: { isClosed: true } })
  // A token of the same form that was never given out gets the same code, but no word of a closed
  // account.
  expect(await renew({ ...leaving.session, refreshToken: 'x'.repeat(86) })).toMatchObject({ code: 401, data: null })
  expect((await call('POST /member/auth/login', { mobile: '18800000001', password: '1234' })).code).toBe(400)
  // Two tasks were made and one was deleted, which leaves one.
  expect((await staying.user<[]>('GET /tallora/task/list')).data).toHaveLength(1)
})

test('no text, number or name of who has left is in any file, nor when a copy is put back', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'leaving-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const start = () => startServer({ dataDir: folder })
  const { call, app } = await start()
  async function enter(mobile: string, nickname: string) {
    const { data } = await call<Session>('POST /member/auth/register', { mobile, password: '1234', nickname })
    return { id: data.userId, user: callerOf(app, data.accessToken), refreshToken: data.refreshToken }
  }
  const [ann, bob] = [await enter('18812345678', '安安静静'), await enter('18887654321', '波波')]
  // their records lie side by side, and move as they grow
  for (let i = 0; i < 200; i++) {
    // Her text grows by a character each round. Odd rounds rewrite it five times as long, at i = 3
    // from 6 characters to 30, and even rounds delete it, so that records both grow and vanish
    // between his.
    const content = `悄悄话${'长'.repeat(i)}`
    const { data: id } = await ann.user('POST /tallora/memo/create', { content }, { 'change-id': `${i}` })
    // His memos hold none of the words searched for below, so a hit on the whispered words can
    // only come from hers.
    await bob.user('POST /tallora/memo/create', { content: '长'.repeat(i) })
    if (i % 2) await ann.user('PUT /tallora/memo/update', { id, content: content.repeat(5) })
    else await ann.user(`DELETE /tallora/memo/delete?id=${id}`)
  }
  // what others did with her, and what strangers tried
  const { data: family } = await bob.user<Fields>('POST /tallora/family/create', { name: '家' })
  for (const route of [
    `create-invite?familyId=${family.id}&phone=18812345678`,
    `accept-invite?inviteCode=${family.inviteCode}`,
    `member-role?familyId=${family.id}&userId=${ann.id}&role=ADMIN`,
  ]) {
    // She accepts the invitation herself; he sends it and changes her role, which is the one call
    // made by PUT.
    const [who, method] = [route.startsWith('accept') ? ann : bob, route.startsWith('member') ? 'PUT' : 'POST']
    expect((await who.user(`${method} /tallora/family/${route}`, undefined, { 'change-id': route })).code).toBe(0)
  }
  await call('POST /member/auth/login', { mobile: '18812345678', password: 'wrong' })
  await call('POST /member/auth/send-sms-code', { mobile: '18812345678', scene: 1 })

  function traces() {
    // Only names with a dot are read, since readFileSync throws on a folder.
    const files = readdirSync(folder).filter(name => name.includes('.'))
    const bytes = files.map(name => readFileSync(join(folder, name), 'utf8')).join()
    return ['18812345678', '安安静静', '悄悄话', '波波'].filter(word => bytes.includes(word))
  }
  // All four words must be found first, or their absence later would prove nothing.
  expect(traces()).toHaveLength(4)
  makeCopy(folder)
  // This copy is taken while she still has her account, and is kept in memory so that the second
  // makeCopy can't alter it.
  const copy = readFileSync(copyOf(folder))
  expect((await ann.user('DELETE /member/user/delete', { password: '1234' })).code).toBe(0)
  makeCopy(folder) // the next night
  // His name must still be found, which shows that the search works and that his data stayed.
  expect(traces()).toEqual(['波波'])

  await app.close()
  // The server is closed before its database is overwritten. The old copy still holds her account,
  // so the next start has to remove it again.
  writeFileSync(databaseOf(folder), copy)
  const again = await start()
  expect(traces()).toEqual(['波波'])
  expect((await again.call('POST /member/auth/login', { mobile: '18887654321', password: '1234' })).code).toBe(0)
  const renewal = `POST /member/auth/refresh-token?refreshToken=${ann.refreshToken}`
  // Her device is told that the account is closed, although the database put back dates from
  // before she left.
  expect(await again.call(renewal)).toMatchObject({ code: 401, data: { isClosed: true } })
  await again.app.close()
})

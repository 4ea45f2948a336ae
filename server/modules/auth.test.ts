/*
 * Tests registration, sign-in, codes, renewal of sessions and the claiming of an account, nearly
 * all of it through HTTP calls to one server on a temporary directory. The server reads its time
 * from now, which the tests move instead of waiting, and writes its text messages to an outbox
 * file, from which the tests take the codes. The tests share that server, now and mobile, so each
 * begins with a fresh number and a later time. A few start a server of their own.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { type Session, smsScenes, type User } from '#core/session'
import { outboxOf } from '../member/codes'
import { type Bringer, hashPassword } from '../member/passwords'
import { callerOf, startServer } from '../testing'

const minute = 60_000
const hour = 60 * minute
let now = Date.parse('2027-01-01T00:00:00Z')
const dataDir = mkdtempSync(join(tmpdir(), 'auth-'))
const { app, call } = await startServer({ dataDir, clock: () => now, proxy: 'loopback' })
afterAll(() => rmSync(dataDir, { recursive: true }))

let mobile = '13900000000'
// Two hours outlast the one-hour limits on tries, so what one test used up doesn't reach the next.
// The number goes up by one from wherever the last test left it: 13900000000 becomes 13900000001
// for the first test.
beforeEach(() => {
  now += 2 * hour
  mobile = String(Number(mobile) + 1)
})

/**
 * These helpers read mobile when they are called, so a test that assigns mobile speaks for another
 * number from then on.
 */
const register = (password = '1234') => call<Session>('POST /member/auth/register', { mobile, password })
const login = (password: string) => call<Session>('POST /member/auth/login', { mobile, password })
const smsLogin = (code: string) => call<Session>('POST /member/auth/sms-login', { mobile, code })
const refresh = (token: string) => call<Session>(`POST /member/auth/refresh-token?refreshToken=${token}`)
const ask = (session: { data: Session }) => callerOf(app, session.data.accessToken)
/**
 * Using a session also shows the server that its tokens have arrived, which some tests below
 * depend on. So the place of this call matters, not only its result.
 */
const isIn = async (session: { data: Session }) => (await ask(session)('GET /member/user/get')).code === 0

const messages = () => readFileSync(outboxOf(dataDir), 'utf8').trim().split('\n')
/**
 * Takes the code from the newest line of the outbox, so it fits only where a message is really
 * sent. The default number replaces undefined alone: an empty string is sent as it is. The exact
 * reply also checks that the code itself isn't in the answer.
 */
async function codeFor(scene: keyof typeof smsScenes, caller = call, to: string | undefined = mobile) {
  const reply = await caller('POST /member/auth/send-sms-code', { mobile: to, scene: smsScenes[scene] })
  expect(reply).toEqual({ code: 0, msg: '', data: { outbox: 'outbox.txt' } })
  const [, code = ''] = messages()
    .at(-1)!
    .match(/验证码 (\d{6})，/)!
  return code
}
/**
 * Differs from the real code even if that happens to be 000000.
 */
const wrong = (code: string) => (code === '000000' ? '000001' : '000000')

test('a number and a password open an account; the answer is a session of that user', async () => {
  const made = await register()
  // An access token lasts two hours; tests that move the clock that far need a renewal.
  expect(made).toMatchObject({ code: 0, data: { expiresTime: now + 2 * hour } })
  expect((await ask(made)('GET /member/user/get')).data).toEqual({
    id: made.data.userId,
    mobile,
    nickname: '澄序记用户',
    avatar: '',
    gender: 0,
    email: '',
    point: 0,
    password: '******',
    sessionCount: 1,
    createTime: expect.any(String),
    pledge: expect.any(String),
  })
  expect((await login('1234')).data.userId).toBe(made.data.userId)
  expect((await call('POST /member/auth/login', { username: mobile, password: '1234' })).code).toBe(0)
  expect((await register()).msg).toBe('该手机号已注册，请直接登录')
})

test.each([
  ['register', { password: '123' }, '请输入 4-16 位密码'],
  ['register', { mobile: '12345678901', password: '1234' }, '手机号不正确'],
  ['register', { mobile: '', password: '1234' }, '请填写手机号'],
  ['register', { password: { toString: 1 } }, '请输入 4-16 位密码'],
  ['login', { password: 'wrong' }, '手机号或密码不正确'],
  ['login', { password: '' }, '请填写密码'],
  ['sms-login', { code: '123456' }, '验证码已失效，请重新获取'],
  ['send-sms-code', { scene: 3 }, '请先登录'],
  ['guest-login', {}, '暂不支持这种登录方式，请用手机号登录'],
])('%s with %j: %s', async (path, body, msg) => {
  // The body is spread last, so a row can replace the number. Nobody has registered the number of
  // these rows, so login gives an unknown number the same answer as a wrong password.
  expect(await call(`POST /member/auth/${path}`, { mobile, ...body })).toMatchObject({ msg, data: null })
})

test('too many wrong passwords close the account for an hour, but not to whoever brings a code as well', async () => {
  await register()
  const tries = await Promise.all(Array.from({ length: 12 }, () => login('wrong')))
  // Twelve tries sent at once must be counted one by one: ten are judged, two are turned away.
  expect(tries.filter(({ code }) => code === 429)).toHaveLength(2)
  expect((await login('1234')).msg).toBe('尝试次数过多，请同时输入短信验证码，或一小时后再试')

  const both = (password: string, code: string) => call('POST /member/auth/login', { mobile, password, code })
  const first = await codeFor('passwordLogin')
  // Next to the right password, wrong codes neither run into the limit nor use up the real code,
  // which is still taken below.
  for (let i = 0; i < 20; i++) expect((await both('1234', wrong(first))).msg).toBe('验证码不正确')
  expect((await smsLogin(first)).code).toBe(400) // it opens nothing by itself
  now += minute
  await codeFor('passwordLogin') // a stranger has asked for another one
  // The complaint is about the password, so the first code still counts though a newer one was
  // sent. This try has used it up, which is why the right password fails with it on the next line.
  expect((await both('wrong', first)).msg).toBe('手机号或密码不正确')
  expect((await both('1234', first)).msg).toBe('验证码已失效，请重新获取')
  now += minute
  expect((await both('1234', await codeFor('passwordLogin'))).code).toBe(0)

  now += hour
  expect((await login('1234')).code).toBe(0)
})

test('strangers keep nobody out who has signed in on his device before', async () => {
  const made = await app.inject({
    method: 'POST',
    url: '/api/member/auth/register',
    payload: { mobile, password: '1234' },
  })
  // Only the name=value part before the first semicolon goes back in a cookie header. The
  // registration uses inject directly because the cookie is in the headers of the reply.
  const cookie = String(made.headers['set-cookie']).split(';')[0]!
  const here = <T>(route: string, body: object) =>
    call<T>(`POST /member/auth/${route}`, { mobile, ...body }, { cookie })
  const code = await codeFor('smsLogin')
  for (let i = 0; i < 10; i++) await login('wrong')
  for (let i = 0; i < 10; i++) await smsLogin(wrong(code))
  // Without the cookie even the right password and the right code fail after ten wrong ones of
  // each. With it both pass, as the tries of others aren't counted against this device.
  expect([(await login('1234')).code, (await smsLogin(code)).code]).toEqual([429, 400])
  expect([(await here('login', { password: '1234' })).code, (await here('sms-login', { code })).code]).toEqual([0, 0])
  // there, too, the tries end
  for (let i = 0; i < 10; i++) await here('login', { password: 'wrong' })
  expect((await here('login', { password: '1234' })).code).toBe(429)
})

test('one address opens so many accounts an hour: the operator hears of it, and others still sign in there', async () => {
  const complaint = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => complaint.mockRestore())
  // A server of its own, with a limit of two: of four registrations from one address, two pass and
  // two get 429. Two refusals bring a single complaint, so the operator's log isn't flooded.
  const { call } = await startServer({ tries: 2 })
  const ask = (way: string) => (mobile: string) => call(`POST /member/auth/${way}`, { mobile, password: '1234' })
  const numbers = ['17000000001', '17000000002', '17000000003', '17000000004']
  const replies = await Promise.all(numbers.map(ask('register')))
  expect(replies.map(({ code }) => code)).toEqual([0, 0, 429, 429])
  expect(complaint.mock.calls).toEqual([[expect.stringMatching(/^127\.0\.0\.1 .*TRIES/)]])
  // The limit is on opening accounts; signing in to an existing one from the same address still
  // works, more than once.
  for (const _ of [1, 2]) expect((await ask('login')(numbers[0]!)).code).toBe(0)
})

test('the clock is put back an hour: codes and tries go by it, and what was used stays used', async () => {
  await register()
  const used = await codeFor('smsLogin')
  await smsLogin(used)
  for (let i = 0; i < 11; i++) await login('wrong')
  expect((await login('1234')).code).toBe(429)
  // The code and the wrong tries now carry times an hour ahead of the clock. A used code must not
  // come back to life by that, a new one must be sent despite the one-a-minute rule, and the old
  // tries must no longer shut the account.
  now -= hour
  expect((await smsLogin(used)).code).toBe(400)
  const late = await codeFor('smsLogin')
  expect((await smsLogin(late)).code).toBe(0)
  expect((await login('wrong')).msg).toBe('手机号或密码不正确')
})

test('a code works once, for its number and scene, for five minutes, one a minute', async () => {
  await register()
  // A code for another scene is refused. The next line gets a login code in the same minute, so
  // the wait of a minute is counted for each scene by itself.
  expect((await smsLogin(await codeFor('resetPassword'))).msg).toBe('验证码已失效，请重新获取')
  const code = await codeFor('smsLogin')
  expect((await call('POST /member/auth/send-sms-code', { mobile, scene: 1 })).msg).toBe(
    '验证码刚刚发过，请输入收到的那个',
  )
  // Nine wrong tries stay one below the limit of ten, after which a second code would be asked
  // for.
  for (let i = 0; i < 9; i++) expect((await smsLogin(wrong(code))).msg).toBe('验证码不正确')
  const user = ask(await smsLogin(code))
  expect((await user('GET /member/user/get')).code).toBe(0)
  expect((await smsLogin(code)).msg).toBe('验证码已失效，请重新获取')

  now += minute
  const late = await codeFor('smsLogin')
  // One millisecond past the five minutes.
  now += 5 * minute + 1
  expect((await smsLogin(late)).msg).toBe('验证码已失效，请重新获取')
})

/**
 * Made-up device cookies, so that calls can be repeated from the same device or from a different
 * one.
 */
const [his, another] = ['a', 'b'].map(letter => ({ cookie: `device=${letter.repeat(43)}` }))

test.each([
  ['sms-login', 'smsLogin'],
  ['login', 'passwordLogin'],
] as const)('whose answer to %s got lost gets in by the same code, on his device alone', async (way, scene) => {
  await register()
  const send = (code: string, device = his) =>
    call<Session>(`POST /member/auth/${way}`, { mobile, code, password: '1234' }, device)
  const over = { msg: '验证码已失效，请重新获取' }
  const code = await codeFor(scene)
  const lost = await send(code)
  expect(await send(code, another)).toMatchObject(over)
  now += 4 * minute
  const again = await send(code)
  // The repeat replaces the lost session instead of adding one. Asking with the new session proves
  // that its answer arrived, and from then on the code is spent for this device too.
  expect([await isIn(lost), await isIn(again)]).toEqual([false, true])
  expect(await send(code)).toMatchObject(over) // that answer has arrived

  const late = await codeFor(scene)
  now += 4 * minute
  await send(late)
  // The age of the code decides, not the time since its first use. Here the code is five minutes
  // old and was first used one minute ago: too late. Above, it was repeated four minutes after its
  // first use and still worked.
  now += minute
  expect(await send(late)).toMatchObject(over)
})

test('who has to ask again is told the same, and reads later that his password is gone', async () => {
  await ask(await register())('POST /tallora/task/create', { title: '旧事' })
  const code = await codeFor('smsLogin')
  const send = () => call<Session>('POST /member/auth/sms-login', { mobile, code }, his)
  const told = { isPasswordDropped: true, isUnsure: true }
  expect((await send()).data).toMatchObject(told)
  // By now the first call has already dropped the password, so the repeat must say again what the
  // lost answer said; judged afresh, there would be no password left to drop.
  const again = await send()
  expect(again.data).toMatchObject(told)
  const notices = await ask(again)('GET /tallora/notification/list')
  expect(notices.data).toMatchObject([{ title: '之前设置的密码已停用' }])
})

test('a registration whose answer got lost is made once; the same password brings a session, and isn’t guessed', async () => {
  const register = (password: string, nickname = '') =>
    call<Session>('POST /member/auth/register', { mobile, password, nickname })
  const lost = await register('1234', '小明')
  // The repeat carries another nickname, made of blanks only, an ideographic space among them. The
  // last one sent counts and blanks give the default name, so 小明 is gone at the end.
  const again = await register('1234', ' \u3000')
  expect([again.data.userId, await isIn(lost)]).toEqual([lost.data.userId, false])
  // The reply to a wrong password is the same each time and doesn't show that a guess was counted.
  // After ten of them even the right password no longer brings a session.
  for (let i = 0; i < 10; i++) expect((await register('wrong')).msg).toBe('该手机号已注册，请直接登录')
  expect((await register('1234')).code).toBe(400)
  const { data } = await ask(again)<User>('GET /member/user/get')
  expect(data).toMatchObject({ nickname: '澄序记用户', sessionCount: 1 })
})

test.each([
  ['sms-login', 'smsLogin', 'POST /member/auth/sms-login'],
  ['reset-password', 'resetPassword', 'PUT /member/user/reset-password'],
] as const)('wrong codes shut nobody out: after ten of them %s takes a second one', async (_, scene, route) => {
  await register()
  const stranger = await codeFor('smsLogin')
  for (let i = 0; i < 12; i++) await smsLogin(wrong(stranger))

  // For sms-login the code that the stranger asked for is used, since a second one for the same
  // scene would be refused within the minute.
  const code = scene === 'smsLogin' ? stranger : await codeFor(scene)
  const send = (code: string, secondCode = '') => call(route, { mobile, code, secondCode, password: 'abcd' })
  const lacking = { code: 400, data: { lacks: 'secondCode' } }
  const sent = messages().length
  // The right code alone is answered with what is lacking, and a second code is sent. Asking twice
  // sends one message, not two.
  expect([await send(code), await send(code)]).toMatchObject([lacking, lacking])
  expect(messages()).toHaveLength(sent + 1)
  const [, second = ''] = messages()
    .at(-1)!
    .match(/验证码 (\d{6})，用于确认是你本人/)!
  // Each refusal names the code that is wrong and uses up neither, so the right pair still works
  // afterwards, once.
  expect((await send(wrong(code), second)).msg).toBe('验证码不正确')
  expect((await send(code, wrong(second))).msg).toBe('第二个验证码不正确')
  expect((await send(code, second)).code).toBe(0)
  expect((await send(code, second)).code).toBe(400)

  now += hour
  expect((await smsLogin(await codeFor('smsLogin'))).code).toBe(0)
})

test('who knows one code only guesses the second one ten times', async () => {
  const code = await codeFor('smsLogin')
  for (let i = 0; i < 10; i++) await smsLogin(wrong(code))
  const both = (secondCode: string) => call('POST /member/auth/sms-login', { mobile, code, secondCode })
  // The right code after ten wrong ones makes the server send the second code, which is read from
  // the outbox next.
  await smsLogin(code)
  const [, second = ''] = messages()
    .at(-1)!
    .match(/验证码 (\d{6})，/)!
  for (let i = 0; i < 10; i++) await both(wrong(second))
  expect((await both(second)).code).toBe(429)
  // The first code is a minute old and still valid. The reply asks for a second code again: the
  // guessed one no longer counts.
  now += minute
  expect(await both(second)).toMatchObject({ code: 400, data: { lacks: 'secondCode' } })
})

test('calls are counted by the network that they come from, and all addresses of a phone are one', async () => {
  const send = async (address: string, i: number) => {
    const number = String(18_600_000_000 + i)
    // Each call has its own number, so no limit on a single number interferes. These numbers have
    // no account, so nothing is sent, yet the calls are counted.
    const body = { mobile: number, scene: smsScenes.resetPassword }
    return (await call('POST /member/auth/send-sms-code', body, { 'x-forwarded-for': address })).code
  }
  // These addresses share their first four groups, the /64 that a phone usually gets as a whole.
  // The 101st call has a quite different second half and is still refused, while the other
  // networks below are counted apart.
  for (let i = 0; i < 100; i++) expect(await send(`2001:db8:1:2::${i}`, i)).toBe(0)
  expect(await send('2001:db8:1:2:3:4:5:6', 100)).toBe(429)
  for (const [i, address] of ['2001:db8:1:3::1', '203.0.113.5', '::ffff:203.0.113.6'].entries())
    expect(await send(address, 200 + i)).toBe(0)
})

test('a code outlives a restart, also where the number got its first one days ago', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'auth-'))
  const start = () => startServer({ dataDir, clock: () => now })
  const first = await start()
  const send = () => first.call('POST /member/auth/send-sms-code', { mobile, scene: smsScenes.smsLogin })
  await send()
  // Three days lie between the two codes, so what the server kept about the first must not make it
  // forget the second on restart.
  now += 72 * hour
  await send()
  await first.app.close()
  // Picks the last code in the file: the s flag lets the lookahead cross lines, and it rejects a
  // code that is followed by another 验证码.
  const [, code] = readFileSync(outboxOf(dataDir), 'utf8').match(/(\d{6})，(?!.*验证码)/s) ?? []
  const restarted = await start()
  expect((await restarted.call('POST /member/auth/sms-login', { mobile, code })).code).toBe(0)
  await restarted.app.close()
  rmSync(dataDir, { recursive: true })
})

test('while strangers sign in, the app can still be read, and who was here before comes first', async () => {
  let hashed = 0
  const hash = (who: Bringer) => hashPassword(who, '1234').then(() => hashed++)
  const strangers = Array.from({ length: 12 }, (_, i) => hash({ address: `10.0.0.${i}` }))
  // Reading a file needs a thread of the same Node pool that asynchronous hashing uses. If the
  // hashes took all the threads, this read would have to wait for them.
  await readFile(import.meta.filename)
  expect(hashed).toBeLessThan(4) // four threads would have done four before they read
  const before = hashed
  await hash({ address: '10.0.0.99', own: 'his device' })
  // The difference includes his own hash, so at most three strangers were finished before him
  // although more were waiting.
  expect(hashed - before).toBeLessThan(5)
  await Promise.all(strangers)
})

test('the first sign-in by code takes the number back from whoever registered it', async () => {
  const stranger = await register()
  const owner = await smsLogin(await codeFor('smsLogin'))
  expect(owner.data).toMatchObject({ userId: stranger.data.userId, isPasswordDropped: true })
  expect(await isIn(stranger)).toBe(false)
  // Ending the access token isn't enough: the refresh token and the password must fail as well, or
  // the stranger could return.
  expect((await refresh(stranger.data.refreshToken)).code).toBe(401)
  expect((await login('1234')).code).toBe(400)
  // from now on the account is his own: a second device ends nothing
  now += minute
  // The number is proven by now, so this sign-in drops no password and leaves the first session
  // alive.
  expect((await smsLogin(await codeFor('smsLogin'))).data).not.toHaveProperty('isPasswordDropped')
  expect(await isIn(owner)).toBe(true)
})

describe('a stranger has used the number for months before its owner first proves that it is his', () => {
  const said = { mobile: '13900000000', name: '陌生人', areaName: '上海市', detailAddress: '一号' }
  // Leaves an account in the undecided state. A friend shares a family with the stranger, who adds
  // an address and a task; then the owner of the number signs in by code and gets that same
  // account. Each test decides the question by claim.
  async function begin() {
    const friend = ask(await register())
    mobile = String(Number(mobile) + 500)
    const stranger = await register()
    const [family] = [
      (await ask(stranger)<{ id: number; inviteCode: string }>('POST /tallora/family/create', { name: '他们' })).data,
    ]
    await friend(`POST /tallora/family/accept-invite?inviteCode=${family.inviteCode}`)
    await ask(stranger)('POST /member/address/create', said)
    await ask(stranger)('POST /tallora/task/create', { title: '旧事', familyId: family.id })
    const seen = async (user: typeof friend) =>
      (await user<unknown[]>(`GET /tallora/task/list?familyId=${family.id}`)).data.length
    expect(await seen(friend)).toBe(1)
    const owner = await smsLogin(await codeFor('smsLogin'))
    expect(owner.data).toMatchObject({ userId: stranger.data.userId, isUnsure: true })
    // Until it is decided, the shared task is hidden from both sides: the friend sees nothing of
    // this account, and the owner nothing of the stranger's family. He is told only what there is.
    expect([await seen(friend), await seen(ask(owner))]).toEqual([0, 0])
    expect((await ask(owner)('GET /tallora/family/list')).data).toEqual([])
    expect((await ask(owner)('GET /member/user/contents')).data).toEqual(['1个事项', '1个收货地址', '家庭“他们”'])
    return {
      friend,
      owner,
      seen,
      claim: (isMine?: boolean) => ask(owner)<Session>('POST /member/user/claim', { isMine }),
    }
  }

  test('it is his: all goes on', async () => {
    const { friend, owner, seen, claim } = await begin()
    // A claim without an answer is refused rather than taken as a no, which would delete
    // everything.
    expect((await claim()).code).toBe(400)
    expect((await claim(true)).code).toBe(0)
    expect([await seen(friend), await isIn(owner)]).toEqual([1, true])
    expect((await ask(owner)('GET /member/user/get')).data).not.toHaveProperty('isUnsure')
    // The decision is final: a late no must not wipe an account that was already confirmed.
    expect((await claim(false)).msg).toBe('这个账号已经确认过了')
  })

  test('it isn’t: all of it goes, and he begins with an account of his own', async () => {
    const { friend, owner, seen, claim } = await begin()
    const begun = await claim(false)
    // A no gives the number to a new account with a new id and no password. The session that asked
    // ends, so the client has to go on with the tokens from this answer.
    expect(begun.data.userId).not.toBe(owner.data.userId)
    expect([await isIn(begun), await isIn(owner), await seen(friend)]).toEqual([true, false, 0])
    expect((await ask(begun)<User>('GET /member/user/get')).data).toMatchObject({ mobile, password: '' })
    for (const list of ['GET /tallora/task/list', 'GET /member/address/list', 'GET /tallora/family/list'])
      expect((await ask(begun)(list)).data).toEqual([])
    now += minute
    expect((await smsLogin(await codeFor('smsLogin'))).data.userId).toBe(begun.data.userId)
  })
})

test('he is told, too, what a stranger has said to everybody, and who earns by him; others read it once it is his', async () => {
  const friend = await register()
  await ask(friend)('PUT /member/user/update', { nickname: '小红' })
  mobile = String(Number(mobile) + 500)
  const stranger = ask(await register())
  await stranger('PUT /trade/brokerage-user/bind', { bindUserId: friend.data.userId })
  await stranger('POST /tallora/community/forum/create', { title: '大家好' })
  const { data: workspaceId } = await stranger<number>('POST /tallora/workspace/create', {
    name: '旅行',
    isPublic: true,
  })
  const owner = await smsLogin(await codeFor('smsLogin'))
  const contents = ['1个工作空间', '1个帖子', '推广人“小红”']
  expect((await ask(owner)('GET /member/user/contents')).data).toEqual(contents)

  // What the owner adds before he has decided is held back as well: the friend sees neither the
  // page nor the post until the claim.
  await ask(owner)('POST /tallora/page/create', { workspaceId, title: '第一天' })
  const seen = async () => {
    const lists = ['community/forum/list', `page/list-by-workspace?workspaceId=${workspaceId}`]
    return Promise.all(lists.map(async list => (await ask(friend)<unknown[]>(`GET /tallora/${list}`)).data.length))
  }
  // The exact counts need a forum in which no other test has posted, as they share one server.
  expect(await seen()).toEqual([0, 0])
  await ask(owner)('POST /member/user/claim', { isMine: true })
  expect(await seen()).toEqual([1, 1])
})

test.each([
  ['PUT /tallora/setting/update', { privacyMode: true, privacyConfig: '{"enabled":true}' }, ['隐私密码', '隐私设置']],
  ['PUT /member/user/update', { nickname: '小明', email: 'a@b.cn', gender: 1 }, ['昵称“小明”', '邮箱“a@b.cn”', '性别']],
])('he is asked also where a stranger has left only settings: %s', async (route, left, contents) => {
  const stranger = ask(await register())
  await stranger('GET /tallora/setting/get')
  await stranger(route, left)
  const owner = await smsLogin(await codeFor('smsLogin'))
  expect(owner.data).toMatchObject({ isUnsure: true })
  expect((await ask(owner)('GET /member/user/contents')).data).toEqual(contents)
  const begun = await ask(owner)<Session>('POST /member/user/claim', { isMine: false })
  // After a no the new account has default settings, so a stranger's lock can't shut the owner
  // out.
  const { data } = await ask(begun)<object>('GET /tallora/setting/get')
  expect(data).toMatchObject({ privacyMode: false, privacyConfig: '{}' })
})

test('nobody is asked whose an account is that is empty, or that he has used on this device before', async () => {
  await register()
  // The code drops the password here too, but there is nothing in the account to ask about.
  expect((await smsLogin(await codeFor('smsLogin'))).data).not.toHaveProperty('isUnsure')
  mobile = String(Number(mobile) + 500)
  const made = await app.inject({
    method: 'POST',
    url: '/api/member/auth/register',
    payload: { mobile, password: '1234' },
  })
  await ask(made.json())('POST /tallora/task/create', { title: '买菜' })
  const cookie = String(made.headers['set-cookie']).split(';')[0]!
  const body = { mobile, code: await codeFor('smsLogin') }
  // The cookie from the registration shows that the same device made the account, so its content
  // raises no question.
  const { data } = await call('POST /member/auth/sms-login', body, { cookie })
  expect(data).not.toHaveProperty('isUnsure')
})

test('a new password for a number that nobody had proven asks whose the account is, too', async () => {
  await ask(await register())('POST /tallora/task/create', { title: '买菜' })
  // The reset proves the number just as a sign-in by code does. The question then stays with the
  // account and shows in its data after an ordinary login by password.
  await call('PUT /member/user/reset-password', { mobile, code: await codeFor('resetPassword'), password: 'abcd' })
  expect((await ask(await login('abcd'))('GET /member/user/get')).data).toMatchObject({ isUnsure: true })
})

test('a session is renewed; until the new tokens are seen to have arrived, the old one brings them again', async () => {
  const first = await register()
  now += 2 * hour
  expect(await isIn(first)).toBe(false)
  await refresh(first.data.refreshToken) // this answer gets lost
  now += hour
  // The old refresh token still works an hour after its first use, since none of the new tokens
  // has been seen. Both calls get equal tokens, so two tabs that renew together don't push each
  // other out.
  const second = await refresh(first.data.refreshToken)
  const otherTab = await refresh(first.data.refreshToken)
  expect(otherTab).toEqual(second)
  expect(await isIn(second)).toBe(true)
  // isIn has just shown that the new tokens arrived, so the old one brings nothing more. So soon
  // afterwards it is only turned away, and the session lives on.
  expect((await refresh(first.data.refreshToken)).code).toBe(429) // a third one, a moment too late
  expect(await isIn(second)).toBe(true)
  expect(await refresh(second.data.refreshToken)).toEqual(second) // it is new enough

  now += hour
  const third = await refresh(second.data.refreshToken)
  // Logging out with the tokens from before the renewal must end the renewed ones too, as a client
  // that lost the answer has no others.
  await ask(second)('POST /member/auth/logout') // its answer was lost, too
  expect([await isIn(third), (await refresh(third.data.refreshToken)).code]).toEqual([false, 401])
  expect((await call('POST /member/auth/logout')).code).toBe(0)
})

test('a refresh token that was used by two ends the session, whoever came first', async () => {
  const [copied, elsewhere] = [await register(), await login('1234')]
  now += 2 * hour
  const renewed = await refresh(copied.data.refreshToken)
  expect(await isIn(renewed)).toBe(true)
  // Right after the arrival, a late use of the old token gets 429 and harms nothing, as in the
  // test above. After 31 seconds it counts as use by a second party and ends the session with its
  // renewed tokens, while the other sign-in stays.
  now += 31_000
  expect(await refresh(copied.data.refreshToken)).toMatchObject({ code: 401, msg: '登录已过期，请重新登录' })
  expect([await isIn(renewed), (await refresh(renewed.data.refreshToken)).code]).toEqual([false, 401])
  expect((await refresh(elsewhere.data.refreshToken)).code).toBe(0)
})

test('a user is told on how many devices he is signed in: renewals and expired sign-ins are none', async () => {
  const devices = async (session: { data: Session }) =>
    (await ask(session)<User>('GET /member/user/get')).data.sessionCount
  const phone = await register()
  const tablet = await login('1234')
  expect(await devices(await refresh(phone.data.refreshToken))).toBe(2)
  now += 29 * 24 * hour
  expect(await devices(await refresh(tablet.data.refreshToken))).toBe(2)
  // On day 31 the phone, last renewed on day 0, has expired. The tablet was renewed on day 29 and
  // still counts, and with this new login that makes two.
  now += 2 * 24 * hour
  expect(await devices(await login('1234'))).toBe(2)
})

test('a new password ends all sessions and their copies; he who sets it gets new tokens', async () => {
  const [here, elsewhere] = [await register(), await login('1234')]
  // Signed in, he leaves the number empty; the code goes to the number of his account.
  const code = await codeFor('changePassword', ask(here), '')
  const change = { mobile: '', code, password: 'abcd' }
  const changed = await ask(here)<Session>('PUT /member/user/update-password', change, { 'change-id': 'change_1' })
  expect([await isIn(changed), await isIn(here), await isIn(elsewhere)]).toEqual([true, false, false])
  expect((await refresh(here.data.refreshToken)).code).toBe(401)

  const body = { mobile, code: await codeFor('resetPassword'), password: 'efgh' }
  // Unlike the change above, a reset answers with true and no tokens, so even the session that was
  // just renewed by the change ends, and he has to log in.
  expect((await call('PUT /member/user/reset-password', body)).data).toBe(true)
  expect(await isIn(changed)).toBe(false)
  expect([(await login('abcd')).code, (await login('efgh')).code]).toEqual([400, 0])
})

test('a code sent to the user’s own number takes off the lock whose passcode he forgot, and leaves all else', async () => {
  const user = ask(await register())
  const lock = { enabled: true, passcodeHash: '0a1b2c3d', autoLockSeconds: 300, periodRecord: { defaultFlow: 2 } }
  await user('PUT /tallora/setting/update', { privacyMode: true, privacyConfig: JSON.stringify(lock) })
  const theirs = await codeFor('smsLogin') // a stranger's wrong tries are none of his
  for (let i = 0; i < 12; i++) await smsLogin(wrong(theirs))
  // The number given here is ignored: the message goes to the account's own number. Otherwise
  // whoever holds the unlocked phone could have the code sent to himself.
  const code = await codeFor('resetPasscode', user, '18800000777')
  expect(messages().at(-1)).toContain(mobile)
  const reset = async (code: string) => (await user('PUT /tallora/setting/reset-passcode', { code })).msg
  expect([await reset(wrong(code)), await reset(code), await reset(code)]).toEqual([
    '验证码不正确',
    '',
    '验证码已失效，请重新获取',
  ])
  const { data } = await user<Record<string, unknown>>('GET /tallora/setting/get')
  expect(data.privacyMode).toBe(false)
  // Only the switch and the passcode are cleared. The other settings kept in the same JSON, such
  // as periodRecord, must survive.
  expect(JSON.parse(String(data.privacyConfig))).toMatchObject({ ...lock, enabled: false, passcodeHash: '' })
})

test('whether a number has an account stays unsaid when its password is to be reset', async () => {
  const before = messages().length
  // codeFor would not do here: no message is written, so it would take an older code from the
  // outbox. The reply is the same as for a number with an account.
  const reply = await call('POST /member/auth/send-sms-code', { mobile, scene: smsScenes.resetPassword })
  expect(reply).toEqual({ code: 0, msg: '', data: { outbox: 'outbox.txt' } })
  expect(messages()).toHaveLength(before)
})

test('a new number takes its code, and the password or a code to the old number', async () => {
  const taken = mobile
  await register()
  mobile = '18800000001'
  const mine = ask(await register())
  // Each try names another number, because a second code for the same one would be refused within
  // the minute.
  const change = async (to: string, proof: object) =>
    (
      await mine('PUT /member/user/update-mobile', {
        mobile: to,
        code: await codeFor('changeMobile', mine, to),
        ...proof,
      })
    ).msg
  const password = '1234'
  expect(await change('18800000900', {})).toBe('请输入登录密码，或发到原手机号的验证码')
  expect(await change('18800000901', { password: 'wrong' })).toBe('密码不正确')
  expect(await change('18800000902', { ownCode: '000000' })).toBe('原手机号的验证码已失效，请重新获取')
  // That the number is taken is said only to someone who has given its code and his password.
  expect(await change(taken, { password })).toBe('该手机号已被其他账号使用')
  expect(await change('18800000903', { password })).toBe('')
  // mobile still holds the number he registered with, but the code goes to the one that the
  // account has now.
  const ownCode = await codeFor('leaveMobile', mine)
  expect(messages().at(-1)).toContain('18800000903')
  expect(await change('18800000904', { ownCode })).toBe('')

  // Only the nickname is taken over. Number, points and password can't be changed by this route,
  // though the body names them.
  await mine('PUT /member/user/update', { nickname: '小明', mobile: taken, point: 5, password: 'x' })
  const { data } = await mine<User>('GET /member/user/get')
  expect(data).toMatchObject({ nickname: '小明', mobile: '18800000904', point: 0, password: '******' })
})

test('neither the database nor the log holds a secret', async () => {
  const { data } = await register('geheim99')
  const code = await codeFor('resetPassword')
  // the app gives an id to every write, and renews a session before it ends
  const renewal = `POST /member/auth/refresh-token?refreshToken=${data.refreshToken}`
  const { data: next } = await callerOf(app, data.accessToken)<Session>(renewal, undefined, { 'change-id': 'change_1' })
  // Recent writes may be in the write-ahead log only, so both files are searched. latin1 turns
  // each byte into one character, so plain text is found even between binary data.
  const kept = ['tallora.db', 'tallora.db-wal'].map(name => readFileSync(join(dataDir, name), 'latin1')).join()
  for (const secret of ['geheim99', data.accessToken, data.refreshToken, next.accessToken, next.refreshToken, code])
    expect(kept.includes(secret)).toBe(false)
})

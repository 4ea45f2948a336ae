/*
 * Runs a real server on one data directory through four starts: with a key of its own making,
 * twice without the right one, and at last with the first key again. The account, the records and
 * the key file pass from start to start through that directory, so the order of the steps matters.
 * In between, the database files are searched for the plain texts.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { limitTexts } from '#core/limits'
import type { Session } from '#core/session'
import { day, limited } from './fields'
import { records } from './records'
import { routes } from './routes'
import { callerOf, sampleKind, startServer } from './testing'

const secrets = records(
  sampleKind('secret'),
  { title: limited(limitTexts('secret', { title: { name: '标题', longest: 20 } }).title), day },
  { encrypted: '秘密', filters: ['day'], offline: true },
)
const modules = [
  (await import('./modules/auth')).default,
  routes('/secret', secrets.crud, {
    'PUT /tell': { run: ({ user }) => secrets.update(user, secrets.own(user).id, { title: '大声说' }) },
  }),
]

test('encrypted records, and answers that tell of them, need their key', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'vault-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  vi.spyOn(console, 'error').mockReturnValue()
  const account = { mobile: '13800000001', password: '1234' }
  async function open(settings = {}) {
    const { app } = await startServer({ dataDir, modules, ...settings })
    // Has to be looked up before the next line writes the marker: the first start registers the
    // account, later ones log in.
    const isNew = !readdirSync(dataDir).includes('known')
    writeFileSync(join(dataDir, 'known'), '')
    const { data } = await callerOf(app)<Session>(`POST /member/auth/${isNew ? 'register' : 'login'}`, account)
    return { app, user: callerOf(app, data.accessToken) }
  }

  const first = await open()
  const { data: id } = await first.user('POST /secret/create', { title: '悄悄话', day: '2026-11-03' })
  // The same `change-id` each time, so a repeated call must get the first answer again, word for
  // word.
  const ask = (user = first.user) => user('PUT /secret/tell', undefined, { 'change-id': 'a' })
  const told = await ask()
  expect(told).toMatchObject({ code: 0, data: { title: '大声说' } })
  expect(await ask()).toEqual(told)
  expect((await first.user('GET /secret/list?day=2026-11-03')).data).toMatchObject([{ title: '大声说' }])
  expect((await first.user('GET /secret/list?day=2026-11-04')).data).toEqual([])
  // a text that was written elsewhere brings a deleted record back
  await first.user(`DELETE /secret/delete?id=${id}`)
  // Only the title is sent; that the day is there again shows that the rest came from the deleted
  // record.
  await first.user('PUT /secret/update', { id, title: '还在' })
  expect((await first.user('GET /secret/list')).data).toMatchObject([{ title: '还在', day: '2026-11-03' }])
  // By prefix, because SQLite may keep fresh writes in files beside the main one.
  const files = readdirSync(dataDir).filter(name => name.startsWith('tallora.db'))
  const onDisk = files.map(name => readFileSync(join(dataDir, name), 'utf8')).join()
  for (const secret of ['悄悄话', '大声说', '还在', '2026-11']) expect(onDisk).not.toContain(secret)
  await first.app.close()

  const keyFile = join(dataDir, 'records.key')
  expect(statSync(keyFile).mode & 0o777).toBe(0o600)
  // Read before the file goes, since the last start needs it.
  const key = readFileSync(keyFile, 'utf8')
  const refused = { code: 503, msg: '服务器缺少正确的密钥，无法读写加密的记录' }
  rmSync(keyFile)
  // The proof in the database outlives the key file: no new key is made, and one that doesn't
  // match is refused for reading and writing alike.
  for (const recordKey of ['', 'another']) {
    const { app, user } = await open({ recordKey })
    expect(await user('GET /secret/list')).toMatchObject(refused)
    expect(await user('POST /secret/create', { title: '新的' })).toMatchObject(refused)
    await app.close()
  }
  const last = await open({ recordKey: key })
  expect((await last.user('GET /secret/list')).data).toMatchObject([{ title: '还在' }])
  // The kept answer is readable again, and still the old one, though the title has changed since.
  expect(await ask(last.user)).toEqual(told)
})

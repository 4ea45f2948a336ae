/*
 * Checks what happens to encrypted records when the key file is lost, replaced and found again,
 * with real servers on temporary folders. The first test is one story: each stretch builds on the
 * files that the one before left behind, so its steps can't be reordered. The second makes sure
 * that files made by root belong to the owner of the folder.
 */
import { chownSync, mkdtempSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Session } from '#core/session'
import { createServer } from './app'
import { makeCopy } from './copy'
import { copyOf } from './folder'
import { renewKey } from './newKey'
import { callerOf } from './testing'

test('what a lost key had locked is kept until the key is found', async () => {
  const complaint = vi.spyOn(console, 'error').mockReturnValue()
  const dataDir = mkdtempSync(join(tmpdir(), 'key-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  let token = ''
  // Runs a server on the same folder for one stretch of work. The account is registered the first
  // time only, and its token is kept for later starts. The server is closed even if the work
  // fails, as a new key can't be made while it uses the folder.
  async function during(work: (user: ReturnType<typeof callerOf>) => Promise<unknown>) {
    const app = await createServer({ dataDir })
    const account = { mobile: '13800000001', password: '1234' }
    token ||= (await callerOf(app)<Session>('POST /member/auth/register', account)).data.accessToken
    await work(callerOf(app, token)).finally(() => app.close())
  }
  const periods = { startDate: '2026-11-03', notes: '很累' }
  await during(async user => {
    await user('POST /tallora/period/create', periods)
    const { data: id } = await user('POST /tallora/period/create', { startDate: '2026-10-03' })
    await user(`DELETE /tallora/period/delete?id=${id}`)
    // With its key in place `renewKey` just reads, so it may run beside the server.
    expect(renewKey(dataDir)).toEqual(['密钥没有问题，也没有缺少的记录。'])
  })

  // The key is moved, not deleted: the end of the story needs it.
  const [key, found] = [join(dataDir, 'records.key'), join(dataDir, 'found.key')]
  renameSync(key, found)
  await during(async user => {
    expect((await user('GET /tallora/period/list')).code).toBe(503) // devices keep what they have, and try again
    expect((await user('GET /tallora/trash')).data).toMatchObject([{ dataTitle: '生理期记录' }])
    expect(() => renewKey(dataDir)).toThrow('正被另一个澄序记服务器使用')
  })
  // Several requests failed for want of the key, or a start did, yet there is one complaint in
  // all.
  expect(complaint.mock.calls).toEqual([[expect.stringContaining('npm run new-key')]])

  renewKey(dataDir)
  // Two periods were created, but one lay in the trash, so one row was put aside and counts.
  const missing = ['还缺 1 个人的 1 条生理期记录：没有手机交还过。']
  await during(async user => {
    expect((await user('GET /tallora/period/list')).data).toEqual([])
    await user('POST /tallora/period/create', { startDate: '2026-12-01' })
    expect((await user('GET /tallora/trash')).data).toEqual([])
    expect(renewKey(dataDir)).toEqual(missing)
  })
  // The file now holds the new key, whose proof stands at none of the rows put aside.
  expect(renewKey(dataDir, '', key)).toEqual(['这把密钥没有锁住任何记录。'])
  expect(readFileSync(key, 'utf8')).not.toBe(readFileSync(found, 'utf8'))
  renewKey(dataDir, '', found)
  await during(async user => {
    // The old record comes back beside the one written under the new key.
    expect((await user('GET /tallora/period/list')).data).toMatchObject([{ startDate: '2026-12-01' }, periods])
  })
})

// Only root may give files away. Where `getuid` doesn't exist, as on Windows, the test is skipped.
test.runIf(process.getuid?.() === 0)(
  'root begins with a new key, asks at once what is missing and makes a copy: the server can go on with the files',
  async () => {
    const dataDir = mkdtempSync(join(tmpdir(), 'key-'))
    onTestFinished(() => rmSync(dataDir, { recursive: true }))
    await (await createServer({ dataDir })).close()
    const key = join(dataDir, 'records.key')
    rmSync(key)
    chownSync(dataDir, 1, 1)
    renewKey(dataDir)
    renewKey(dataDir)
    makeCopy(dataDir)
    // Were these left to root, a server running as user 1 might not be able to open them.
    for (const file of [key, `${copyOf(dataDir)}.lock`]) expect(statSync(file).uid).toBe(1)
  },
)

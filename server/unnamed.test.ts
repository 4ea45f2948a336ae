/*
 * Follows five uploaded files through two months of a movable clock. A diary entry names two of
 * them, an avatar one, and two start unnamed. Each `pass` moves the clock, tidies the trash and
 * then runs the pieces of `dropUnnamed`, so the order and lengths of the passes are what is
 * tested.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { User } from '#core/session'
import { Db } from './database'
import { kinds } from './kinds'
import { ownerOf } from './owner'
import { startServer } from './testing'
import { dropUnnamed } from './unnamed'

const day = 86_400_000
const header = { 'content-type': 'multipart/form-data; boundary=xx' }
const form = '--xx\r\nContent-Disposition: form-data; name="file"; filename="a.gif"\r\n\r\nGIF89a\r\n--xx--\r\n'

test('a file goes thirty days after the last record that named it, and not while anything names it', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'unnamed-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true }))
  let now = Date.parse('2027-02-01T08:00:00+08:00')
  const user = await (await startServer({ dataDir, clock: () => now })).person()
  const { id } = (await user<User>('GET /member/user/get')).data
  // Made afresh at each call, since `now` moves; `db` is only opened further down, so it can't be
  // called before that.
  const owner = () => ownerOf(Number(id), db, now)
  const upload = async () => (await user<string>('POST /infra/file/upload', Buffer.from(form), header)).data
  const [picture = '', sound = '', face = '', unsaved = '', late = ''] = await Promise.all([1, 2, 3, 4, 5].map(upload))
  const there = () =>
    Object.entries({ picture, sound, face, unsaved, late })
      .filter(([, address]) => existsSync(join(dataDir, 'uploads', address.split('/').at(-1)!)))
      .map(([name]) => name)
  const voiceMemos = [{ id: '1', path: sound, duration: 1, transcription: '', createTime: '' }]
  const { data: diary } = await user<number>('POST /tallora/diary/create', {
    imageUrls: `/a.png,${picture}`,
    voiceMemos,
  })
  await user('PUT /member/user/update', { avatar: face })

  const db = new Db(dataDir)
  onTestFinished(() => db.close())
  /** Answers how many pieces it was done in. */
  function pass(days: number, run = (piece: () => void, _i: number) => piece()) {
    now += days * day
    // Goes first, so that an entry the trash forgets today no longer names its files in the pieces
    // below.
    kinds.get('trash')!.tidy(db, now)
    let count = 0
    for (const piece of dropUnnamed(ownerOf(0, db, now))) db.transaction(() => run(piece, count++))
    return count
  }
  pass(0)
  const pieces = pass(29)
  expect(there()).toHaveLength(5)
  pass(1, (piece, i) => i !== 1 && piece()) // one that fails: nobody knows what stands there
  expect(there()).toHaveLength(5)
  // On day 31 all pieces run, so `unsaved` goes. `late` is named just before the last piece, after
  // the earlier ones have run, and must still be kept.
  pass(1, (piece, i) => {
    if (i === pieces - 1) kinds.get('diary')!.create(owner(), { imageUrls: late })
    piece()
  })
  expect(there()).toEqual(['picture', 'sound', 'face', 'late'])

  kinds.get('diary')!.remove(owner(), diary)
  pass(29)
  pass(3) // the trash has forgotten the entry
  // The thirty days count from the pass in which the trash forgot the entry, not from its removal:
  // after 29 both files remain, after one more they go.
  pass(29)
  expect(there()).toHaveLength(4)
  pass(1)
  expect(there()).toEqual(['face', 'late'])
})

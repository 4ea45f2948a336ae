/*
 * Runs the real file functions over a Map that plays the browser's file store and a mocked upload
 * call. A kept file gets a name, a change names it, the upload gives it an address, and the
 * address then stands in the data that is sent. The names and addresses that the module has
 * learned outlive a single test, so each test works with file names of its own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { QueuedChange } from '#core/change'
import { userChanged } from '@/marlo/seams'
import { storage } from '@/phone/storage'
import { fileUrl, keepFile, uploadFiles, withAddresses } from './files'

/**
 * vitest moves the vi.mock calls above the imports, so what their factories use has to be hoisted
 * too.
 */
const kept = vi.hoisted(() => new Map<string, unknown>())
const sendFile = vi.hoisted(() => vi.fn())
const toast = vi.hoisted(() => vi.fn())
vi.mock('@/phone/feedback', () => ({ toast }))
vi.mock('@/marlo/request/direct', () => ({ sendFile }))
vi.mock('@/marlo/session/session', () => ({ signedInUser: () => 1, lastUser: () => 1 }))
// A path stands for its own content here, so 'blob:1' can be followed through store, upload and
// display.
vi.mock('@/phone/files', () => ({ openFile: async (path: string) => path, pathOf: (content: string) => content }))
vi.mock('@/phone/kept-files', () => ({
  keptFiles: {
    set: async (name: string, content: unknown) => {
      // Only writing fails: that is the step at which keepFile turns to uploading at once.
      if (trouble) throw trouble
      kept.set(name, content)
    },
    get: async (name: string) => kept.get(name),
    remove: async (name: string) => kept.delete(name),
    size: async () => 0,
    names: async (prefix: string) => [...kept.keys()].filter(name => name.startsWith(prefix)),
    clear: async (prefix: string) => [...kept.keys()].forEach(name => name.startsWith(prefix) && kept.delete(name)),
  },
}))

/** Why the browser keeps nothing. */
let trouble: Error | undefined
const changeOf = (...files: (string | undefined)[]) =>
  ({ userId: 1, dataType: 'diary', data: { imageUrls: files.join() } }) as unknown as QueuedChange
const sentOf = ({ dataType, data }: QueuedChange) => withAddresses(dataType, data)
const taken = { code: 0, msg: '', data: '/a.png' }
const address = '/api/infra/file/b.png'
beforeEach(() => {
  kept.clear()
  trouble = undefined
  // Without a line by default: the upload that keepFile starts by itself fails too, and the file
  // stays to be uploaded.
  sendFile.mockReset().mockRejectedValue(new TypeError('Failed to fetch'))
})

test('a change waits for its files, and each is sent once, whichever changes name it', async () => {
  const change = changeOf(await keepFile('blob:1', 'diary'), '/b.png')
  expect(await uploadFiles(change)).toBe(false)
  // User 1 is signed in, so a change of user 2 is held back before anything is sent.
  expect(await uploadFiles({ ...change, userId: 2 })).toBe(false)

  sendFile.mockClear().mockResolvedValue(taken)
  // The two calls share one running upload; the third, below, finds the address known already.
  // That makes one call in all.
  const replies = await Promise.all([uploadFiles(change), uploadFiles(change)])
  expect(replies).toMatchObject([{ code: 0 }, { code: 0 }])
  expect(await uploadFiles(change)).toMatchObject({ code: 0 })
  expect(sentOf(change)).toEqual({ imageUrls: '/a.png,/b.png' })
  expect(sendFile).toHaveBeenCalledTimes(1)
})

test('what was sent is still here, and goes up again from a form that was left for a month', async () => {
  // 31 days are more than the 25 for which an address is relied on, so the content is read from
  // under the old address and sent again.
  const old = { address, directory: 'diary', sentAt: Date.now() - 31 * 86_400_000 }
  kept.set('kept_1_old', old).set(address, 'blob:1')
  fileUrl(address)
  await vi.waitFor(() => expect(fileUrl(address)).toBe('blob:1'))
  sendFile.mockResolvedValue(taken)
  await uploadFiles(changeOf('kept_1_old'))
  expect([sentOf(changeOf('kept_1_old')), kept.get('/a.png')]).toEqual([{ imageUrls: '/a.png' }, 'blob:1'])
})

test('a file that the server refuses, or takes too long for, is the answer; one that is gone stops nothing', async () => {
  const change = changeOf(await keepFile('blob:1', 'diary'))
  // Waits until the upload begun by keepFile has failed; otherwise the next call could join that
  // one and never see the refusal.
  await uploadFiles(change)
  sendFile.mockResolvedValue({ code: 1, msg: '已占满' })
  expect(await uploadFiles(change)).toMatchObject({ code: 1, msg: '已占满' })
  sendFile.mockReturnValue(new Promise(() => {}))
  // The upload never ends, so the patience of 10 ms decides.
  expect(await uploadFiles(change, 10)).toBe(false)

  expect(await uploadFiles(changeOf('kept_1_gone'))).toMatchObject({ code: 0 })
  expect(sentOf(changeOf('kept_1_gone'))).toEqual({ imageUrls: '' })
})

test('what somebody writes is a word, though a file could be called so', async () => {
  sendFile.mockResolvedValue(taken)
  // The name in these texts fits the pattern of file names. It must stay, as only fields declared
  // to hold files are rewritten.
  const text = '照片在 kept_2025_photos 里'
  const recording = { path: await keepFile('blob:1', 'diary'), transcription: text }
  const data = { title: 'kept_2025_photos', content: text, voiceMemos: [recording] }
  for (const dataType of ['memo', 'diary']) {
    const change = { ...changeOf(), dataType, data }
    await uploadFiles(change)
    const path = dataType === 'diary' ? '/a.png' : recording.path
    expect(sentOf(change)).toEqual({ ...data, voiceMemos: [{ ...recording, path }] })
  }
})

test("what the browser doesn't keep is uploaded at once; else the real reason is told", async () => {
  const full = new DOMException('', 'QuotaExceededError')
  trouble = new DOMException('Error preparing Blob/File data', 'UnknownError')
  // Answers one call only; the next falls back to the failure set before each test.
  sendFile.mockResolvedValueOnce(taken)
  expect(await keepFile('blob:1', 'diary')).toBe('/a.png')
  expect(toast).not.toHaveBeenCalled()

  expect(await keepFile('blob:1', 'diary')).toBeUndefined()
  sendFile.mockResolvedValueOnce({ code: 1, msg: '图片太大' })
  expect(await keepFile('blob:1', 'diary')).toBeUndefined()
  trouble = full
  expect(await keepFile('blob:1', 'diary')).toBeUndefined()
  expect(toast.mock.calls.map(([text]) => text)).toEqual([
    '这个浏览器窗口不能保存文件，请联网后重试',
    '图片太大',
    '手机存储空间不足，未能保存',
  ])
})

test("when another user comes, only files that somebody's change or form waits for stay on the device", async () => {
  const names = await Promise.all(['blob:1', 'blob:2', 'blob:3'].map(path => keepFile(path, 'diary')))
  kept.set(address, 'blob:4')
  storage.set('change:1:a', changeOf(names[0]!))
  storage.set('own:1:form:pages/diary/edit::', { images: [names[1]] })
  userChanged.run()
  // The third file is named by nobody and goes, and so does the content under the server's
  // address.
  await vi.waitFor(() => expect([...kept.keys()]).toEqual(names.slice(0, 2)))
})

/*
 * Uploads files through a running server and checks what comes back. The forms are built by hand,
 * byte by byte, so that names, beginnings and lengths can be wrong on purpose. All tests share one
 * server and one person, and an upload's answer is the address for the fetch that follows.
 */
import { expect, test, vi } from 'vitest'
import { startServer } from '../testing'

const { app, person } = await startServer()
const ann = await person()

/**
 * A true PNG signature with a page behind it: it passes as a picture, and the headers must keep
 * browsers from running the rest.
 */
const png = '\x89PNG\r\n\x1a\n<script>alert(1)</script>'
const header = { 'content-type': 'multipart/form-data; boundary=xx' }
const part = (about: string, content: string) =>
  `--xx\r\nContent-Disposition: form-data; ${about}\r\n\r\n${content}\r\n`
/**
 * In latin1 each character is one byte. As UTF-8, \x89 would become two and the signature would be
 * lost.
 */
const form = (file: string, name = 'a.png') =>
  Buffer.from(
    `${part(`name="file"; filename="${name}"`, file)}${part('name="directory"', '../../etc')}--xx--\r\n`,
    'latin1',
  )

test('a picture is kept under a name of our own and is never a page', async () => {
  const { data } = await ann<string>('POST /infra/file/upload', form(png, '../../x.html'), header)
  // The ending comes from the content, not from the .html that was sent, and nothing of the sent
  // path is left.
  expect(data).toMatch(/^\/api\/infra\/file\/[0-9a-f]{32}\.png$/)
  const got = await app.inject(data) // picture tags send no token
  expect(got.rawPayload.toString('latin1')).toBe(png)
  expect(got.headers).toMatchObject({
    'content-type': 'image/png',
    'x-content-type-options': 'nosniff',
    'content-security-policy': "default-src 'none'; sandbox",
  })
  // Ranges count from 0 and include both ends, so 1-3 skips \x89 and gives the letters PNG.
  const piece = await app.inject({ url: data, headers: { range: 'bytes=1-3' } })
  expect([piece.statusCode, piece.payload]).toEqual([206, 'PNG'])
})

test.each([
  ['RIFF0000WEBPVP8 ', 'image/webp'],
  ['RIFF0000WAVEfmt ', 'audio/wav'],
  ['\0\0\0\x20ftypisom', 'audio/mp4'],
  ['\x1a\x45\xdf\xa3webm', 'audio/webm'],
  ['OggS\0', 'audio/ogg'],
  ['\xff\xfb\x90', 'audio/mpeg'],
  ['\xff\xf1\x50', 'audio/x-aac'],
  ['#!AMR\n', 'audio/amr'],
])('%j is served as %s', async (content, type) => {
  const { data } = await ann<string>('POST /infra/file/upload', form(content), header)
  expect((await app.inject(data)).headers['content-type']).toContain(type)
})

test.each([
  ['<svg xmlns="http://www.w3.org/2000/svg"/>', '只能上传图片或录音'],
  ['', '只能上传图片或录音'],
  [png + 'x'.repeat(21 * 1024 * 1024), '内容太大了'],
])('%.20j is refused', async (content, msg) => {
  // The last one begins as a proper picture, so its 21 MB are the reason for the refusal.
  expect((await ann('POST /infra/file/upload', form(content), header)).msg).toBe(msg)
})

test('a form that breaks off is no trouble of the server', async () => {
  const log = vi.spyOn(console, 'error')
  // The part's head takes 71 bytes, so the cut at 90 leaves 19 of the picture's 33 and no closing
  // boundary.
  expect((await ann('POST /infra/file/upload', form(png).subarray(0, 90), header)).msg).toBe('文件没有传完，请重试')
  expect(log).not.toHaveBeenCalled()
})

test('only what was uploaded can be fetched', async () => {
  expect((await ann('POST /infra/file/upload', {})).msg).toBe('没有收到文件')
  // %2f keeps the path in one piece until it is decoded.
  for (const name of ['none.png', '..%2ftallora.db'])
    expect((await app.inject(`/api/infra/file/${name}`)).statusCode).toBeGreaterThanOrEqual(400)
})

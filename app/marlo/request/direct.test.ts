/*
 * Checks what uploads and downloads hand to the device and what they make of its answers, with the
 * transfer functions mocked and a fixed token given to the requests. Uploads are run through the
 * file API, which turns failures into false; downloads call fetchFile directly, which rejects
 * instead.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { FileApi } from '@/marlo/api/infra/file'
import { loading, toast } from '@/phone/feedback'
import { download, upload } from '@/phone/transfer'
import { giveToRequests } from './app'
import { fetchFile } from './direct'

vi.mock('@/marlo/request', () => ({ request: vi.fn() }))
vi.mock('@/marlo/config', () => ({ env: { baseUrl: 'https://a.b', apiPath: '/api', tenantId: '1' } }))
vi.mock('@/phone/feedback', () => ({ toast: vi.fn(), loading: { show: vi.fn(), hide: vi.fn() } }))
vi.mock('@/phone/transfer', () => ({ upload: vi.fn(), download: vi.fn() }))
giveToRequests({ freshToken: async () => 'key' })
// Clears the recorded calls, so that the counts below belong to one case each.
beforeEach(() => vi.clearAllMocks())

/**
 * The token is given as the bare word key; the scheme is put before it on the way out.
 */
const headers = { Accept: '*/*', 'tenant-id': '1', Authorization: 'Bearer key' }

test('a file is sent with headers of its own', async () => {
  vi.mocked(upload).mockResolvedValue({ status: 200, body: '{"code":0,"msg":"","data":"/api/infra/file/1.png"}' })
  expect(await FileApi.uploadFile('blob:1')).toEqual({ code: 0, msg: '', data: '/api/infra/file/1.png' })
  expect(upload).toHaveBeenCalledWith({
    url: 'https://a.b/api/infra/file/upload',
    file: 'blob:1',
    name: 'file',
    fields: { directory: '' },
    headers,
  })
})

// The refusal comes with status 200 and is told by its own message. The HTML page can't be parsed
// as JSON and the lost connection rejects, so neither has words for the user.
test.each([
  ['a refusal', { status: 200, body: '{"error":1,"msg":"文件太大"}' }, '文件太大'],
  ['a page in place of an answer', { status: 502, body: '<html>' }, undefined],
  ['no connection', new Error('offline'), undefined],
])('%s ends an upload with false and no indicator left', async (_, outcome, told) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  if (outcome instanceof Error) vi.mocked(upload).mockRejectedValue(outcome)
  else vi.mocked(upload).mockResolvedValue(outcome)
  expect(await FileApi.uploadFile('blob:1', 'tallora/avatar')).toBe(false)
  // The indicator has to go after each kind of failure, and just once.
  expect(loading.hide).toHaveBeenCalledOnce()
  expect(vi.mocked(toast).mock.calls).toEqual(told ? [[told]] : [])
})

test('a download succeeds with status 200 alone', async () => {
  vi.mocked(download).mockResolvedValueOnce({ status: 200, path: 'blob:2' })
  expect(await fetchFile('/tallora/export/tasks', { word: '早 安', none: null })).toEqual({
    status: 200,
    path: 'blob:2',
  })
  // The query leaves out the null field and writes the space as %20, not as a plus sign.
  expect(download).toHaveBeenCalledWith({
    url: 'https://a.b/api/tallora/export/tasks?word=%E6%97%A9%20%E5%AE%89',
    headers,
  })
  vi.mocked(download).mockResolvedValueOnce({ status: 404, path: '' })
  // What is thrown is the transfer's result itself, so a caller can read the status from it.
  await expect(fetchFile('/tallora/export/tasks')).rejects.toMatchObject({ status: 404 })
})

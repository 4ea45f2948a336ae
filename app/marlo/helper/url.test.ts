/*
 * Checks how addresses of pictures are built: the base from the store or the caller, the resizing
 * query of each storage service, and the escaping for styles. Each test gets a fresh store and
 * sets there what it needs.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useAppStore } from '@/marlo/store/app'
import { url } from './url'

beforeEach(() => setActivePinia(createPinia()))

test('stored paths get the base of the stored files, whole addresses stay', () => {
  useAppStore().info.cdnurl = 'https://files.example'
  expect(['', '/a.png', 'https://else.example/b.png'].map(path => url.cdn(path))).toEqual([
    '',
    'https://files.example/a.png',
    'https://else.example/b.png',
  ])
  // A base that is passed in goes before the one in the store.
  expect(url.cdn('/a.png', 'https://other.example')).toBe('https://other.example/a.png')
  expect(url.static('/static/a.png')).toBe('/static/a.png')
})

// Sizes left out become 200, and a quality of 0 or 100 adds no quality part. For qiniu, `fill`
// first scales the picture to cover the size and then cuts it.
test.each([
  ['public', { mode: 'fill' }, ''],
  ['aliyun', {}, '?x-oss-process=image/resize,m_lfit,w_200,h_200/quality,q_90'],
  ['aliyun', { width: 80, quality: 100 }, '?x-oss-process=image/resize,m_lfit,w_80,h_200'],
  ['qcloud', {}, '?imageMogr2/thumbnail/200x200>/rquality/90'],
  ['qcloud', { mode: 'fill', gravity: 'northwest' }, '?imageMogr2/crop/200x200/gravity/nw/rquality/90'],
  ['qiniu', { mode: 'fill' }, '?imageMogr2/thumbnail/!200x200r/gravity/center/crop/200x200/quality/90'],
  ['qiniu', { mode: 'fixed', quality: 0 }, '?imageMogr2/thumbnail/200x200!'],
] as const)('%s makes small pictures: %o', (filesystem, options, query) => {
  useAppStore().info.filesystem = filesystem
  expect(url.thumb('/a.png', options)).toBe(`/a.png${query}`)
})

test('an address from a record stays inside the style', () => {
  expect(url.css('/a (1).png')).toBe('url("/a (1).png")')
  // Quotes, backslashes and line breaks are percent-encoded, so the string can't end early; spaces
  // and brackets may stay inside the quotes.
  expect(url.css('/a.png"); color: red; background: url("\\b\n')).toBe(
    'url("/a.png%22); color: red; background: url(%22%5Cb%0A")',
  )
})

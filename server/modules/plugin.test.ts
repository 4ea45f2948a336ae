/*
 * Searches the sample catalogue and follows an installation through its figures. The server is
 * shared by the tests, and so are the figures, while installations belong to each person.
 */
import { expect, test } from 'vitest'
import type { Fields, Paged } from '#core/value'
import { startServer } from '../testing'

const { person } = await startServer()
type Person = Awaited<ReturnType<typeof person>>

const search = async (user: Person, query: string) =>
  (await user<Paged<Fields>>(`GET /tallora/plugin/search?${query}`)).data
const detail = async (user: Person, id: number) => (await user<Fields>(`GET /tallora/plugin/detail?id=${id}`)).data
const installed = async (user: Person) =>
  (await user<Fields[]>('GET /tallora/plugin/list-by-status?status=0')).data.map(({ id }) => id)

test('the catalogue is searched by name and author, filtered, sorted and read page by page', async () => {
  const ann = await person()
  const first = await search(ann, 'pageNo=1&pageSize=10')
  const last = await search(ann, 'pageNo=3&pageSize=10')
  // 24 plugins at 10 to a page leave 4 for the third.
  expect([first.total, first.list.length, last.list.length]).toEqual([24, 10, 4])
  const names = async (query: string) => (await search(ann, query)).list.map(({ name }) => name)
  expect(await names('name=番茄')).toEqual(['番茄计时'])
  // Here the name sought is the author's; the category then narrows the result.
  expect(await names('name=小院子&categoryId=health')).toEqual(['三餐记录'])
  expect((await names('isOfficial=true&price=0&sortBy=downloadCount&sortOrder=desc')).slice(0, 2)).toEqual([
    '单词卡片',
    '番茄计时',
  ])
  // Priced plugins are among one's own samples, which a search without `isMyPlugins` doesn't look
  // through.
  expect(await names('price=6')).toEqual([])
  expect(await names('isMyPlugins=true')).toEqual(['习惯周报', '天气便签'])
  expect(await names('isMyPlugins=true&status=2')).toEqual(['习惯周报'])
})

test('an installation is each person’s own and counts once as a download, however often he installs', async () => {
  const [ann, bob] = [await person(), await person()]
  // Taken as the starting point, since the samples bring figures of their own.
  const { downloadCount, installCount } = (await detail(ann, 1)) as { downloadCount: number; installCount: number }
  await ann('POST /tallora/plugin/increment-download?id=1')
  // A download reported before any installation has no entry to be noted in, so the count doesn't
  // move.
  expect(await detail(ann, 1)).toMatchObject({ downloadCount, installCount, isInstalled: false })
  // The second round installs again after an uninstall, and each round installs twice: neither may
  // raise a figure by more than one.
  for (const _ of [1, 2]) {
    await ann('POST /tallora/plugin/install?id=1')
    await ann('POST /tallora/plugin/install?id=1')
    await ann('POST /tallora/plugin/increment-download?id=1')
    expect([await installed(ann), await installed(bob)]).toEqual([[1], []])
    expect(await detail(ann, 1)).toMatchObject({ isInstalled: true, installCount: installCount + 1 })
    await ann('PUT /tallora/plugin/deactivate?id=1')
    expect(await installed(ann)).toEqual([])
  }
  // Uninstalled, the plugin is back at its old install count, but the download stays counted. Bob
  // sees the same figures as Ann, though he never installed it.
  expect(await detail(bob, 1)).toMatchObject({ downloadCount: downloadCount + 1, installCount, isInstalled: false })
})

test('what has a price isn’t given away, and what isn’t there is gone', async () => {
  const ann = await person()
  // The fallback satisfies the type checker; id 0 would make the next expectation fail.
  const [{ id } = { id: 0 }] = (await search(ann, 'isMyPlugins=true')).list
  expect((await ann(`POST /tallora/plugin/install?id=${id}`)).msg).toBe('付费插件暂时不能购买')
  expect((await ann('POST /tallora/plugin/install?id=99')).code).toBe(410)
  expect((await ann('GET /tallora/plugin/detail?id=99')).code).toBe(410)
  expect(await installed(ann)).toEqual([])
})

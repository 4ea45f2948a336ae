/*
 * Tests workspaces and what lies in them, pages within spaces and blocks on pages, through the
 * routes of one shared server. Most tests fill a space with the same small tree and then delete,
 * publish or restore a part of it, checking what the maker and a second person can still find.
 * Since records outlive the test that made them, each test begins with new people. The last test
 * covers views, template ratings and the activity log.
 */
import { expect, test } from 'vitest'
import { type Envelope, type Fields, fieldsOf } from '#core/value'
import { startServer } from '../testing'

const { person } = await startServer()
type Person = Awaited<ReturnType<typeof person>>

const make = async (user: Person, kind: string, record: object) =>
  (await user<number>(`POST /tallora/${kind}/create`, record)).data
const listOf = async (user: Person, path: string) => (await user<Fields[]>(`GET /tallora/${path}`)).data
const binOf = (user: Person) => listOf(user, 'trash')

/** A space with a page, on it a toggle with an item inside, and a line. */
async function fill(user: Person, isPublic = false) {
  // The tree is made from the outside in, as each record needs the id of the one that holds it.
  // The item inside the toggle gets no sortOrder.
  const workspaceId = await make(user, 'workspace', { name: '旅行', isPublic })
  const pageId = await make(user, 'page', { workspaceId, title: '清单' })
  const toggle = await make(user, 'block', { pageId, blockType: 'toggle', content: '衣服', sortOrder: 1 })
  await make(user, 'block', { pageId, parentBlockId: toggle, blockType: 'todo', content: '雨衣' })
  const line = await make(user, 'block', { pageId, blockType: 'divider', sortOrder: 0 })
  return { workspaceId, pageId, toggle, line }
}

test('what is deleted takes along what lies inside, is called by its words, and comes back whole', async () => {
  const user = await person()
  const { workspaceId, pageId, toggle, line } = await fill(user)
  const before = await listOf(user, `block/list-by-page?pageId=${pageId}`)
  // The list is flat and has the nested item too. It comes first without a sortOrder of its own,
  // followed by the line with 0 and the toggle with 1.
  expect(before.map(({ blockType }) => blockType)).toEqual(['todo', 'divider', 'toggle'])

  // Each row tells how many of the three blocks are left. The line goes alone and leaves 2, the
  // toggle takes its item along and leaves 1, and page or space leave none. The line has no
  // content, so the trash calls it by its type.
  for (const [kind, id, left, title] of [
    ['block', line, 2, '分隔线'],
    ['block', toggle, 1, '衣服'],
    ['page', pageId, 0, '清单'],
    ['workspace', workspaceId, 0, '旅行'],
  ] as const) {
    await user(`DELETE /tallora/${kind}/delete?id=${id}`)
    expect(await listOf(user, 'block/list')).toHaveLength(left)
    const [entry, ...others] = await binOf(user)
    // However much went along, the trash has a single entry, that of the record which was deleted.
    expect([entry, others]).toMatchObject([{ dataType: kind, dataTitle: title }, []])
    await user(`POST /tallora/trash/restore/${entry!.id}`)
    // All three blocks must be back, and the entry gone from the trash, before the next round can
    // count on them.
    expect(await listOf(user, `block/list-by-page?pageId=${pageId}`)).toHaveLength(3)
  }
  await user(`DELETE /tallora/page/delete?id=${pageId}`)
  expect(await listOf(user, 'page/trash-list')).toMatchObject([{ id: pageId, title: '清单' }])
  expect((await user(`POST /tallora/page/restore?id=${pageId}`)).code).toBe(0)
  expect(await listOf(user, 'page/list')).toMatchObject([{ id: pageId, workspaceId }])
})

test('a public space is read by everybody with all that lies in it, as long as it is public', async () => {
  const [maker, reader] = [await person(), await person()]
  await maker('PUT /member/user/update', { nickname: '小林' })
  const { workspaceId, pageId, toggle } = await fill(maker, true)
  // The public list answers an object with a list inside, not a bare array. It is narrowed to this
  // space, since other tests share the server.
  const finds = async () => [
    (await listOf(reader, 'workspace/public-list').then(data => (data as unknown as { list: Fields[] }).list)).filter(
      ({ id }) => id === workspaceId,
    ),
    await listOf(reader, `page/list-by-workspace?workspaceId=${workspaceId}`),
    await listOf(reader, `block/list-by-page?pageId=${pageId}`),
  ]
  const [spaces, pages, blocks] = await finds()
  expect(spaces).toMatchObject([{ name: '旅行', memberName: '小林', pageCount: 1, sharedAs: 'reader' }])
  expect([pages?.length, blocks?.length]).toEqual([1, 3])
  // Being able to read a public block doesn't put it among the reader's own.
  expect(await listOf(reader, 'block/list')).toEqual([])

  const tries = [
    reader('PUT /tallora/block/update', { id: toggle, content: '改' }),
    reader('PUT /tallora/page/update', { id: pageId, title: '改' }),
    reader(`DELETE /tallora/block/delete?id=${toggle}`),
    reader('POST /tallora/block/create', { pageId, content: '混进来' }),
    reader('POST /tallora/page/create', { workspaceId, title: '混进来' }),
  ]
  // Changing or deleting what he can read is forbidden with 403, while adding to a page or space
  // of another is answered with 410, as if it weren't there.
  expect((await Promise.all(tries)).map(({ code }) => code)).toEqual([403, 403, 403, 410, 410])

  await maker('PUT /tallora/workspace/update', { id: workspaceId, isPublic: false })
  // The same three reads find nothing as soon as the space is private again, though nothing was
  // deleted.
  expect(await finds()).toEqual([[], [], []])
  expect((await reader(`GET /tallora/page/get?id=${pageId}`)).code).toBe(410)
})

test('what lay on a deleted page is found by nobody; devices hear that it went, and that it is back', async () => {
  const [maker, reader] = [await person(), await person()]
  const { workspaceId, pageId } = await fill(maker, true)
  // A page within the page, with a block of its own, shows whether deletion reaches further than
  // one level.
  const inner = await make(maker, 'page', { workspaceId, parentId: pageId, title: '里面' })
  await make(maker, 'block', { pageId: inner, content: '一行' })
  // The version in one answer is the since of the next, so each call tells only what has changed
  // or gone in between.
  const listSince = async (since: number) =>
    (await maker(`GET /tallora/block/list?since=${since}`)) as Envelope<Fields[]> & { gone?: number[]; version: number }
  const seen = async () => [
    ...(await listOf(reader, `page/list-by-workspace?workspaceId=${workspaceId}`)),
    ...(await listOf(reader, `block/list-by-page?pageId=${inner}`)),
  ]
  // The reader's devices learn of changes to public blocks by a number that has to grow. If it
  // were absent, NaN would result and the comparison below would fail.
  const heard = async () => {
    const { news } = { news: {}, ...(await reader('GET /tallora/notification/list?after=0')) }
    return Number(fieldsOf(news)['block of all'])
  }
  // Taking the first entry relies on this being the only public space now; the test before made
  // its own private at its end.
  const pageCount = async () =>
    (await reader<{ list: Fields[] }>('GET /tallora/workspace/public-list')).data.list[0]!.pageCount
  const before = await listSince(0)
  const known = await heard()
  // The maker has the three blocks of the tree and the one on the inner page. The reader sees two
  // pages and that one block, which makes 3.
  expect([before.data.length, (await seen()).length, await pageCount()]).toEqual([4, 3, 2])

  await maker(`DELETE /tallora/page/delete?id=${pageId}`)
  const after = await listSince(before.version)
  // All four blocks are reported gone, the one on the inner page included, though only the outer
  // page was deleted.
  expect([after.data, after.gone?.length, await seen(), await pageCount()]).toEqual([[], 4, [], 0])
  expect((await maker(`GET /tallora/page/get?id=${inner}`)).code).toBe(410)
  expect(await heard()).toBeGreaterThan(known)

  // The restore names the inner page, which was never deleted by itself, and still brings back the
  // outer one with all the blocks.
  await maker(`POST /tallora/page/restore?id=${inner}`)
  const again = await listSince(after.version)
  expect([again.data.length, again.gone, (await seen()).length, await pageCount()]).toEqual([4, [], 3, 2])
})

test('a database has one default view, a template counts its uses and each rating once, and activities are cleared', async () => {
  const [user, other] = [await person(), await person()]
  const { workspaceId, pageId } = await fill(user)
  const databaseId = await make(user, 'database', { pageId, title: '花费' })
  const views = [await make(user, 'view', { databaseId }), await make(user, 'view', { databaseId })]
  // Both views are made the default in turn; the second call must take the mark from the first
  // view.
  for (const id of views) await user(`POST /tallora/view/set-default?id=${id}`)
  const defaults = (await listOf(user, `view/list-by-database?databaseId=${databaseId}`)).filter(view => view.isDefault)
  expect(defaults).toMatchObject([{ id: views[1], viewType: 'table' }])

  const id = await make(user, 'template', { name: '周报', isPublic: true })
  // The second rating of the same person replaces his first, so 4 and 5 count, not 1: the mean is
  // 4.5 from 2 ratings.
  for (const rating of [1, 4]) await other(`POST /tallora/template/rate?id=${id}&rating=${rating}`)
  await user(`POST /tallora/template/rate?id=${id}&rating=5`)
  // Uses, unlike ratings, are counted each time, even twice for one person, which gives 3.
  for (const each of [user, other, other]) await each(`POST /tallora/template/increment-usage?id=${id}`)
  const told = { id, usageCount: 3, rating: 4.5, ratingCount: 2 }
  expect([await listOf(user, 'template/user-list'), await listOf(other, 'template/public-list')]).toMatchObject([
    [told],
    [told],
  ])

  await make(user, 'activity', { workspaceId, description: '新建了页面' })
  const log = () => listOf(user, `activity/list-by-workspace?workspaceId=${workspaceId}`)
  // The activity was sent with a description only; its action and target types were filled in by
  // the server.
  expect(await log()).toMatchObject([{ actionType: 'update', targetType: 'page', description: '新建了页面' }])
  await user(`DELETE /tallora/activity/clear?workspaceId=${workspaceId}`)
  expect(await log()).toEqual([])
})

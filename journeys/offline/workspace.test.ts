// A space that is made in a tunnel, with a page full of blocks.
import { expect, test } from 'vitest'
import type { Fields, Id } from '#core/value'
import { type Block, blocksIn, blockTypes, lastPlace } from '#core/workspace'
import { startWorld } from './device'

const { person, device } = await startWorld()
/**
 * The import is made when this is called, not at the top. The tests call it after open(), and
 * again after each restart, so that they go on with the store that belongs to the app just opened.
 */
const spaces = async () => (await import('@/marlo/store/workspace')).useWorkspaceStore()
type Store = Awaited<ReturnType<typeof spaces>>

/** All that a page says, as it is read. */
function told(store: Store, page: Id): unknown[] {
  const blocks = store.blocksByPage(page)
  const within = (parent: Id | null): unknown[] =>
    blocksIn<Block>(blocks, parent).map(({ id, blockType, content, isChecked }) => [
      blockType,
      content,
      isChecked,
      within(id),
    ])
  return within(null)
}

test('thirty blocks of all kinds, written, ticked and deleted in a tunnel, stand so on the next device', async () => {
  const user = await person()
  const phone = await device('phone')
  const session = await user.signIn()
  let app = await phone.open()
  app.signIn(session)
  let store = await spaces()
  await store.openAll()
  phone.line.network = 'none'
  app.networkChanged()

  const space = (await store.createWorkspace({ name: ' 旅行 ', icon: '🧳' }))!
  const page = (await store.createPage({ workspaceId: space.id, title: '清单' }))!
  const made: Block[] = []
  const types = Object.keys(blockTypes)
  for (let i = 0; i < 30; i++) {
    // The kinds take turns, beginning again when the list is through, so the number of kinds
    // needn't divide thirty.
    const blockType = types[i % types.length]!
    // Blocks 1, 4, 7 and so on go into the toggle made last. While there is none yet, parent is
    // undefined and the block stands directly on the page.
    const parent = i % 3 === 1 ? made.filter(block => block.blockType === 'toggle').at(-1) : undefined
    // Read anew in each round, since lastPlace has to count the block that the round before put
    // there.
    const siblings = blocksIn(store.blocksByPage(page.id), parent?.id)
    const place = { pageId: page.id, parentBlockId: parent?.id ?? null, sortOrder: lastPlace(siblings) }
    made.push((await store.createBlock({ ...place, blockType, content: `第${i}块` }))!)
  }
  // Blocks are addressed by the ids they got in the tunnel, so these three changes rest on records
  // that the server hasn't seen.
  await store.toggleTodoChecked(made[6]!.id, true)
  await store.updateBlock({ id: made[0]!.id, content: '开头' })
  await store.deleteBlock(made[2]!.id)
  const before = told(store, page.id)
  expect(JSON.stringify(before)).toContain('["todo","第6块",true,[]]')
  // The closing 块 matters: 第20块 to 第29块 are still there and must not match.
  expect(JSON.stringify(before)).not.toContain('第2块')

  // Still without a network: openAll has to answer true, and show the same page, from what the
  // phone has kept.
  app = await phone.open()
  store = await spaces()
  expect(await store.openAll()).toBe(true)
  expect(told(store, page.id)).toEqual(before)

  phone.line.network = 'wifi'
  app.networkChanged()
  await app.sendAll()
  expect(app.queue().totalCount).toBe(0)
  // The page is looked up by its id from the tunnel, but its blocks are asked for by the id that
  // findPage answers, which may be another one after sending.
  expect(told(store, store.findPage(page.id)!.id)).toEqual(before)

  const tablet = await device('tablet')
  const other = await tablet.open()
  other.signIn(await user.signIn())
  const there = await spaces()
  await there.openAll()
  expect(there.workspaceList).toMatchObject([{ name: '旅行', icon: '🧳' }])
  expect(told(there, there.pageList[0]!.id)).toEqual(before)

  // a deleted page comes back with all that stood on it
  await there.deletePage(there.pageList[0]!.id)
  // Deleting the page takes its blocks out of the server's list too, so what is compared below can
  // come from nowhere but the restored entry.
  expect(await user.list('block')).toEqual([])
  const [entry] = await user.ask<Fields[]>('GET /tallora/trash')
  await user.ask(`POST /tallora/trash/restore/${entry!.id}`)
  await there.openAll()
  expect(told(there, there.pageList[0]!.id)).toEqual(before)
})

test('a block that learns of its page only after a restart finds it, and one whose page was never made goes with it', async () => {
  const user = await person()
  const phone = await device('phone')
  let app = await phone.open()
  app.signIn(await user.signIn())
  let store = await spaces()
  const space = (await store.createWorkspace({ name: '家' }))!
  // The request for the page gets through but its answer doesn't, so the phone goes into the
  // tunnel without knowing what became of it. The other calls arrive as usual.
  phone.line.fate = call => (call.includes('/page/create') ? 'loses its answer' : 'arrives')
  const page = (await store.createPage({ workspaceId: space.id, title: '菜谱' }))!
  phone.line.network = 'none'
  app.networkChanged()
  await store.createBlock({ pageId: page.id, content: '番茄炒蛋' })
  // Made, written on and deleted without a network. Neither this page nor its block may turn up on
  // the server: the lists below hold one of each.
  const draft = (await store.createPage({ workspaceId: space.id, title: '草稿' }))!
  await store.createBlock({ pageId: draft.id, content: '没用' })
  await store.deletePage(draft.id)

  app = await phone.open()
  store = await spaces()
  await store.openAll()
  // The network and the fate change together before the app hears of it; otherwise the repeated
  // request for the page would lose its answer again.
  Object.assign(phone.line, { network: 'wifi', fate: () => 'arrives' })
  app.networkChanged()
  await app.sendAll()
  const [kept] = await user.list<Fields>('page')
  // Asking a second time for a page whose answer was lost must not make a second page.
  expect(await user.list('page')).toHaveLength(1)
  expect(await user.list('block')).toMatchObject([{ pageId: kept!.id, content: '番茄炒蛋' }])
  expect(store.pagesByWorkspace(store.findWorkspace(space.id)!.id)).toHaveLength(1)
  expect(app.queue().totalCount).toBe(0)
})

test('what was typed in a tunnel brings back its page, or the block around it, that was deleted meanwhile', async () => {
  const user = await person()
  const phone = await device('phone')
  const app = await phone.open()
  app.signIn(await user.signIn())
  const store = await spaces()
  const space = (await store.createWorkspace({ name: '家' }))!
  const page = (await store.createPage({ workspaceId: space.id, title: '菜谱' }))!
  const block = (await store.createBlock({ pageId: page.id, blockType: 'toggle', content: '番茄' }))!
  const inner = (await store.createBlock({ pageId: page.id, parentBlockId: block.id, content: '两个' }))!
  await app.sendAll()

  for (const kind of ['workspace', 'page', 'block']) {
    phone.line.network = 'none'
    app.networkChanged()
    await store.updateBlock({ id: inner.id, content: `${kind}里的三个` })
    await store.createBlock({ pageId: page.id, parentBlockId: block.id, content: `${kind}里的新字` })
    // Taken from the server's list, and deleted there directly, so the phone hasn't heard of it
    // when it sends what was typed.
    const { id } = (await user.list<{ id: number }>(kind)).at(-1)!
    await user.ask(`DELETE /tallora/${kind}/delete?id=${id}`)
    phone.line.network = 'wifi'
    app.networkChanged()
    await app.sendAll()
    const contents = (await user.list<Fields>('block')).map(({ content }) => content)
    // Blocks of earlier rounds are still there, hence arrayContaining and not an exact list.
    expect(contents).toEqual(expect.arrayContaining(['番茄', `${kind}里的三个`, `${kind}里的新字`]))
    await store.openAll()
    expect(store.childBlocks(store.findBlock(block.id)!.id).map(({ content }) => content)).toContain(`${kind}里的新字`)
  }

  // he is still writing when his phone hears that the page is gone
  const open = store.findBlock(inner.id)!
  await user.ask(`DELETE /tallora/page/delete?id=${store.findPage(page.id)!.id}`)
  await store.openAll()
  expect(store.findBlock(open.id)).toBeUndefined()
  // The store has dropped this block already, so the caller hands over the state it had open.
  // Under the same id the block is found again, and its page is back once, not twice.
  await store.updateBlock({ id: open.id, content: '四个', before: open })
  await expect.poll(() => store.findBlock(open.id)?.content).toBe('四个')
  await expect.poll(() => store.pagesByWorkspace(store.findWorkspace(space.id)!.id)).toHaveLength(1)
})

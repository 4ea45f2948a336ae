// Whatever people write, online too: a text that gives way unread stays beside its record, and comes back from there.
import { expect, test } from 'vitest'
import type { Fields } from '#core/value'
import { startServer } from '../testing'

/**
 * The server asks for the time through a closure over this variable, so adding to it moves the
 * server's clock without waiting.
 */
let now = Date.parse('2027-01-01T10:00:00Z')
const { person } = await startServer({ clock: () => now })
/**
 * The tests share this user, so records made by one are still there in the next.
 */
const user = await person()
const from = (id: string) => ({ 'device-id': id })

const template = {
  name: '买菜',
  description: '去市场',
  templateType: 'TASK',
  templateData: '{"title":"米","priority":1}',
}
const rule = { name: '提醒', trigger: 'task_completed', actions: '[{"type":"create_memo","config":{"content":"水"}}]' }
const address = { name: '小明', mobile: '13800000000', areaName: '上海市', detailAddress: '南京路1号' }
/**
 * Each row gives the kind as the version history calls it, its route, a record to create, the text
 * field to change and the route that reads it. The two groups stand last, because the test of
 * deletion takes only the first six rows.
 */
const kinds: [kind: string, path: string, record: Fields, text: string, detail: string][] = [
  ['smartTemplate', '/tallora/smart-template', template, 'description', 'detail'],
  ['automationRule', '/tallora/automation-rule', rule, 'name', 'detail'],
  ['address', '/member/address', address, 'detailAddress', 'detail'],
  ['taskTemplate', '/tallora/task-template', { title: '浇花' }, 'title', 'detail'],
  ['forum_post', '/tallora/community/forum', { title: '求助', content: '怎么导出' }, 'content', 'detail'],
  ['contentTemplate', '/tallora/template', { name: '读书笔记' }, 'name', 'detail'],
  ['team', '/tallora/team', { name: '球队', description: '周六' }, 'description', 'detail'],
  ['family', '/tallora/family', { name: '家', description: '周日' }, 'description', 'get'],
]
test.each(kinds)(
  '%s: the text that gave way is kept, shown and brought back',
  async (kind, path, record, text, detail) => {
    const { data: made } = await user<number | { id: number }>(`POST ${path}/create`, record)
    // Some kinds answer a creation with the bare id, others with an object that has it.
    const id = typeof made === 'object' ? made.id : made
    const read = async () => (await user<Fields>(`GET ${path}/${detail}?id=${id}`)).data
    // Both writes name the text as created for their before, so the second device writes without
    // having seen what the first wrote. The minute between them makes the second the later one.
    const write = (value: string, device: string) => {
      now += 60_000
      return user(`PUT ${path}/update`, { id, [text]: value, before: { [text]: record[text] ?? '' } }, from(device))
    }
    await write('一', 'a')
    await write('二', 'b')
    // Only the unread text of the first device is kept; the original, which both had named as
    // seen, is not in the list.
    expect(await read()).toMatchObject({ [text]: '二', replaced: [{ field: text, text: '一', deviceId: 'a' }] })

    const versions = async () =>
      (await user<Fields[]>(`GET /tallora/version-history/list?dataType=${kind}&dataId=${id}`)).data
    // The time and device of the version are sent back just as they were listed, since together
    // they name what is to be restored.
    const [{ at, deviceId } = {}, ...others] = await versions()
    expect(others).toEqual([])
    now += 60_000
    expect(
      await user('POST /tallora/version-history/restore', { dataType: kind, dataId: id, at, deviceId }),
    ).toMatchObject({
      code: 0,
    })
    // Restoring swaps the two: the first text stands in the field again, and the second is now the
    // one version kept.
    expect([(await read())[text], await versions()]).toMatchObject(['一', [{ text: '二' }]])

    // nobody else sees them
    const stranger = await person()
    // A refusal without data and an empty list both count as seeing nothing.
    expect((await stranger(`GET /tallora/version-history/list?dataType=${kind}&dataId=${id}`)).data ?? []).toEqual([])
  },
)

test.each(kinds.slice(0, 6))(
  '%s: a text brings its deleted record back, and so does the trash',
  async (kind, path, record, text) => {
    const { data: id } = await user<number>(`POST ${path}/create`, record)
    const read = async () => (await user<Fields>(`GET ${path}/detail?id=${id}`)).data
    const remove = () => user(`DELETE ${path}/delete?id=${id}`)
    await remove()
    expect(await read()).toBeNull()
    now += 60_000
    // A change to a deleted record is accepted and revives it, even though its before is not the
    // text that was stored. The other fields come back as they were created.
    expect((await user(`PUT ${path}/update`, { id, [text]: '新', before: { [text]: '旧' } })).code).toBe(0)
    expect(await read()).toMatchObject({ ...record, [text]: '新' })

    await remove()
    const { data: trash } = await user<Fields[]>('GET /tallora/trash')
    // The trash is that of the shared user, so the entry is picked by its kind.
    const entry = trash.find(({ dataType }) => dataType === kind)
    await user(`POST /tallora/trash/restore/${entry?.id}`)
    expect(await read()).toMatchObject({ [text]: '新' })
  },
)

test('what two devices did to different things in one field both counts; a word that gave way is kept', async () => {
  // Each change comes from a device of its own and takes its before from the record as created,
  // never from the previous change. That makes them all concurrent.
  const write = async (path: string, record: Fields, ...changes: Fields[]) => {
    const { data: id } = await user<number>(`POST ${path}/create`, record)
    for (const [i, change] of changes.entries()) {
      now += 60_000
      const before = Object.fromEntries(Object.keys(change).map(name => [name, record[name]]))
      await user(`PUT ${path}/update`, { id, ...change, before }, from(`${i}`))
    }
    return (await user<Fields>(`GET ${path}/detail?id=${id}`)).data
  }
  const titled = { templateData: '{"title":"油","priority":1}' }
  // One device turns the title from 米 to 油, the other the priority from 1 to 3. Within the JSON
  // these don't collide, so both count and nothing is replaced.
  expect(
    await write('/tallora/smart-template', template, titled, { templateData: '{"title":"米","priority":3}' }),
  ).toMatchObject({ templateData: '{"title":"油","priority":3}', replaced: null })
  // Here both change the title: the later 盐 wins, and the whole earlier string is kept, not just
  // its title.
  expect(
    await write('/tallora/smart-template', template, titled, { templateData: '{"title":"盐","priority":3}' }),
  ).toMatchObject({ templateData: '{"title":"盐","priority":3}', replaced: [{ text: titled.templateData }] })

  const memo = (content: string) => ({ type: 'create_memo', config: { content } })
  const actions = (...all: object[]) => ({ actions: JSON.stringify(all) })
  // Both lists start from the one memo 水 and add a different one. The merged list has 水 once, then
  // 茶 and 酒 in the order they were written.
  const changed = [actions(memo('水'), memo('茶')), actions(memo('水'), memo('酒'))]
  expect(await write('/tallora/automation-rule', rule, ...changed)).toMatchObject(
    actions(memo('水'), memo('茶'), memo('酒')),
  )
})

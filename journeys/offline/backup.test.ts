// Whoever loses his phone, or begins anew, has all of it again from a file.
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DataType } from '#core/change'
import { listNameOf } from '#core/kinds'
import { themes } from '#core/theme'
import { type Fields, fieldsOf, isEqual, listOf } from '#core/value'
import { storage } from '@/phone/storage'
import type { Field } from '../../server/fields'
import { kinds } from '../../server/kinds'
import { withoutIds } from '../../server/testing'
import { fill, startWorld } from './device'

const { person, open } = await startWorld()

const names = [...kinds.values()].filter(({ backupLabel }) => backupLabel).map(({ kind }) => kind)
/** Two records of each kind; the second names the first. */
const idFor = (kind: string, second = 0) => 1000 + 2 * names.indexOf(kind) + second

/** Something that the field takes, and that doesn't stand there by itself. */
function valueFor(kind: string, name: string, field: Field<unknown>, second: number) {
  const named = field.parent ?? field.tie?.kind
  // A reference to its own kind: the second record names the first, and the first names nothing,
  // as there is none before it.
  if (named === kind) return second ? idFor(kind) : undefined
  // A reference to another kind names that one's first record. If that kind isn't in backups, the
  // field is left out, as its target couldn't come back.
  if (named) return names.includes(named) ? idFor(named) : undefined
  if (field.namesRecords) return `{"goalId":${idFor('goal')}}`
  // Fields with a form of their own, which none of the general values below would meet.
  const unusual: Fields = {
    mobile: '13800138000',
    themeCode: `theme_${String(second).repeat(16)}`,
    colors: JSON.stringify(themes.dark.colors),
    templateData: '{"title":"{{date}}"}',
    variables: '{"a":"b"}',
  }
  if (name in unusual) return unusual[name]
  const texts = [`${name} ${second}`, `2026-03-0${second + 1}T08:00:00`, `0${second + 1}:30`]
  // Tries values of different types until the field takes one. For the second record these are
  // `name 1`, a date, `02:30`, 2031, 6, 3 and so on. If nothing fits, the field is left out.
  return [...texts, 2030 + second, 5 + second, 2 + second, 1, true, ['a'], [{}]].find(value => {
    try {
      // A value equal to the initial one is passed over: if the backup lost such a field, it would
      // come back by default and nobody would notice.
      return !isEqual(field.read(value, 'Asia/Shanghai'), field.initial)
    } catch {
      return false // it is of another type
    }
  })
}
const recordFor = (kind: string, second: number): Fields => ({
  id: idFor(kind, second),
  createTime: `2026-02-0${second + 1}T08:00:00`,
  updateTime: `2026-02-0${second + 1}T09:00:00`,
  ...Object.fromEntries(
    Object.entries(kinds.get(kind)!.fields).map(([name, field]) => [name, valueFor(kind, name, field, second)]),
  ),
})

const fileOf = (backup: object) => new Blob([JSON.stringify(backup)])
const listsOf = ({ data }: Fields) =>
  Object.fromEntries(names.map(kind => [kind, listOf(fieldsOf(data)[listNameOf(kind)]).map(fieldsOf)]))
const yes = async () => true
/** Someone new, on a phone of his own; with the services of this run of the app. */
async function begin() {
  const app = await open()
  app.signIn(await (await person()).signIn())
  const { BackupApi } = await import('@/marlo/api/tallora/backup')
  const services = [
    import('@/marlo/service/backup'),
    import('@/marlo/service/backup-copy'),
    import('@/marlo/service/restore'),
  ] as const
  const [backup, copy, restore] = await Promise.all(services)
  return { app, BackupApi, ...backup, ...copy, ...restore }
}

test('an account with every kind in it comes back from the file into an empty one, field by field', async () => {
  const one = await begin()
  let left = names
  // A record is refused while what it belongs to is missing, and `names` isn't sorted by that. So
  // refused kinds are tried again: one whose whole comes later in the list gets in on the second
  // turn, and four turns must do for all.
  for (let turn = 0; turn < 4; turn++) {
    const refused: string[] = []
    for (const kind of left) {
      const records = [0, 1].map(second => recordFor(kind, second))
      const reply = await one.BackupApi.restoreRecords(kind, records, 'somebody')
      if (listOf(fieldsOf(fieldsOf(reply).data).refused).length) refused.push(kind) // its whole isn't there yet
    }
    left = refused
  }
  const backup = await one.collectBackup('1')
  const before = listsOf(backup)
  // Two checks on the test itself: no kind is still refused, and none is empty in the backup.
  // Without them a missing kind would compare as equal below.
  expect([left, names.filter(kind => !before[kind]?.length)]).toEqual([[], []])

  const other = await begin()
  expect(await other.restoreBackup(await other.readBackup(fileOf(backup)), yes)).toBe('')
  // The ids are left out of the comparison, because records in another account needn't keep
  // theirs.
  expect(withoutIds(listsOf(await other.collectBackup('1')))).toEqual(withoutIds(before))
})

test('what is no backup, or not all of one, is told; one refusal stops nothing else, and all are', async () => {
  const { app, collectBackup, readBackup, restoreBackup } = await begin()
  const whole = await collectBackup('1')
  // The text of a whole backup; cut short by 100 characters below, it is no longer valid JSON.
  const [text, { meta, data }] = [JSON.stringify(whole), whole]
  const wrong: [Blob, string][] = [
    [new Blob(['{"exportTime":"2027-01-31"}']), '这不是备份文件'],
    [new Blob([text.slice(0, -100)]), '备份文件不完整，请换一份'],
    [fileOf({ meta }), '备份文件缺少数据'],
    [fileOf({ meta: { ...fieldsOf(meta), formatVersion: '1.10.0' }, data }), '这份备份来自更新的版本，请先更新应用'],
    [fileOf({ meta, data: { ...fieldsOf(data), dreams: [{ id: 1 }] } }), '这份备份来自更新的版本，请先更新应用'],
  ]
  // Some files fail when they are read and others only when they are restored, so both steps are
  // in one chain. The message is also given to `expect`, to tell which case went wrong.
  for (const [file, message] of wrong)
    await expect(
      readBackup(file).then(backup => restoreBackup(backup, yes)),
      message,
    ).rejects.toThrow(message)

  const [long, memos] = ['长'.repeat(300), [{ id: 1, title: '留下' }]]
  const tasks = [{ id: 1, title: '买菜' }, ...[2, 3].map(id => ({ id, title: long }))]
  // Two titles of 300 characters and a nickname as long are refused, which makes the 3 of the
  // first line. Equal reasons are told together, with their number.
  const told = await restoreBackup({ ...whole, data: { tasks, memos }, profile: { nickname: long } }, yes)
  expect(told.split('\n')).toEqual([
    '有 3 条未能恢复：',
    '2 条事项：标题最多 200 个字',
    expect.stringMatching(/^1 条头像和昵称：/),
  ])
  expect([...app.todo().taskList, ...app.memos().memoList].map(({ title }) => title)).toEqual(['买菜', '留下'])
})

test('of too many the newest come back, in their order, and the others are told', async () => {
  const { collectBackup, recordsOf, restoreBackup } = await begin()
  const whole = await collectBackup('1')
  const customTheme = Array.from({ length: 12 }, (_, i) => {
    // In base 16 each number up to 11 is a single character, so every code has the same length:
    // the last one is `theme_` and sixteen times b.
    const themeCode = `theme_${i.toString(16).repeat(16)}`
    return { ...recordFor('customTheme', 0), id: 5000 - i, name: `主题${i}`, themeCode }
  })
  const told = await restoreBackup({ ...whole, data: { customTheme } }, yes)
  expect(told).toBe('有 2 条未能恢复：\n2 条自定义主题：这类记录最多 10 条，请先删除一些')
  // Ten of twelve have room. The ids fall from 5000 to 4989, so the first ten of the list are the
  // newest, and they keep their order.
  expect(await recordsOf('customTheme' as DataType)).toMatchObject(
    customTheme.slice(0, 10).map(({ name }) => ({ name })),
  )
})

test('what was changed since the backup stays, unless its user wants that back', async () => {
  const { app, collectBackup, restoreBackup } = await begin()
  const { UserApi } = await import('@/marlo/api/member/user')
  const memo = await app.memos().createMemo({ title: '清单', content: '旧' })
  const { keepBio } = await import('@/marlo/service/bio')
  await UserApi.updateUser({ nickname: '小明' })
  keepBio('早睡')
  const backup = await collectBackup('1')
  await app.memos().updateMemo({ id: memo!.id, content: '新' })
  await UserApi.updateUser({ nickname: '大明' })
  keepBio('')

  const asked: string[] = []
  // `push` returns the new length, which is at least 1, so this notes the question and then gives
  // the chosen answer.
  const answering = (answer: boolean) => async (question: string) => asked.push(question) > 0 && answer
  async function now() {
    const { nickname, bio } = fieldsOf((await collectBackup('1')).profile)
    return [app.memos().memoList[0]!.content, nickname, bio]
  }
  // After a no, the edited memo and nickname stay. The bio comes back with either answer, and the
  // question doesn't mention it.
  expect([await restoreBackup(backup, answering(false)), await now()]).toEqual(['', ['新', '大明', '早睡']])
  expect([await restoreBackup(backup, answering(true)), await now()]).toEqual(['', ['旧', '小明', '早睡']])
  // By now everything is as in the backup, so nothing is asked: `asked` still holds only two
  // questions.
  expect(await restoreBackup(backup, answering(true))).toBe('')
  const question = '有 1 条内容在备份之后改过。头像或昵称和备份里不同。要换成备份里的样子吗？换下的文字留在历史版本里。'
  expect(asked).toEqual([question, question])
})

test('a long one is kept in pieces and written into a file, and what earlier versions left is read', async () => {
  const { backupTime, keepBackup, keptBackup, readBackup, restoreBackup, writeBackup } = await begin()
  const { ownKey } = await import('@/marlo/offline/keep')
  const { kept } = await import('@/phone/kept')
  const meta = { app: 'Tallora', backupTime: '2027-01-31T08:00:00.000Z', formatVersion: '1.0.0', account: 'another' }
  const tasks = Array.from({ length: 450 }, (_, i) => ({ id: i + 1, title: `事项${i}` }))
  const backup = { meta, profile: {}, data: { tasks, memos: [], goals: [{ id: 1, title: '跑步' }] } }
  // Kept twice on purpose: the second time must replace the pieces of the first, or more keys
  // would be counted below.
  for (let i = 0; i < 2; i++) await keepBackup(backup)
  expect([await keptBackup(), await backupTime()]).toEqual([backup, meta.backupTime])
  expect(await kept.keys(ownKey('tallora-local-backup'))).toHaveLength(1 + 7)

  const files: Blob[] = []
  // There is no page in this test, so `document` is a stub with just the link that is clicked. It
  // is removed at the end, so that later tests don't take it for a real page.
  Object.assign(globalThis, { document: { createElement: () => ({ click() {} }) } })
  onTestFinished(() => void Reflect.deleteProperty(globalThis, 'document'))
  // Collects each file that would be offered for download; the new length of `files` gives every
  // address its own number.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(file => `blob:${files.push(file as Blob)}`)
  await writeBackup(backup)
  expect(await readBackup(files[0]!)).toEqual(backup)

  const rule = { id: 1, name: '归档', trigger: 'task_completed', actions: '[]' }
  // An earlier shape: the whole backup lies under one key, and the rules stand in `customizations`
  // instead of `data`. It must be read as it is, and its rules must still be restored.
  const former = { meta, data: { tasks: [] }, customizations: { automationRules: [rule], customThemes: [] } }
  await kept.write([[ownKey('tallora-local-backup'), former]])
  expect([await keptBackup(), await backupTime()]).toEqual([former, meta.backupTime])
  expect(await restoreBackup(await keptBackup(), yes)).toBe('')
  const { automationService } = await import('@/marlo/service/automation')
  expect(automationService.getRules()).toMatchObject([{ name: '归档' }])
})

test('on a full device lists give way to what fits then, and to nothing else: the last backup stays', async () => {
  const { app, makeBackup, keptBackup } = await begin()
  const { keep } = await import('@/marlo/offline/keep')
  const lists = () => storage.keys().filter(key => key.startsWith('part:'))
  const has = (name: string) => lists().some(key => key.includes(name))
  await makeBackup('1')
  const before = await keptBackup()
  // Long texts make the stored lists big enough for their room to matter below.
  await app.memos().createMemo({ content: '长'.repeat(2000) })
  await app.todo().createTask({ title: '长文', description: '长'.repeat(1000) })
  await Promise.all([app.memos().fetchMemoList(), app.todo().fetchTaskList()])
  app.hide()
  await vi.waitFor(() => expect([has('memo'), has('todo')]).toEqual([true, true]))

  // The device is filled first, then the keys are noted; from here on, new things fit only where
  // something else gives way.
  const [full, all] = [fill(), lists()]
  await expect(makeBackup('2')).rejects.toThrow('手机存储空间不足')
  // The backup wouldn't fit even without the lists, so nothing is given up for it: the lists and
  // the previous backup are both still there.
  expect([await keptBackup(), lists()]).toEqual([before, all])
  const room = all.reduce((sum, key) => sum + storage.length(key), 0)
  // Just under the room that all lists take together, so it fits once they are gone. This time
  // they do give way.
  await keep([['own:7:letter', '长'.repeat(room - 50)]])
  expect(lists()).toEqual([])
  full.mockRestore()
})

// What the app does by itself, and what it brings back.
import type { Page } from '@playwright/test'
import { button, dialog, expect, seeToast, signIn, start, test, top, type } from './fixture'

/** Made on another device; answers the new record's id. */
async function make(page: Page, kind: string, data: object) {
  // Needs a page that is signed in: without a token, JSON.parse of the empty string throws at
  // once.
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  const headers = { authorization: `Bearer ${token}` }
  // Sent beside the app's own code, which learns of the record only when it fetches it.
  const reply = await page.request.post(`/api/tallora/${kind}/create`, { headers, data })
  return (await reply.json()).data
}
/**
 * Makes the task on the server, then finishes it by hand in the app, since it is the app that has
 * to notice. The changed button tells that the click took effect.
 */
async function finishTask(page: Page, title: string) {
  await type(page, `/pages/todo/detail?id=${await make(page, 'task', { title })}`)
  await button(page, '标记完成').click()
  await expect(button(page, '标记未完成')).toBeVisible()
}

test('a rule made in its form writes a memo for each task that is done, after a restart too', async ({
  page,
  server,
}) => {
  const { ask } = await signIn(page, server.address)
  await type(page, '/pages/user/automation-rules')
  await button(page, '创建第一个规则').click()
  // An empty form is sent first, to see that it is refused and stays open.
  await button(page, '创建').click()
  await seeToast(page, '请修正表单错误')
  await top(page).getByPlaceholder('例如：任务完成提醒').fill('记一笔')
  await button(page, /^任务完成/).click()
  await button(page, '＋ 添加动作').click()
  await page.getByText('📝 创建备忘录').click()
  // The missing text is pointed out once the action is added, before another attempt to save.
  await expect(top(page)).toContainText('动作 1 缺少必填项: 备忘内容')
  await top(page).getByRole('textbox', { name: '备忘内容' }).fill('又做完一件事')
  await button(page, '创建').dblclick()
  await expect(top(page)).toContainText('记一笔')
  // Exactly one rule, although the button was clicked twice.
  expect(await ask('automation-rule/list')).toHaveLength(1)

  // what is changed and not saved changes nothing
  await button(page, '编辑').click()
  await top(page).getByRole('textbox', { name: '备忘内容' }).fill('别的')
  await button(page, '取消').click()
  await page.getByRole('button', { name: '放弃' }).click()
  await button(page, '编辑').click()
  // Opened again, the form must show the saved text and not the discarded one.
  await expect(top(page).getByRole('textbox', { name: '备忘内容' })).toHaveValue('又做完一件事')

  await finishTask(page, '交房租')
  await expect.poll(() => ask('memo/list')).toMatchObject([{ content: '又做完一件事' }])
  // The second task is finished after a restart, so the rule has to be loaded again before it can
  // act.
  await start(page)
  await finishTask(page, '写信')
  // Two tasks, two memos: more would mean that the rule ran twice for one task. triggerCount must
  // agree.
  await expect.poll(() => ask('memo/list')).toHaveLength(2)
  await expect.poll(() => ask('automation-rule/list')).toMatchObject([{ triggerCount: 2 }])
})

test('an overwritten diary entry comes back from its history, a deleted one with its pictures from the trash', async ({
  page,
  server,
}) => {
  const { ask } = await signIn(page, server.address)
  const imageUrls = '/static/tallo/feature-diary.svg'
  // Text, picture and mood are all set, so that the overwriting and both recoveries can be checked
  // on each of them.
  const data = { content: '海边的日落', imageUrls, mood: 5 }
  const id = await make(page, 'diary', data)

  await type(page, `/pages/diary/edit?id=${id}`)
  await top(page).getByPlaceholder('记录今天的想法...').fill('写错了')
  await button(page, '难过').click()
  await button(page, '删除图片1').click()
  await button(page, '保存').click()
  // All three are overwritten: the text, the mood from 5 to 1, and the picture, whose removal
  // leaves an empty string.
  await expect.poll(() => ask('diary/list')).toMatchObject([{ content: '写错了', mood: 1, imageUrls: '' }])
  await expect(page).not.toHaveURL(/diary\/edit/) // or its way back would leave the next page, too
  await start(page, `/#/pages/diary/detail?id=${id}`)
  await button(page, '查看历史').click()
  await button(page, /海边的日落/).click()
  await dialog(page).getByRole('button', { name: '恢复此版本' }).dblclick()
  // The old version returns whole, in place of the entry and not as a second one.
  await expect.poll(() => ask('diary/list')).toMatchObject([data])
  // The version just replaced is now in the history itself, so restoring loses nothing.
  await expect(button(page, /写错了/)).toBeVisible()

  await page.goBack()
  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(page).toHaveURL(/index\/apps$/)
  expect(await ask('diary/list')).toEqual([])
  await type(page, '/pages/trash/trash')
  await top(page).getByText('海边的日落').click()
  await expect(top(page)).toContainText('已选择 1 项')
  await button(page, '批量恢复').dblclick()
  await expect(top(page)).toContainText('回收站是空的')
  // The same id shows that the entry itself came back and not a copy; the single item shows that
  // the double click restored it once.
  expect(await ask('diary/list')).toMatchObject([{ id, ...data }])
})

// A task's whole life: a line typed on the bus, and what each page does to it.
import type { Page } from '@playwright/test'
import { addDays, toDateString } from '#core/date'
import { button, card, dialog, expect, installed, keys, seeToast, signIn, test, titles, top, type } from './fixture'

/**
 * Takes the route without its leading `/pages/`, which is added here.
 */
const open = (page: Page, route: string) => type(page, `/pages/${route}`)
const placeholder = (page: Page, text: string | RegExp) => top(page).getByPlaceholder(text)
/**
 * Both dates are worked out again before each test, not once at load, so a run that passes
 * midnight between two tests does not compare with yesterday's date.
 */
let [today, tomorrow] = ['', '']
test.beforeEach(() => {
  today = toDateString(new Date())
  tomorrow = addDays(today, 1)
})

test('a line typed without a network is a task with date, time and tag, and reaches the server once', async ({
  page,
  server,
  context,
}) => {
  const { ask } = await signIn(page, server.address)
  await installed(page)
  await open(page, 'tallora/task/list')
  // The network goes only after sign-in, installation and the opening of the page. All that
  // follows, up to and including the reload, has to work from what the browser holds.
  await context.setOffline(true)
  const line = placeholder(page, /^输入任务/)
  await line.fill('明天下午3点 交房租 #家')
  // A plain string must match the whole text of the list, in which labels and values run together:
  // 类型 任务, 内容 交房租, 日期, 时间 15:00, 标签 家. A missing or additional row fails, and so does a title that
  // keeps the date words or the tag.
  await expect(top(page).locator('dl')).toHaveText(`类型任务内容交房租日期${tomorrow}时间15:00标签家`)
  // The double click stands for an impatient finger. It must make one task, which the server's
  // list proves further down.
  await button(page, '创建').dblclick()
  // The field must be empty before the next line goes in, or the clearing that belongs to the
  // first task could wipe out the second.
  await expect(line).toHaveValue('')
  await line.fill('买牛奶')
  await line.press('Enter')
  await expect(card(page, '买牛奶')).toContainText('待同步')
  await placeholder(page, '搜索任务').fill('房租')
  await expect(card(page, '交房租')).toContainText('明天')

  // The page is loaded again while the network is still off, so the unsent tasks have to outlive
  // the page that took them.
  await page.reload()
  await context.setOffline(false)
  // What the server should hold for the first line: 下午3点 becomes 15:00:00 on tomorrow's date, and
  // the tag loses its `#`.
  const rent = { title: '交房租', dueDate: `${tomorrow}T15:00:00`, tags: '家' }
  // they are sent side by side, and either may arrive first
  const sorted = async () =>
    (await ask('task/list')).sort((a: typeof rent, b: typeof rent) => (a.title < b.title ? -1 : 1))
  // An array must match in length too, so a task sent twice fails here. The sort compares
  // character codes, which puts 买 before 交. A line that names no day has a null due date.
  await expect.poll(sorted).toMatchObject([{ title: '买牛奶', dueDate: null }, rent])
  await expect(card(page, '买牛奶')).not.toContainText('待同步')
  await button(page, '标记为完成：买牛奶').click()
  await expect.poll(() => ask('task/list?status=2')).toMatchObject([{ title: '买牛奶' }])
  expect(await titles(page)).toEqual(['买牛奶'])
})

test('a task goes through every page that edits it and loses nothing', async ({ page, server }) => {
  const { ask } = await signIn(page, server.address)
  // The token is stored as JSON. If there is none, parsing the empty string throws, and the test
  // stops here instead of going on without a session.
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem('token') ?? ''))
  // The task fills more fields than any single step below touches, so that a page which drops what
  // it does not edit is caught. The description carries a block with the end time after the note,
  // and `repeatDays` is out of order on purpose: both must come back as they were sent.
  const task = {
    title: '组会',
    description: '带电脑\n\n[TALLORA_META]{"timeMode":"range","endTime":"16:30"}',
    priority: 2,
    dueDate: `${today}T15:00:00`,
    reminderTime: `${today}T14:30:00`,
    tags: '工作,组里',
    repeatType: 2,
    repeatInterval: 2,
    repeatDays: '3,1',
    subtasks: [{ title: '订房间', completed: false, reminderTime: `${today}T10:00:00` }],
  }
  // Requests made through `page.request` share the cookies of the page but not its local storage,
  // so the token has to be sent by hand.
  const headers = { authorization: `Bearer ${token}` }
  const reply = await page.request.post('/api/tallora/task/create', { data: task, headers })
  const { data: id } = await reply.json()

  await open(page, `todo/detail?id=${id}`)
  await top(page).getByLabel('订房间').check()
  await expect(top(page)).toContainText('子任务 (1/1)')
  await button(page, '编辑').click()
  await placeholder(page, '请输入任务标题').fill('周组会')
  // Two clicks add two rows below 订房间. Only the row at index 1 gets a title, and the blank third
  // one must be dropped on saving: the count then reads 1/2, not 1/3.
  await button(page, '+ 添加').click()
  await button(page, '+ 添加').click()
  await placeholder(page, '子任务标题').nth(1).fill('写纪要')
  await button(page, '保存').dblclick()
  await expect(top(page)).toContainText('子任务 (1/2)')

  await open(page, 'index/schedule')
  await card(page, '周组会').getByText('周组会').click()
  // Only the note is typed here. The block with the end time must survive behind it, as the final
  // comparison of the description shows.
  await dialog(page, '日程').getByLabel('备注').fill('带电脑和线')
  await dialog(page, '日程').getByRole('button', { name: '保存' }).click()
  await expect(dialog(page, '日程')).toBeHidden()

  await open(page, 'todo/list')
  await button(page, '批量操作').click()
  await top(page).getByLabel('全选').click()
  // The tab changes between selecting and moving. The move must still reach the task that was
  // selected before.
  await top(page).getByRole('tab', { name: '已完成' }).click()
  await button(page, '移动').click()
  await page.getByRole('button', { name: '移到明天' }).click()
  await seeToast(page, '已移动')
  // The move shifts the due date, the reminder and the reminder of the subtask by one day and
  // keeps their times: 15:00, 14:30 and 10:00. The spread task demands every other field
  // unchanged, and the lengths allow one task with two subtasks.
  await expect
    .poll(() => ask('task/list'))
    .toMatchObject([
      {
        ...task,
        title: '周组会',
        description: task.description.replace('电脑', '电脑和线'),
        dueDate: `${tomorrow}T15:00:00`,
        reminderTime: `${tomorrow}T14:30:00`,
        subtasks: [{ title: '订房间', completed: true, reminderTime: `${tomorrow}T10:00:00` }, { title: '写纪要' }],
      },
    ])

  await open(page, 'index/todo')
  await dialog(page, '从一件小事开始').getByRole('button', { name: '知道了' }).click()
  await button(page, /^周组会/).click()
  await button(page, '删除').click()
  await page.getByRole('button', { name: '确定' }).click()
  // Waiting for the empty column comes first, because the list of the server is read only once
  // afterwards.
  await expect(top(page)).toContainText('这一栏现在是空的')
  expect(await ask('task/list')).toEqual([])
})

test('a line written on the first tab becomes what it says', async ({ page, server }) => {
  const { ask } = await signIn(page, server.address)
  const field = dialog(page, '记一句').getByRole('textbox')
  const send = async () => {
    await dialog(page, '记一句').getByRole('button', { name: '创建' }).dblclick()
    // The sheet has to close before anything else happens: the reads of the server below do not
    // retry, and the next line needs the sheet closed to open it anew.
    await expect(dialog(page, '记一句')).toBeHidden()
  }
  const write = async (line: string) => {
    await button(page, '记一句').click()
    await field.fill(line)
    await send()
  }
  // This first line does not go through `write`, since the app has to end between filling and
  // sending.
  await button(page, '记一句').click()
  await field.fill('提醒我明天晚上9点给妈妈打电话')
  // The draft must be in storage before the reload, or the page could vanish before the text was
  // kept.
  await expect.poll(() => keys(page)).toContainEqual(expect.stringContaining('form:'))
  await page.reload() // the phone ended the app
  await button(page, '记一句').click()
  await page.getByRole('button', { name: '继续编辑' }).click()
  // Nothing is typed again, so the task can only come from the restored draft.
  await send()
  await expect(card(page, '给妈妈打电话')).toBeVisible()
  // 晚上9点 is 21:00, and 提醒我 sets the reminder to the same moment as the due date. Neither stays in
  // the title.
  const [dueDate, title] = [`${tomorrow}T21:00:00`, '给妈妈打电话']
  expect(await ask('task/list')).toMatchObject([{ title, dueDate, reminderTime: dueDate }])

  await write('记账午饭25元')
  await seeToast(page, '记账 餐饮 ¥25.00') // saved, or kept where the server takes its time
  expect(await ask('account/list')).toMatchObject([{ remark: '午饭', amount: 25, categoryName: '餐饮' }])
  await write('备忘车停在B2层')
  expect(await ask('memo/list')).toMatchObject([{ content: '车停在B2层' }])
})

test('a line becomes what it was read as, though midnight has passed meanwhile', async ({ page, server }) => {
  // The clock is set before the app loads, so the pages never see the real date. The expected
  // dates are written out because `tomorrow` follows the real clock.
  await page.clock.install({ time: '2025-12-31T23:59' })
  const { ask } = await signIn(page, server.address)
  await button(page, '记一句').click()
  const sheet = dialog(page, '记一句')
  await sheet.getByRole('textbox').fill('明天买牛奶')
  await expect(sheet).toContainText('2026-01-01')
  // This is two minutes, not two hours: 23:59 becomes 00:01 on 1 January. Reading 明天 again now
  // would give 2 January, but the sheet has already shown 1 January and must keep to it.
  await page.clock.fastForward('02:00')
  await sheet.getByRole('button', { name: '创建' }).click()
  await expect(sheet).toBeHidden()
  expect(await ask('task/list')).toMatchObject([{ title: '买牛奶', dueDate: '2026-01-01T00:00:00' }])
})

test('what is said becomes a record only after a look at it', async ({ page, server }) => {
  // a browser that hears whatever the test says
  await page.addInitScript(() => {
    // Stopping hands over whatever `said` holds at that moment, as the first alternative of the
    // first result, and then reports the end. The script is added before sign-in because it runs
    // only on pages loaded after it.
    class Recognition {
      onresult = (_event: object) => {}
      onend = () => {}
      start() {}
      stop() {
        this.onresult({ results: [[{ transcript: Reflect.get(window, 'said') }]] })
        this.onend()
      }
      abort() {}
    }
    Object.assign(window, { SpeechRecognition: Recognition })
  })
  const { ask } = await signIn(page, server.address)
  await open(page, 'tallora/task/list')
  const say = async (said: string) => {
    await page.evaluate(said => Object.assign(window, { said }), said)
    await button(page, '语音输入').click()
    await dialog(page, '正在录音').getByRole('button', { name: '点击停止录音' }).click()
    await expect(dialog(page, '正在录音')).toBeHidden()
  }
  const confirm = () => dialog(page, '识别结果').getByRole('button', { name: '确认' }).dblclick()

  await say('添加备忘买牛奶')
  // Read before the confirmation: speaking alone must not have written anything.
  expect(await ask('memo/list')).toEqual([])
  await confirm()
  await expect.poll(() => ask('memo/list')).toHaveLength(1)
  await say('添加任务明天下午三点开会')
  await confirm()
  await expect.poll(() => ask('task/list')).toMatchObject([{ title: '开会', dueDate: `${tomorrow}T15:00:00` }])
  // The memo ends in a full stop that nobody said, while the task title above has none. One entry
  // also shows that the double click on 确认 saved once.
  expect(await ask('memo/list')).toMatchObject([{ content: '买牛奶。' }])

  // Words that name no kind of record end up in the input line, and no task is made of them.
  await say('买面包')
  await confirm()
  await expect(placeholder(page, /^输入任务/)).toHaveValue('买面包。')
  // From here on even words that begin like a command are plain text: they reach the field without
  // a confirmation and without an added full stop, and the count of tasks stays at one.
  await button(page, '语音命令模式').click()
  await say('添加备忘买牛奶')
  await expect(placeholder(page, /^输入任务/)).toHaveValue('添加备忘买牛奶')
  expect(await ask('task/list')).toHaveLength(1)
})

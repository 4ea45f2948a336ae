// A family of three: one list of what is to be done, one of what was spent, and everybody keeps his secrets.
import type { Page } from '@playwright/test'
import { button, card, dialog, expect, installed, keys, seeToast, signIn, test, top, type } from './fixture'

/**
 * The name must match whole: in the dialogs below 加入 would otherwise also match 加入团队.
 */
const confirm = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true }).click()

test('two join by a link and by a code, share what is meant for all, and one is removed', async ({
  page: third,
  server,
  browser,
}) => {
  // Each guest has a context, and so a storage, a session and a network of his own; guests[1] is
  // the second's, and taking it offline leaves the others connected.
  const guests = await Promise.all([1, 2].map(() => browser.newContext({ baseURL: server.address })))
  const [first, second] = (await Promise.all(guests.map(guest => guest.newPage()))) as [Page, Page]
  const { ask, make } = await signIn(first, server.address)
  // The Swedish format is YYYY-MM-DD in local time; toISOString would give the day in UTC, which
  // can be a different one.
  const accountDate = new Date().toLocaleDateString('sv-SE') // today
  // A private expense: it must show up in the first one's own total further down, and not in the
  // family's.
  await make('account', { amount: 99, accountDate })

  await type(first, '/pages/index/apps')
  await button(first, '家庭').click()
  await button(first, '创建家庭').click()
  await dialog(first).getByPlaceholder('输入家庭名称').fill('我们家')
  // Two clicks, one family: `others` below must be empty.
  await dialog(first).getByRole('button', { name: '创建' }).dblclick()
  await expect(button(first, /家庭成员 1 位成员/)).toBeVisible()
  const [{ id, inviteCode }, ...others] = await ask('family/list')
  expect(others).toEqual([])

  const spouse = await signIn(second, server.address)
  await installed(second)
  await second.goto(`/invite?code=${inviteCode}`)
  await expect(dialog(second, '加入家庭').getByPlaceholder('输入邀请码')).toHaveValue(inviteCode)
  await dialog(second).getByPlaceholder('让大家知道你是谁，可不填').fill('小美')
  await confirm(second, '加入')
  await expect(button(second, /家庭成员 2 位成员/)).toBeVisible()
  await expect(top(second)).toContainText('小美（我）')
  // Nothing is done on the first page here; it has to learn of the new member by itself.
  await expect(top(first)).toContainText('小美')

  // the link waits for him while he signs up
  await third.goto(`/invite?code=${inviteCode}`)
  await button(third, '更多登录方式').click()
  await confirm(third, '注册账号')
  await top(third).getByLabel('手机号', { exact: true }).fill('13700137001')
  await top(third).getByLabel('密码', { exact: true }).fill('quiet-water')
  await top(third).getByRole('checkbox').check()
  await button(third, '注册并登录').click()
  const code = dialog(third, '加入家庭').getByPlaceholder('输入邀请码')
  await expect(code).toHaveValue(inviteCode)
  // After a wrong code the dialog stays open with its field, so the next one can be typed over it.
  await code.fill('WRONG')
  await confirm(third, '加入')
  await seeToast(third, '邀请码不正确或已失效')
  // Codes are accepted in lower case too.
  await code.fill(inviteCode.toLowerCase())
  await confirm(third, '加入')
  for (const page of [first, second, third]) await expect(button(page, /家庭成员 3 位成员/)).toBeVisible()

  await button(first, /共享任务/).click()
  await button(first, '新建任务').click()
  await expect(top(first)).toContainText('家庭 我们家')
  await top(first).getByPlaceholder('请输入任务标题').fill('买菜')
  await button(first, '+ 添加').click()
  await top(first).getByPlaceholder('子任务标题').fill('牛奶')
  await button(first, '保存').click()
  await expect(card(first, '买菜')).toBeVisible()
  await button(second, /共享任务/).click()
  await button(second, /^买菜/).click()
  // The second didn't create the task: he may tick its parts and complete it, but gets no button
  // to change or remove it.
  await expect(button(second, /编辑|删除/)).toHaveCount(0)
  await guests[1]!.setOffline(true)
  await top(second).getByLabel('牛奶').check()
  await expect(top(second)).toContainText('待同步')
  await guests[1]!.setOffline(false)
  await button(first, /^买菜/).click()
  await expect(top(first).getByLabel('牛奶')).toBeChecked()
  await button(second, '标记完成').press('Enter') // so soon after a tap there, another would be its echo
  await expect(button(second, '标记未完成')).toBeVisible()
  // A shared task stands in the schedule of the one who created it, and shows there as done once
  // the second has completed it.
  await type(first, '/pages/index/schedule')
  await expect(card(first, '买菜').getByRole('button', { name: /买菜/ }).first()).toHaveAttribute(
    'aria-pressed',
    'true',
  )
  await type(second, '/pages/index/schedule')
  // Waiting for the empty list comes first, since a count of 0 would also hold for a page that
  // hasn't loaded yet.
  await expect(top(second)).toContainText('暂无')
  await expect(card(second, '买菜')).toHaveCount(0)

  await type(second, '/pages/family/expenses')
  await button(second, '记一笔').click()
  await top(second).getByLabel('金额').fill('12.5')
  await button(second, '餐饮').click()
  await button(second, '保存').click()
  await expect(second).toHaveURL(/family\/expenses$/)
  for (const page of [first, second, third]) {
    await type(page, '/pages/family/expenses')
    // Sum, number of expenses and number of members, in this order; the private ¥99.00 is left
    // out.
    await expect(top(page).locator('dd')).toHaveText(['¥12.50', '1', '3'])
  }
  // A shared expense counts for whoever entered it: 12.50 for the second, nothing for the third,
  // and the first keeps his 99.00 alone.
  for (const [page, spent] of [
    [first, '¥99.00'],
    [second, '¥12.50'],
    [third, '¥0.00'],
  ] as const) {
    await type(page, '/pages/account/home')
    await expect(top(page).locator('dd').nth(1)).toHaveText(spent)
  }

  // the phone knows what its user saw of his family
  await type(second, '/pages/family/tasks')
  await expect(card(second, '买菜')).toBeVisible()
  await guests[1]!.setOffline(true)
  // Offline, the reload draws on the service worker and the device's storage, which is why the
  // second page was `installed` earlier.
  await second.reload()
  await expect(card(second, '买菜')).toBeVisible()
  await type(second, '/pages/family/expenses')
  await expect(top(second).locator('dd')).toHaveText(['¥12.50', '1', '3'])
  // Entered by the first while the second has no network. Once back, the second's open page must
  // get from 12.50 to 20.00 and from one expense to two without being reloaded.
  await make('account', { amount: 7.5, accountDate, type: 1, familyId: id })
  await guests[1]!.setOffline(false)
  await expect(top(second).locator('dd')).toHaveText(['¥20.00', '2', '3'])

  await type(third, '/pages/family/tasks')
  await expect(card(third, '买菜')).toBeVisible()
  await button(third, '新建任务').click()
  await top(third).getByPlaceholder('请输入任务标题').fill('浇花')
  await button(third, '保存').click()
  await type(first, '/pages/family/tasks')
  await expect(card(first, '浇花')).toBeVisible()
  // whatever he is doing when he is removed, his phone keeps nothing of theirs
  const copies = async () => (await keys(third)).filter(key => key.startsWith('part:') && key.includes('family'))
  await type(third, '/pages/index/schedule')
  // Makes sure that there are copies to lose; without this the empty list expected after the
  // removal would prove nothing.
  await expect.poll(copies).not.toEqual([])
  await type(first, '/pages/family/members')
  // route.fetch lets the server carry out the removal, and abort makes the page believe that the
  // call failed. It must still end up showing the true list, with one removable member left of
  // two.
  await first.route('**/remove-member*', async route => {
    await route.fetch()
    await route.abort() // the answer gets lost
  })
  await button(first, /移除成员/)
    .last()
    .click()
  await confirm(first, '确定')
  await expect(button(first, /移除成员/)).toHaveCount(1)
  // The third is on his schedule, not on a family page, and his phone must clear the family's data
  // there as well.
  await expect.poll(copies).toEqual([])
  await type(third, '/pages/family/tasks')
  await expect(top(third)).toContainText('未加入家庭')
  await type(first, '/pages/family/tasks')
  await expect(card(first, '买菜')).toBeVisible()
  // The third's own task leaves the family's list together with him, while 买菜 stays; the server's
  // answer to the second then confirms that one task is left.
  await expect(card(first, '浇花')).toHaveCount(0)
  expect(await spouse.ask(`task/list?familyId=${id}`)).toHaveLength(1)
})

test('who loses his place in a team while he writes reads what still holds', async ({ page, server, browser }) => {
  const { ask, make } = await signIn(page, server.address)
  await make('team', { name: '产品组' })
  const [{ id, inviteCode }] = await ask('team/list')
  const others = await browser.newContext()
  const other = await others.newPage()
  await signIn(other, server.address)
  await type(other, '/pages/tallora/team/list')
  await button(other, '创建或加入团队').click()
  await confirm(other, '加入团队')
  await dialog(other, '加入团队').getByPlaceholder('输入邀请码').fill(inviteCode)
  await confirm(other, '加入')
  await expect(button(other, /产品组/)).toBeVisible()
  await installed(other)
  await others.setOffline(true)
  await other.reload()
  await button(other, /产品组/).click()
  await expect(button(other, '退出团队')).toBeVisible()
  await others.setOffline(false)

  await type(page, `/pages/tallora/team/members?id=${id}`)
  // Waits until the button shows the new role, so what follows on the other page is checked after
  // the change has gone through.
  const makeHim = async (role: string) => {
    await button(page, /更改角色/).click()
    await confirm(page, role)
    await expect(button(page, /更改角色/)).toContainText(role)
  }
  // The form is already open when the role is lowered, so the choice to share has to vanish from a
  // page in use.
  await type(other, `/pages/todo/edit?teamId=${id}`)
  await expect(top(other)).toContainText('团队 产品组')
  await makeHim('观察者')
  await expect(top(other)).not.toContainText('共享给')

  await makeHim('管理员')
  await type(other, `/pages/tallora/team/detail?id=${id}`)
  await button(other, '编辑').click()
  await expect(dialog(other, '编辑团队')).toBeVisible()
  // The edit dialog stands open while he loses first the right to edit and then his membership; it
  // must close and not lie over the message.
  await makeHim('成员')
  await button(page, /移除成员/).click()
  await confirm(page, '确定')
  await expect(top(other)).toContainText('你可能已不在其中')
  await expect(dialog(other)).toHaveCount(0)
  await others.close()
})

test('a team counts its people when they are known, and waits for its tasks only to count these', async ({
  page,
  server,
}) => {
  const { ask, make } = await signIn(page, server.address)
  // Holds the matching calls until the returned function is called, and lets later ones through at
  // once, because they wait for the same resolved promise.
  async function holdBack(calls: string) {
    // The empty function satisfies the compiler. The Promise executor runs at once, so `answer` is
    // the real resolver by the time it is returned.
    let answer = () => {}
    const asked = new Promise<void>(resolve => {
      answer = resolve
    })
    await page.route(calls, async route => {
      await asked
      await route.continue()
    })
    return answer
  }
  const tellPeople = await holdBack('**/team/members?*')
  const tellTasks = await holdBack('**/task/list?*teamId=*')
  await make('team', { name: '产品组' })
  const [{ id }] = await ask('team/list')
  const show = (name: string) => type(page, `/pages/tallora/team/${name}?id=${id}`)
  // With the people held back, both pages must say that they are loading and not show the team
  // with a wrong count.
  for (const name of ['analytics', 'members']) {
    await show(name)
    await expect(top(page)).toContainText('加载中')
    await expect(top(page)).not.toContainText('产品组')
  }
  tellPeople()
  await expect(top(page)).toContainText('1 人')
  // The people are known now but the tasks aren't: the members page has shown its count, whereas
  // analytics, which counts tasks, goes on waiting until tellTasks.
  await show('analytics')
  await expect(top(page)).not.toContainText('产品组')
  tellTasks()
  await expect(top(page)).toContainText('1人')
})

// The guide of the first day, and the way from one stage of life to the next.
import { button, expect, seeToast, signIn, start, test, top, type } from './fixture'

test('the guide goes on where it was left, opens the app at its end, and begins anew from its tile', async ({
  page,
  server,
}) => {
  const { ask } = await signIn(page, server.address)
  await button(page, /^新手引导/).click()
  await button(page, /简单模式/).click()
  // The second click must not skip the choice of modules, which the next lines work on.
  await button(page, '下一步').dblclick()
  await button(page, /任务/).click()
  await button(page, /备忘录/).click()
  // Simple mode comes with these two chosen, so the clicks above turned them off; with none left
  // there is no way on. 日记 then becomes the sole choice, as selectedModules shows at the end.
  await expect(button(page, '下一步')).toBeDisabled()
  await button(page, /日记/).click()
  await button(page, '下一步').click()
  await expect(top(page)).toContainText('从简单开始')
  // The server must have the step before the reload, which is to come back to it.
  await expect.poll(() => ask('onboarding/progress')).toMatchObject({ currentStep: 'tips' })

  await page.reload()
  await expect(top(page)).toContainText('从简单开始')
  await button(page, '下一步').click()
  await expect(top(page)).toContainText(/使用模式\s*简单模式\s*启用功能\s*1 个/)
  await button(page, '开始使用').dblclick()
  await expect(button(page, '新建日程')).toBeVisible()
  await expect(button(page, /^新手引导/)).toHaveCount(0)
  expect(await ask('onboarding/progress')).toMatchObject({ selectedModules: ['diary'], completionPercentage: 100 })

  await type(page, '/pages/index/apps')
  await expect(button(page, /还没有日记/)).toBeVisible()
  await expect(button(page, '备忘录')).toHaveCount(0)
  await button(page, '全部功能').click()
  await expect(button(page, '备忘录')).toBeVisible()

  await type(page, '/pages/onboarding/wizard')
  // A guide that is finished leads straight to the schedule; `again=1` is what opens it once more.
  await expect(page).toHaveURL(/index\/schedule$/)
  await expect(button(page, '新建日程')).toBeVisible()
  await type(page, '/pages/onboarding/wizard?again=1')
  // Begun anew, it offers the standard mode and not the simple one chosen before.
  await expect(button(page, /标准模式/)).toHaveAttribute('aria-pressed', 'true')
  await button(page, '跳过').click()
  await expect(page).toHaveURL(/index\/schedule$/)
  expect(await ask('onboarding/progress')).toMatchObject({ selectedModules: [], skipped: true })
})

test('a student becomes a working person, with a break in the middle', async ({ page, server }) => {
  const { ask } = await signIn(page, server.address)
  await type(page, '/pages/tallora/lifestage-profile')
  await button(page, '开始人生转换').click()
  await button(page, /学生/).click()
  // The s flag lets the dot run across line breaks between the recommended items.
  await expect(top(page)).toContainText(/推荐功能.*课程表.*任务.*备忘录/s)
  await button(page, '下一步').click()
  await expect(button(page, '下一步')).toBeDisabled()
  await top(page).getByRole('textbox', { name: '档案名称' }).fill('大三')
  for (const _step of [1, 2, 3]) await button(page, '下一步').click()
  await button(page, '开始使用').dblclick()
  await expect(page).toHaveURL(/tallora\/index$/)

  await type(page, '/pages/tallora/lifestage-wizard')
  await expect(button(page, /学生/)).toHaveAttribute('aria-pressed', 'false')
  await button(page, /职场人士/).click()
  // route.fetch brings the request to the server, but the page never gets the answer. `saved`
  // settles when the server has replied, as done is given the promise of that reply. With `times:
  // 1` later calls pass untouched.
  const saved = new Promise(done => page.route('**/lifestage/wizard', route => done(route.fetch()), { times: 1 }))
  await button(page, '下一步').click()
  await top(page).getByRole('textbox', { name: '档案名称' }).fill('第一份工作')
  await saved // and the app is closed before it hears of that: no question follows

  await start(page, `${server.address}/#/pages/tallora/lifestage-wizard`)
  // The wizard resumes with the name typed after that save; `start` gave the phone time to keep it
  // before leaving.
  await expect(top(page).getByRole('textbox', { name: '档案名称' })).toHaveValue('第一份工作')
  await button(page, '下一步').click()
  await expect(button(page, /任务 推荐/)).toHaveAttribute('aria-pressed', 'true')
  await button(page, /记账/).click()
  await button(page, '下一步').click()
  await expect(top(page)).toContainText('所有记录都会保留')
  await button(page, '下一步').click()
  await expect(top(page)).toContainText('✓ 归档旧档案')
  await button(page, '开始使用').click()
  await expect(page).toHaveURL(/tallora\/index$/)

  await type(page, '/pages/tallora/lifestage-profile')
  await expect(top(page)).toContainText(/第一份工作.*启用了 4 个功能模块/s)
  // Both changes stay in the history; the first, made without an earlier stage, has nothing before
  // its arrow.
  await expect(top(page)).toContainText('学生 → 职场人士')
  await expect(top(page)).toContainText('→ 学生')
  // The old profile is archived with a date and not deleted, and the new one takes its place as
  // primary.
  expect(await ask('lifestage/profile/list')).toMatchObject([
    { profileName: '第一份工作', isPrimary: true, archiveDate: null },
    { profileName: '大三', isPrimary: false, archiveDate: expect.any(String) },
  ])

  await button(page, '开始人生转换').click()
  // Leaving the wizard at its start returns to the profile page.
  await button(page, '跳过').click()
  await seeToast(page, '已取消')
  await expect(page).toHaveURL(/lifestage-profile$/)
})

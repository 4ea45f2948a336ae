/*
 * Checks how a plugin's raw record turns into badges, prices, sample figures and settings. Records
 * go through `normalizePlugin` first, so its defaults are tested along with the functions that use
 * them. A fixed day and a fixed random number make the figures repeatable.
 */
import { expect, test } from 'vitest'
import { downloadText, normalizePlugin, pluginBadge, pluginPrice, reviewStatus, sizeText } from './plugin'
import { figurePeriods, pluginFigures, shortCount } from './plugin-figures'
import { pluginConfigProblem, readPluginConfig } from './plugin-settings'

// Official goes before free on the badge. A missing price is null, not 0, so it isn't free and
// leaves the bare sign.
test.each([
  [{ price: 0, isOfficial: true }, '官方', '免费'],
  [{ price: 0 }, '免费', '免费'],
  [{ price: 9.9 }, '', '¥9.9'],
  [{}, '', '¥'],
])('a plugin with %j wears "%s" and costs "%s"', (record, badge, price) => {
  const plugin = normalizePlugin(record)
  expect([pluginBadge(plugin), pluginPrice(plugin)]).toEqual([badge, price])
})

test('counts and sizes in short', () => {
  expect([9999, 10_000].map(downloadText)).toEqual(['9999', '1.0万'])
  expect([999, 1000, 10_000].map(shortCount)).toEqual(['999', '1.0k', '1.0w'])
  expect([0, 500, 1024, 1024 ** 2].map(sizeText)).toEqual(['未知', '500B', '1.0KB', '1.0MB'])
  // No review state has the number 7, so it reads as a draft.
  expect([2, 7].map(status => reviewStatus(normalizePlugin({ status })).text)).toEqual(['已发布', '草稿'])
})

test('what a plugin brings in a period, and how it is rated', () => {
  const plugin = normalizePlugin({ downloadCount: 1000, installCount: 500, price: 5, averageRating: 4.4 })
  const figuresOf = (value: string, of = plugin) =>
    pluginFigures(of, figurePeriods.find(period => period.value === value)!, '2027-01-01', () => 0.5)
  // With 0.5 the change of downloads is -10 + floor(30 * 0.5) = 5. Revenue is 1000 * 5 * 0.3 * 0.1
  // = 150, of which 98% is 147.
  expect(figuresOf('30d')).toMatchObject({
    downloads: { value: 300, change: 5 },
    installs: { value: 150, change: 7 },
    revenue: { value: 150, change: 5 },
    sales: 90,
    refunds: 6,
    netRevenue: 147,
  })
  expect(figuresOf('all')).toMatchObject({ revenue: { value: 500 }, sales: 300, refunds: 20, netRevenue: 490 })
  expect(figuresOf('all').trend).toHaveLength(30)
  // The trend ends with today, a Friday, and so begins on Saturday.
  expect(
    figuresOf('7d')
      .trend.map(({ label }) => label)
      .join(''),
  ).toBe('六日一二三四五')
  // 100 downloads fall into the week: 100 * 0.75 / 7 is 10.7, rounded down.
  expect(figuresOf('7d').trend[6]).toMatchObject({ value: 10 })
  // The mean of 4.4 rounds to 4 stars, which get 40 + 20 * 0.5 = 50.
  expect(figuresOf('7d').ratings.map(({ percent }) => percent)).toEqual([15, 50, 22, 5, 5])
  // Without ratings, 100 are assumed. The mean is 0, so one star lies just above it and gets 10 +
  // 10 * 0.5 = 15.
  expect(figuresOf('7d', normalizePlugin({})).ratings.map(({ count }) => count)).toEqual([5, 5, 5, 5, 15])
})

test('settings are whole whatever was stored, and only JSON and a priority from 0 to 100 are taken', () => {
  const first = readPluginConfig(undefined)
  expect(first).toEqual({
    enabled: true,
    autoStart: false,
    configData: '{}',
    priority: 50,
    permissions: { dataAccess: false, networkAccess: false },
  })
  const stored = { ...first, enabled: false, permissions: { dataAccess: true, networkAccess: false } }
  expect(readPluginConfig(stored)).toEqual(stored)
  const problem = (configData: string, priority = '50') => pluginConfigProblem({ configData, priority })
  expect(['', '{}', '[1]', '7'].map(text => problem(text))).toEqual([undefined, undefined, undefined, undefined])
  expect(problem('{a: 1}')).toBe('配置数据格式错误，请输入有效的JSON')
  expect(['0', '50.5', '100'].map(priority => problem('', priority))).toEqual([undefined, undefined, undefined])
  // Number('') would be 0 and pass, so empty text is refused separately.
  for (const priority of ['', '-1', '101', 'x']) expect(problem('', priority)).toBe('优先级必须在0-100之间')
})

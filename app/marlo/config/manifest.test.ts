/*
 * Holds the page catalogue against the route table and against fixed counts, so a page that is
 * added, moved or regrouped shows up here. Both tests read `entries`, which joins the main pages
 * and the packages into one list of full routes.
 */
import { expect, test } from 'vitest'
import { PageManifest } from './manifest'
import { routes } from './routes'

const { pages, subPackages } = PageManifest
const entries = [
  ...pages.map(page => ({ ...page, route: page.path })),
  ...subPackages.flatMap(({ root, pages }) => pages.map(page => ({ ...page, route: `${root}/${page.path}` }))),
]
/**
 * `Object.fromEntries` makes the keys strings, so a missing value is counted under "undefined".
 */
const countBy = (fieldOf: (entry: (typeof entries)[number]) => unknown) => {
  const counts = new Map<unknown, number>()
  for (const entry of entries) counts.set(fieldOf(entry), (counts.get(fieldOf(entry)) ?? 0) + 1)
  return Object.fromEntries(counts)
}

test('the catalogue holds the pages of the route table, in its order, under the same titles', () => {
  expect(entries.map(({ route, style }) => [route, style.navigationBarTitleText])).toEqual(
    routes.map(({ meta }) => [meta.route, meta.navigationBar.titleText]),
  )
})

test('what the catalogue says of its special pages adds up; all others are alike', () => {
  expect(countBy(({ meta }) => meta?.auth)).toMatchObject({ true: 29, false: 53 })
  // The 12 are 11 test pages and privacy-unlock; the 16 are 9 ungrouped pages and 7 without
  // `meta`.
  expect(countBy(({ meta }) => meta?.sync)).toMatchObject({ false: 12, undefined: 16 })
  expect(countBy(({ meta }) => meta?.group)).toMatchObject({
    商城: 6,
    Test: 9,
    认证: 2,
    商品: 5,
    订单中心: 2,
    用户中心: 7,
    分销商城: 7,
    分销中心: 1,
    应用: 1,
    通用: 3,
    优惠券: 2,
    客服: 1,
    支付: 2,
    营销活动: 5,
    undefined: 16,
  })
  expect(entries.filter(({ meta }) => meta && meta.title === undefined).map(({ route }) => route)).toEqual([
    'pages/goods/comment/add',
  ])
})

// The catalogue of the app's pages: what each is called, which group it belongs to and whom it shows. Nothing reads it
// while the app runs. Paths, order, titles and styles are those of the route table.
import type { Route } from './routes'
import { routes, tabs } from './routes'

/**
 * A missing key differs from false: without `auth` the catalogue doesn't say whom the page is for.
 */
interface PageMeta {
  /** The page shows what belongs to the signed-in user. */
  auth?: boolean
  /**
   * False for the test pages and privacy-unlock, true for the others that have a group, and
   * missing where the group is.
   */
  sync?: boolean
  title?: string
  group?: string
}
/**
 * A page in `uncatalogued` has no `meta` at all; its path and style are still listed.
 */
interface PageEntry {
  /** Without a leading "/"; in a package relative to its root. */
  path: string
  /** A second address. */
  aliasPath?: string
  style: {
    navigationBarTitleText?: string
    enablePullDownRefresh?: boolean
    navigationStyle?: 'custom'
    /** Settings of the phone build. */
    phone?: { titleNView: false } | { softinputMode: 'adjustResize' }
  }
  meta?: PageMeta
}

/** Packages that load apart from the main one, each with its group. */
const packages: Record<string, string> = {
  'pages/goods': '商品',
  'pages/order': '订单中心',
  'pages/user': '用户中心',
  'pages/commission': '分销商城',
  'pages/app': '应用',
  'pages/public': '通用',
  'pages/coupon': '优惠券',
  'pages/chat': '客服',
  'pages/pay': '支付',
  'pages/activity': '营销活动',
}
/**
 * Routes before this one form the main package, the rest are shared out by root. The cut keeps
 * pages/user/setting in the main package although it begins with a package's root. From here on, a
 * page under none of the roots would drop out of the catalogue. If the path were renamed, -1 would
 * put all pages but the last into the main package.
 */
const mainLength = routes.findIndex(({ path }) => path === '/pages/goods/index')

/** Pages of several folders, each line "folder page page…". */
function pagesIn(lines: string) {
  // Trimming matters: an indented line would otherwise yield an empty first word as its folder.
  // "user address/edit" gives "pages/user/address/edit".
  const folders = lines.split('\n').map(line => line.trim().split(/\s+/))
  return new Set(folders.flatMap(([folder, ...pages]) => pages.map(page => `pages/${folder}/${page}`)))
}
/**
 * Taken by position: rows 2 to 12 of the route table, from the API test to the performance test. A
 * row put in before or among them shifts this range and the next, so adjust both.
 */
const tests = new Set(routes.slice(2, 13).map(({ meta }) => meta.route))
/**
 * Rows 13 to 15: dashboard builder, dashboard and reports. They are for anyone, as the tests are,
 * but keep `sync` and the usual group.
 */
const builders = new Set(routes.slice(13, 16).map(({ meta }) => meta.route))

const ofTheUser = pagesIn(`index user todo schedule apps planning profile
  memo list detail edit
  countdown list detail edit
  account home add list statistics categories wallets budget
  period home calendar record summary settings
  diary list detail edit timeline
  goods comment/add`)
/**
 * Only part of the pages with `auth` false; `metaOf` adds the tests, the builders and three whole
 * packages.
 */
const ofAnyone = pagesIn(`index index page
  auth login
  public protocol
  onboarding wizard
  tallora account/payment-integration account/bank-integration account/review-queue
  app sign
  coupon detail
  chat index
  pay recharge recharge-log
  activity groupon/order`)
/** Steps on the way to something else. */
const ungrouped = pagesIn(`goods comment/add
  user address/edit
  order detail confirm aftersale/apply aftersale/return-delivery aftersale/detail aftersale/log express/log`)
/**
 * Unlike the ungrouped, which lose only `sync` and `group`, these get no `meta`.
 */
const uncatalogued = pagesIn(`index login
  goods comment/list
  public error webview
  pay index result
  activity groupon/detail`)

const shop = pagesIn('index index user category cart search page')
const signIn = pagesIn(`auth login
  public protocol`)
/**
 * Keep chat/index out of here: its `softinputMode` is spread later under the same key `phone` and
 * would replace this setting.
 */
const withoutTitleView = pagesIn(`index schedule apps
  test uni-safe-area`)

/** Where the catalogue calls a page by another name than the page itself. */
const titles: Record<string, string> = {
  'pages/index/todo': '事项中心',
  'pages/index/schedule': '日程中心',
  'pages/index/apps': '应用中心',
  'pages/index/planning': '规划中心',
  'pages/index/profile': '个人中心',
  'pages/index/records': '记录中心',
  'pages/tallora/index': 'Tallora首页',
  'pages/profile/privacy-unlock': '隐私验证',
  'pages/auth/login': '统一登录',
  'pages/index/page': '自定义页面',
  'pages/template/index': '智能模板库',
  'pages/goods/index': '普通商品',
  'pages/order/list': '用户订单',
  'pages/order/aftersale/list': '售后订单',
  'pages/user/info': '用户信息',
  'pages/user/goods-collect': '商品收藏',
  'pages/user/goods-log': '浏览记录',
  'pages/user/address/list': '地址管理',
  'pages/user/goods_details_store/index': '地址管理',
  'pages/user/wallet/money': '用户余额',
  'pages/user/wallet/score': '用户积分',
  'pages/commission/index': '分销中心',
  'pages/commission/wallet': '用户佣金',
  'pages/coupon/detail': '优惠券详情',
  'pages/activity/groupon/order': '拼团订单',
}
const aliases: Record<string, string> = { 'pages/index/index': '/', 'pages/tallora/index': '/tallora' }

/**
 * The order of the checks decides. The commission wallet comes first, as its package would make it
 * 分销商城. The root comes next, and is '' in the main package, where pages/public/protocol can thus
 * reach 认证. The API and sync tests fall through to 'Tallora', which leaves 9 of 11 tests in
 * 'Test'.
 */
function groupOf(route: string, root: string) {
  if (route === 'pages/commission/wallet') return '分销中心'
  if (root) return packages[root]!
  if (shop.has(route)) return '商城'
  if (signIn.has(route)) return '认证'
  return tests.has(route) && !/debug|sync/.test(route) ? 'Test' : 'Tallora'
}

function metaOf(route: string, titleText: string | undefined, root: string): PageMeta {
  // Matches the package's root, not the route: pages/user/info is for anyone, while
  // pages/user/setting, with root '', gets no `auth`.
  const isForAnyone =
    ofAnyone.has(route) || tests.has(route) || builders.has(route) || /order|user|commission/.test(root)
  const auth = ofTheUser.has(route) ? true : isForAnyone ? false : undefined
  // `??` falls back to the page's own title only where `titles` has none, and would keep an empty
  // one.
  const title = route === 'pages/goods/comment/add' ? undefined : (titles[route] ?? titleText)
  return {
    ...(auth !== undefined && { auth }),
    ...(title !== undefined && { title }),
    ...(!ungrouped.has(route) && {
      sync: !tests.has(route) && route !== 'pages/profile/privacy-unlock',
      group: groupOf(route, root),
    }),
  }
}

/**
 * With a root, its length and the slash are cut off: for "pages/goods", 11 characters long,
 * "pages/goods/comment/add" becomes "comment/add".
 */
function entry({ meta: { route, navigationBar, ...flags } }: Route, root = ''): PageEntry {
  const { titleText, style } = navigationBar
  const alias = aliases[route]
  return {
    path: root ? route.slice(root.length + 1) : route,
    ...(alias && { aliasPath: alias }),
    style: {
      ...(titleText !== undefined && { navigationBarTitleText: titleText }),
      ...(flags.enablePullDownRefresh !== undefined && { enablePullDownRefresh: flags.enablePullDownRefresh }),
      ...(style && { navigationStyle: style }),
      ...(withoutTitleView.has(route) && { phone: { titleNView: false } }),
      ...(flags.softinputMode && { phone: { softinputMode: flags.softinputMode } }),
    },
    ...(!uncatalogued.has(route) && { meta: metaOf(route, titleText, root) }),
  }
}

export const PageManifest = {
  /** Components are found by their tags. */
  components: {
    autoscan: true,
    tags: {
      'm-<name>': 'marlo/components/m-<name>/m-<name>',
      'mu-<name>': 'marlo/ui/mu-<name>/mu-<name>',
    },
  },
  pages: routes.slice(0, mainLength).map(route => entry(route)),
  subPackages: Object.keys(packages).map(root => ({
    root,
    pages: routes
      .slice(mainLength)
      .filter(({ meta }) => meta.route.startsWith(`${root}/`))
      .map(route => entry(route, root)),
  })),
  globalStyle: {
    navigationBarTextStyle: 'black',
    navigationBarTitleText: '栖木商城',
    navigationBarBackgroundColor: '#FFFFFF',
    backgroundColor: '#FFFFFF',
    navigationStyle: 'custom',
    alipay: {
      titleImage: '',
      gestureBack: 'YES',
      allowsBounceVertical: 'NO',
      transparentTitle: 'always',
      navigationStyle: 'custom',
      titlePenetrate: 'YES',
    },
  },
  tabBar: {
    custom: true,
    color: '#9ca3af',
    selectedColor: '#6366f1',
    backgroundColor: '#ffffff',
    borderStyle: 'white',
    list: tabs,
  },
}

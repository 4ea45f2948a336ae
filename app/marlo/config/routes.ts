/*
 * Builds the table of the app's pages once, as the module loads. `titles` lists the pages by
 * folder; each folder and name are joined into a route, which `describe` turns into a `Route`. On
 * the way it looks the route up in `tabs`, `refreshable` and `drawOwnBar` and compares it with
 * `entryPage`, so a page's traits are set there and not beside its title. The order of the rows
 * counts: the page catalogue picks some by position and splits its packages at the goods index.
 */
import { appsTabRoute, homeTabRoute, planningTabRoute, profileTabRoute } from './entries'

/** A page as the app knows it before it runs. */
export interface Route {
  /** With a leading "/". */
  path: string
  /**
   * What doesn't apply to a page is left out instead of being set to false or undefined.
   */
  meta: {
    /** Without a leading "/". */
    route: string
    /**
     * On one page alone, the one that `entryPage` names.
     */
    isEntry?: true
    /** At the root of the page stack: going back from here leaves the app. */
    isQuit?: true
    /**
     * Comes and goes together with `tabBarIndex`, and brings `isQuit` with it.
     */
    isTabBar?: true
    /**
     * Counts from 0, which is the schedule tab, so compare it with undefined; a test for truth
     * would miss that tab.
     */
    tabBarIndex?: number
    /**
     * Set for the routes in `refreshable`.
     */
    enablePullDownRefresh?: boolean
    /**
     * A missing `titleText` and an empty one differ: privacy-unlock has none, while index/page and
     * public/webview have ''. `style` is present only for the pages in `drawOwnBar`.
     */
    navigationBar: { titleText?: string; style?: 'custom'; type: 'default' }
    /**
     * Only the chat page has it. On Android this mode shrinks the window when the keyboard opens,
     * which keeps an input at the bottom in view.
     */
    softinputMode?: 'adjustResize'
  }
}

/**
 * Without a leading "/", since it is compared with bare routes. It is no tab, yet it gets `isQuit`
 * as the tabs do.
 */
export const entryPage = 'pages/index/index'
/** Their order fixes `tabBarIndex`; the bar itself draws them in an order of its own. */
export const tabs = [
  { pagePath: homeTabRoute.slice(1), text: '日程' },
  { pagePath: appsTabRoute.slice(1), text: '应用' },
  { pagePath: planningTabRoute.slice(1), text: '规划' },
  { pagePath: profileTabRoute.slice(1), text: '我的' },
]

/** Every page and its title, in runs that share a folder; the order is the catalogue's. */
const titles: [folder: string, pages: Record<string, string | undefined>][] = [
  ['pages/index/', { index: '首页', user: '个人中心' }],
  ['pages/debug/', { 'api-test': 'API 测试' }],
  ['pages/sync/', { test: '同步测试' }],
  ['pages/test/', { 'onboarding-tip': 'Onboarding Tip Test', 'uni-safe-area': '安全区域测试' }],
  [
    'pages/tallora/',
    {
      'test-base-chart/index': 'Base Chart Test',
      'visualization/test-trend/index': 'Trend Chart Test',
      'visualization/test-heatmap/index': 'Heat Map Test',
      'visualization/test-scatter/index': 'Scatter Plot Test',
      'visualization/test-categorical/index': 'Categorical Charts Test',
      'visualization/test-export/index': 'Export Function Test',
      'visualization/test-performance/index': 'Performance Test',
      'dashboard-builder/index': '仪表板构建器',
      'dashboard/index': '仪表板',
      'reports/index': '报告',
    },
  ],
  [
    'pages/index/',
    { todo: '事项', schedule: '日程', apps: '应用', planning: '规划', profile: '我的', records: '记录' },
  ],
  [
    'pages/tallora/',
    {
      index: '今日总览',
      diary: '月度日记',
      'diary-edit': '写日记',
      'lifestage-wizard': '人生阶段转换',
      'lifestage-profile': '人生档案',
      'insights/index': '洞察',
      'task/list': '今日任务',
    },
  ],
  ['pages/notification/', { index: '通知中心', settings: '通知设置' }],
  ['pages/profile/', { 'privacy-unlock': undefined }],
  [
    'pages/tallora/',
    {
      'plugin-marketplace/index': '插件市场',
      'plugin-detail/index': '插件详情',
      'plugin-manager/index': '插件管理',
      'plugin-config/index': '插件配置',
      'plugin-developer/index': '开发者中心',
      'plugin-analytics/index': '数据分析',
      'habit-tracker/index': '打卡日历',
      'reading-log/index': '阅读日志',
      'team/list': '团队列表',
      'team/detail': '团队详情',
      'team/members': '团队成员',
      'team/analytics': '团队分析',
    },
  ],
  ['pages/index/', { category: '商品分类', cart: '购物车', login: '登录' }],
  ['pages/auth/', { login: '登录' }],
  ['pages/public/', { protocol: '协议说明' }],
  ['pages/onboarding/', { wizard: '新手引导' }],
  ['pages/index/', { search: '搜索', page: '' }],
  ['pages/todo/', { list: '全部事项', detail: '事项详情', edit: '新建事项' }],
  ['pages/template/', { index: '智能模板', detail: '模板详情', create: '创建模板' }],
  ['pages/memo/', { list: '备忘录', detail: '备忘录详情', edit: '新建备忘录' }],
  ['pages/countdown/', { list: '纪念日', detail: '纪念日详情', edit: '新建纪念日' }],
  ['pages/version-history/', { list: '版本历史' }],
  ['pages/trash/', { trash: '回收站' }],
  ['pages/focus/', { timer: '专注计时器', stats: '专注统计', history: '专注历史', detail: '会话详情' }],
  ['pages/goal/', { list: '目标管理', detail: '目标详情', edit: '新建目标', checkin: '目标打卡' }],
  ['pages/habit/', { list: '习惯打卡', detail: '习惯详情', edit: '编辑习惯', dashboard: '习惯数据' }],
  [
    'pages/schedule/',
    {
      week: '课程表',
      list: '全部课程',
      edit: '课程编辑',
      'assignment-edit': '作业编辑',
      'assignment-list': '作业列表',
      'exam-edit': '考试编辑',
      'exam-list': '考试列表',
      'semester-edit': '学期编辑',
      'semester-manage': '学期管理',
    },
  ],
  [
    'pages/account/',
    {
      home: '记账',
      add: '新增账目',
      list: '账单列表',
      statistics: '账单统计',
      categories: '分类管理',
      wallets: '钱包管理',
      budget: '预算管理',
    },
  ],
  [
    'pages/tallora/',
    {
      'account/payment-integration': '支付集成设置',
      'account/bank-integration': '银行账户绑定',
      'account/review-queue': '交易审核队列',
    },
  ],
  [
    'pages/period/',
    { home: '生理期', calendar: '周期日历', record: '记录生理期', summary: '健康汇总', settings: '周期设置' },
  ],
  ['pages/diary/', { list: '日记', detail: '日记详情', edit: '写日记', timeline: '日记时间轴' }],
  [
    'pages/family/',
    {
      index: '家庭',
      members: '家庭成员',
      invite: '邀请成员',
      calendar: '家庭日历',
      tasks: '家庭任务',
      expenses: '家庭开支',
    },
  ],
  ['pages/workspace/', { index: '工作空间', page: '页面详情', public: '公共空间' }],
  [
    'pages/user/',
    {
      setting: '设置',
      customization: '个性化定制',
      'custom-theme-editor': '自定义主题',
      'dashboard-layout-editor': '仪表板布局',
      'automation-rules': '自动化规则',
      'automation-rule-editor': '编辑自动化规则',
      'icon-customization': '图标自定义',
    },
  ],
  [
    'pages/goods/',
    {
      index: '商品详情',
      groupon: '拼团商品',
      seckill: '秒杀商品',
      point: '积分商品',
      list: '商品列表',
      'comment/add': '评价商品',
      'comment/list': '商品评价',
    },
  ],
  [
    'pages/order/',
    {
      detail: '订单详情',
      confirm: '确认订单',
      list: '我的订单',
      'aftersale/apply': '申请售后',
      'aftersale/return-delivery': '退货物流',
      'aftersale/list': '售后列表',
      'aftersale/detail': '售后详情',
      'aftersale/log': '售后进度',
      'express/log': '物流轨迹',
    },
  ],
  [
    'pages/user/',
    {
      info: '我的信息',
      'goods-collect': '我的收藏',
      'goods-log': '我的足迹',
      'address/list': '收货地址',
      'address/edit': '编辑地址',
      'goods_details_store/index': '自提门店',
      'wallet/money': '我的余额',
      'wallet/score': '我的积分',
    },
  ],
  [
    'pages/commission/',
    {
      index: '分销',
      wallet: '我的佣金',
      goods: '推广商品',
      order: '分销订单',
      team: '我的团队',
      promoter: '推广人排行榜',
      'commission-ranking': '佣金排行榜',
      withdraw: '申请提现',
    },
  ],
  ['pages/app/', { sign: '签到中心' }],
  ['pages/public/', { setting: '系统设置', richtext: '富文本', faq: '常见问题', error: '错误页面', webview: '' }],
  ['pages/coupon/', { list: '领券中心', detail: '优惠券' }],
  ['pages/chat/', { index: '客服' }],
  ['pages/pay/', { index: '收银台', result: '支付结果', recharge: '充值余额', 'recharge-log': '充值记录' }],
  [
    'pages/activity/',
    {
      'groupon/detail': '拼团详情',
      'groupon/order': '我的拼团',
      index: '营销商品',
      'groupon/list': '拼团活动',
      'seckill/list': '秒杀活动',
      'point/list': '积分商城',
    },
  ],
]

/**
 * Written without "pages/", which is put in front of each name: "trash/trash" becomes
 * "pages/trash/trash". The list must start right after the backtick, as leading white space would
 * add an empty name. A name that matches no page raises no error and simply has no effect.
 */
const refreshable = new Set(
  `index/index index/user index/todo index/schedule index/apps index/planning index/profile index/records
  tallora/dashboard/index tallora/reports/index tallora/index tallora/diary tallora/lifestage-profile
  tallora/insights/index tallora/task/list tallora/plugin-marketplace/index tallora/plugin-manager/index
  tallora/plugin-developer/index tallora/habit-tracker/index tallora/reading-log/index tallora/account/review-queue
  notification/index template/index trash/trash workspace/index workspace/page workspace/public
  order/list activity/groupon/order`
    .split(/\s+/)
    .map(route => `pages/${route}`),
)
/**
 * Full routes this time, with nothing put in front. The page catalogue passes the resulting style
 * on as `navigationStyle`.
 */
const drawOwnBar = new Set([
  'pages/index/schedule',
  'pages/index/apps',
  'pages/test/uni-safe-area',
  'pages/profile/privacy-unlock',
  'pages/auth/login',
  'pages/public/protocol',
  'pages/onboarding/wizard',
])

/**
 * Expects the route without a leading "/" and adds one for `path` only. An undefined title is left
 * out of the result, an empty one is kept.
 */
function describe(route: string, titleText: string | undefined): Route {
  // Works because `tabs` has cut the leading "/" from its addresses; with it no page would match.
  // Gives -1 for a page that is no tab.
  const tabBarIndex = tabs.findIndex(tab => tab.pagePath === route)
  const isTab = tabBarIndex >= 0
  // Spreading false adds no key, so each condition either contributes its flags or leaves no
  // trace. pages/index/schedule gets `isQuit`, `isTabBar`, `tabBarIndex` 0,
  // `enablePullDownRefresh` and a custom bar; pages/memo/list gets just its route and a titled
  // default bar.
  return {
    path: `/${route}`,
    meta: {
      route,
      ...(route === entryPage && { isEntry: true }),
      ...((route === entryPage || isTab) && { isQuit: true }),
      ...(isTab && { isTabBar: true, tabBarIndex }),
      ...(refreshable.has(route) && { enablePullDownRefresh: true }),
      ...(route === 'pages/chat/index' && { softinputMode: 'adjustResize' }),
      navigationBar: {
        ...(titleText !== undefined && { titleText }),
        ...(drawOwnBar.has(route) && { style: 'custom' }),
        type: 'default',
      },
    },
  }
}

/**
 * Stays below the sets and `tabs`, because `describe` runs at once and reading a `const` before
 * its declaration throws. Folders come as a list of pairs, so that one such as "pages/index/" can
 * return further down without its pages being merged. `Object.entries` keeps the pages in written
 * order as long as no name is a whole number, which would move to the front of its run. A page
 * listed twice would appear twice, as nothing removes duplicates.
 */
export const routes = titles.flatMap(([folder, pages]) =>
  Object.entries(pages).map(([name, title]) => describe(folder + name, title)),
)

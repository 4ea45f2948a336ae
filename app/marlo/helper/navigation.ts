// No page uses this yet: which text names a page, and how it comes into the title of the app's window.
import { lookUp } from '#core/value'
import { usePage } from '@/phone/hooks'
import { pages, setTitle } from '@/phone/nav'
import { translateOrFallback } from './translate'

/** Names of the pages' titles among the translations, by folder. */
const names: Record<string, Record<string, string>> = {
  'pages/index/': {
    index: 'schedule',
    user: 'profile',
    todo: 'todo',
    schedule: 'schedule',
    apps: 'apps',
    planning: 'planning',
    profile: 'profile',
    records: 'records',
    category: 'category',
    cart: 'cart',
    login: 'login',
    search: 'search',
    page: 'customPage',
  },
  'pages/api/': { test: 'apiTest' },
  'pages/sync/': { test: 'syncTest' },
  'pages/test/': { 'onboarding-tip': 'onboardingTip' },
  'pages/tallora/': {
    index: 'tallora',
    diary: 'diary',
    'diary-edit': 'diaryEdit',
    'insights/index': 'insights',
    'task/list': 'taskList',
    'plugin-marketplace/index': 'pluginMarketplace',
    'plugin-detail/index': 'pluginDetail',
    'plugin-manager/index': 'pluginManager',
    'plugin-config/index': 'pluginConfig',
    'plugin-developer/index': 'pluginDeveloper',
    'plugin-analytics/index': 'pluginAnalytics',
    'habit-tracker/index': 'habitTracker',
    'reading-log/index': 'readingLog',
    'team/list': 'teamList',
    'team/detail': 'teamDetail',
    'team/members': 'teamMembers',
    'team/analytics': 'teamAnalytics',
  },
  'pages/notification/': { index: 'notification', settings: 'notificationSettings' },
  'pages/auth/': { login: 'unifiedLogin' },
  'pages/onboarding/': { wizard: 'onboardingWizard' },
  'pages/todo/': { list: 'todoList', detail: 'todoDetail', edit: 'todoEdit' },
  'pages/memo/': { list: 'memoList', detail: 'memoDetail', edit: 'memoEdit' },
  'pages/countdown/': { list: 'countdownList', detail: 'countdownDetail', edit: 'countdownEdit' },
  'pages/version-history/': { list: 'versionHistory' },
  'pages/trash/': { trash: 'trash' },
  'pages/focus/': { timer: 'focusTimer', stats: 'focusStats', history: 'focusHistory', detail: 'focusDetail' },
  'pages/goal/': { list: 'goalList', detail: 'goalDetail', edit: 'goalEdit', checkin: 'goalCheckin' },
  'pages/habit/': { list: 'habitList', detail: 'habitDetail', edit: 'habitEdit', dashboard: 'habitDashboard' },
  'pages/schedule/': {
    week: 'scheduleWeek',
    list: 'scheduleList',
    edit: 'scheduleEdit',
    'assignment-edit': 'scheduleAssignmentEdit',
    'exam-list': 'scheduleExamList',
    'semester-manage': 'scheduleSemesterManage',
  },
  'pages/account/': {
    home: 'accountHome',
    add: 'accountAdd',
    list: 'accountList',
    statistics: 'accountStatistics',
    categories: 'accountCategories',
    wallets: 'accountWallets',
    budget: 'accountBudget',
  },
  'pages/period/': {
    home: 'periodHome',
    calendar: 'periodCalendar',
    record: 'periodRecord',
    summary: 'periodSummary',
    settings: 'periodSettings',
  },
  'pages/diary/': { list: 'diaryList', detail: 'diaryDetail', timeline: 'diaryTimeline' },
  'pages/family/': {
    index: 'family',
    members: 'familyMembers',
    invite: 'familyInvite',
    calendar: 'familyCalendar',
    tasks: 'familyTasks',
    expenses: 'familyExpenses',
  },
  'pages/user/': {
    setting: 'userSetting',
    customization: 'userCustomization',
    'custom-theme-editor': 'customThemeEditor',
    'dashboard-layout-editor': 'dashboardLayoutEditor',
    'automation-rules': 'automationRules',
    'automation-rule-editor': 'automationRuleEditor',
    'icon-customization': 'iconCustomization',
    info: 'userInfo',
    'goods-collect': 'userGoodsCollect',
    'goods-log': 'userGoodsLog',
    'address/list': 'addressList',
    'address/edit': 'addressEdit',
    'wallet/money': 'walletMoney',
    'wallet/score': 'walletScore',
  },
  'pages/goods/': {
    index: 'goodsDetail',
    groupon: 'goodsGroupon',
    seckill: 'goodsSeckill',
    point: 'goodsPoint',
    list: 'goodsList',
    'comment/add': 'goodsCommentAdd',
    'comment/list': 'goodsCommentList',
  },
  'pages/order/': {
    detail: 'orderDetail',
    confirm: 'orderConfirm',
    list: 'orderList',
    'aftersale/apply': 'aftersaleApply',
    'aftersale/return-delivery': 'aftersaleReturnDelivery',
    'aftersale/list': 'aftersaleList',
    'aftersale/detail': 'aftersaleDetail',
    'aftersale/log': 'aftersaleLog',
    'express/log': 'expressLog',
  },
  'pages/commission/': {
    index: 'commission',
    wallet: 'commissionWallet',
    goods: 'commissionGoods',
    order: 'commissionOrder',
    team: 'commissionTeam',
    promoter: 'commissionPromoter',
    'commission-ranking': 'commissionRanking',
    withdraw: 'commissionWithdraw',
  },
  'pages/app/': { sign: 'appSign' },
  'pages/public/': { setting: 'publicSetting', richtext: 'richtext', faq: 'faq', error: 'error', webview: 'webview' },
  'pages/coupon/': { list: 'couponList', detail: 'couponDetail' },
  'pages/chat/': { index: 'chat' },
  'pages/pay/': { index: 'payIndex', result: 'payResult', recharge: 'payRecharge', 'recharge-log': 'payRechargeLog' },
  'pages/activity/': {
    'groupon/detail': 'activityGrouponDetail',
    'groupon/order': 'activityGrouponOrder',
    index: 'activityIndex',
    'groupon/list': 'activityGrouponList',
    'seckill/list': 'activitySeckillList',
    'point/list': 'activityPointList',
  },
}

/**
 * Flattens the table to one entry per route by joining folder and page: 'pages/goods/' and
 * 'comment/add' become 'pages/goods/comment/add', with the key 'pages.goodsCommentAdd'. A folder's
 * name has to end in "/", as nothing is put between the two. Routes may share a key, as
 * pages/index/index and pages/index/schedule both have 'pages.schedule', so a key can't be turned
 * back into its route. The test of this table expects a new entry's route to be registered.
 */
export const routeTitleKeys: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(names).flatMap(([folder, titles]) =>
    Object.entries(titles).map(([page, name]) => [folder + page, `pages.${name}`]),
  ),
)

/**
 * What the functions below need of a translator. They pass '' as the fallback, so that a missing
 * translation can be told from a found one; for that, an implementation has to hand back the
 * fallback and not the key. One without `t` counts as no translator at all.
 */
interface Translator {
  t?: (key: string, fallback: string) => string
}

/** `route` as the route table writes it: without a leading "/". */
export const getTitleKey = (route: string) => lookUp(routeTitleKeys, route)

/** Without a translator: the title of the page on top, whichever route is asked about. */
export function getPageTitle(route: string, translator?: Translator) {
  // A route outside the table ends here with '', and neither the translator nor the page stack is
  // asked. A leading "/" leads to the same.
  const key = getTitleKey(route)
  if (!key) return ''
  // `??` moves on to the page only where there is no translator or it has no `t`; a translator's
  // '' is the answer as it stands. `||` is for the page's side: an empty title there, or no page
  // at all, leaves the key, such as 'pages.memoList'.
  return translator?.t?.(key, '') ?? (pages().at(-1)?.title || key)
}

/**
 * Takes a key or plain text: a translator is given it as a key first, and without a translator it
 * becomes the title as it is.
 */
export function setNavigationTitle(text: string, translator?: Translator) {
  const title = translator?.t?.(text, '') ?? text
  // An empty translation leaves the window the title it has, instead of blanking it.
  if (title) setTitle(title)
}

/**
 * Looks the route up first, so one outside the table changes nothing. Without a translator the key
 * itself, say 'pages.memoList', becomes the title.
 */
export function setTitleForRoute(route: string, translator?: Translator) {
  const key = getTitleKey(route)
  if (key) setNavigationTitle(key, translator)
}

/** The title of the page that calls it. */
export function usePageTitle() {
  const translator = { t: translateOrFallback }
  // Read once, when usePageTitle is called; the functions below go on with this route even when
  // another page has come on top since.
  const currentPath = usePage().route
  return {
    currentPath,
    // Nothing is set until the page calls this.
    setPageTitle: () => setTitleForRoute(currentPath, translator),
    getCurrentPageTitle: () => getPageTitle(currentPath, translator),
    // Goes past the route table, so a page needs no key there for it.
    setCustomTitle: (text: string) => setNavigationTitle(text, translator),
  }
}

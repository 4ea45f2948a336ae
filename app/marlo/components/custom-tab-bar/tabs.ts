import { appsTabRoute, homeTabRoute, planningTabRoute, profileTabRoute } from '@/marlo/config/entries'

/** The home tabs as the user sees them; `covers` are the beginnings of the routes that belong to a tab. */
export const tabs = [
  {
    key: 'schedule',
    pagePath: homeTabRoute,
    text: '日程',
    icon: 'calendar-days',
    covers: ['/pages/index/index', homeTabRoute],
  },
  {
    key: 'planning',
    pagePath: planningTabRoute,
    text: '规划',
    icon: 'target',
    covers: [planningTabRoute],
  },
  {
    key: 'apps',
    pagePath: appsTabRoute,
    text: '应用',
    icon: 'layout-grid',
    covers: [
      appsTabRoute,
      '/pages/memo/',
      '/pages/countdown/',
      '/pages/account/',
      '/pages/diary/',
      '/pages/period/',
      '/pages/schedule/',
    ],
  },
  {
    key: 'profile',
    pagePath: profileTabRoute,
    text: '我的',
    icon: 'user',
    covers: ['/pages/index/user', profileTabRoute, '/pages/user/'],
  },
] as const

/** The tab to light: the one that the page names, else the one its route belongs to, else the first. */
export const litTab = (key: string, route: string) =>
  tabs.find(tab => tab.key === key) ?? tabs.find(tab => tab.covers.some(start => route.startsWith(start))) ?? tabs[0]

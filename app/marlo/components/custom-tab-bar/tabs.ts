import { appsTabRoute, homeTabRoute, planningTabRoute, profileTabRoute } from '@/marlo/config/entries'

/** The home tabs as the user sees them; `icon` is drawn as a line in a square of 24; `covers` are the beginnings of the routes that belong to a tab. */
export const tabs = [
  {
    key: 'schedule',
    pagePath: homeTabRoute,
    text: '日程',
    icon: 'M8 2v3M16 2v3M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM3 9h18M8 14h.01M12 14h.01M16 14h.01',
    covers: ['/pages/index/index', homeTabRoute],
  },
  {
    key: 'planning',
    pagePath: planningTabRoute,
    text: '规划',
    icon: 'M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18zM12 7.5a4.5 4.5 0 1 1 0 9 4.5 4.5 0 0 1 0-9zM12 12h.01',
    covers: [planningTabRoute],
  },
  {
    key: 'apps',
    pagePath: appsTabRoute,
    text: '应用',
    icon: 'M4 4h6v6H4zM14 4h6v6h-6zM14 14h6v6h-6zM4 14h6v6H4z',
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
    icon: 'M19 21v-2a4 4 0 0 0-4-4H9a4 4 0 0 0-4 4v2M12 3a4 4 0 1 1 0 8 4 4 0 0 1 0-8z',
    covers: ['/pages/index/user', profileTabRoute, '/pages/user/'],
  },
] as const

/** The tab to light: the one that the page names, else the one its route belongs to, else the first. */
export const litTab = (key: string, route: string) =>
  tabs.find(tab => tab.key === key) ?? tabs.find(tab => tab.covers.some(start => route.startsWith(start))) ?? tabs[0]

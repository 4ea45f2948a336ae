/** The home tabs as the user sees them; `covers` are the beginnings of the routes that belong to a tab. */
export const tabs = [
  {
    key: 'schedule',
    pagePath: '/pages/index/schedule',
    text: '日程',
    icon: 'calendar-days',
    covers: ['/pages/index/index', '/pages/index/schedule'],
  },
  {
    key: 'planning',
    pagePath: '/pages/index/planning',
    text: '规划',
    icon: 'target',
    covers: ['/pages/index/planning'],
  },
  {
    key: 'apps',
    pagePath: '/pages/index/apps',
    text: '应用',
    icon: 'layout-grid',
    covers: [
      '/pages/index/apps',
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
    pagePath: '/pages/index/profile',
    text: '我的',
    icon: 'user',
    covers: ['/pages/index/user', '/pages/index/profile', '/pages/user/'],
  },
] as const

/** The tab to light: the one that the page names, else the one its route belongs to, else the first. */
export const litTab = (key: string, route: string) =>
  tabs.find(tab => tab.key === key) ?? tabs.find(tab => tab.covers.some(start => route.startsWith(start))) ?? tabs[0]

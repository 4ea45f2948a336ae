/*
 * Holds what the whole app shares: its name and version, the ways of sharing, the tab bar and the
 * query for a tab page. `init` fills most of it with fixed values, then sets the theme and, for a
 * signed-in user, runs the user store's `loginAfter`. Page parameters travel apart from that: one
 * page puts them down before a tab switch, and the tab page reads and clears them.
 */
import { defineStore } from 'pinia'
import type { Fields } from '#core/value'
import { appInfo, env } from '@/marlo/config'
import { translateOrFallback } from '@/marlo/helper/translate'
import { useSysStore } from './sys'
import { useUserStore } from './user'

interface TabbarItem {
  text: string
  url: string
  iconUrl: string
  activeIconUrl: string
}
interface Basic {
  theme?: string
  tabbar?: { mode: number; style: Record<string, string>; items: TabbarItem[] }
}

/**
 * The label is translated when this runs and kept as a plain string. Page and icon are named
 * apart, since they can differ: 'planning' shows tab-growth.svg.
 */
const tabItem = (key: string, text: string, page: string, icon: string): TabbarItem => ({
  text: translateOrFallback(`tabbar.${key}`, text),
  url: `/pages/index/${page}`,
  iconUrl: `/static/tallo/tab-${icon}.svg`,
  activeIconUrl: `/static/tallo/tab-${icon}-active.svg`,
})

export const useAppStore = defineStore('app', {
  state: () => ({
    /** What a tab page was called with: a tab switch carries no query. */
    paramsForTabbar: {} as Fields,
    info: { name: '', logo: '', version: '', copyright: '', copytime: '', cdnurl: '', filesystem: '' },
    platform: {
      share: { methods: [] as string[], forwardInfo: {} as Fields, posterInfo: {} as Fields, linkAddress: '' },
      bind_mobile: 0,
    },
    template: {
      basic: {} as Basic,
      home: { style: {}, data: [] as unknown[] },
      user: { style: {}, data: [] as unknown[] },
    },
    shareInfo: {} as Fields,
    has_wechat_trade_managed: 0,
  }),
  actions: {
    // The plain values are set before the first await, so they can be read while the theme and the
    // user are still loading.
    async init() {
      this.info = {
        name: '澄序记',
        logo: '',
        version: appInfo.version,
        copyright: '生活管理超级应用',
        copytime: 'Quenmark MVP',
        cdnurl: '',
        filesystem: 'public',
      }
      this.platform = {
        share: {
          methods: ['forward', 'link'],
          linkAddress: env.webBaseUrl,
          posterInfo: {},
          forwardInfo: { title: '澄序记', image: '', desc: '澄序每一天，把今天安排得更清楚' },
        },
        bind_mobile: 0,
      }
      this.template.basic = {
        theme: 'blue',
        tabbar: {
          mode: 1,
          style: { color: '#94A3B8', activeColor: '#1D4ED8', bgType: 'color', bgColor: 'rgba(255,255,255,0.92)' },
          items: [
            tabItem('schedule', '日程', 'schedule', 'schedule'),
            tabItem('apps', '应用', 'apps', 'records'),
            tabItem('planning', '规划', 'planning', 'growth'),
            tabItem('user', '我的', 'profile', 'user'),
          ],
        },
      }
      // Only `basic` and `home` are set anew; `template.user` keeps what it had.
      this.template.home = { style: {}, data: [] }
      this.shareInfo = {}
      this.has_wechat_trade_managed = 0
      await useSysStore().setTheme(this.template.basic.theme)
      const user = useUserStore()
      // Comes after the theme, and only with a login; without one `init` still answers true.
      if (user.isLogin) await user.loginAfter()
      return true
    },
    setParamsForTabbar(params: Fields = {}) {
      this.paramsForTabbar = params
    },
    // Puts a new object in place, so parameters that a page has already taken out stay whole.
    clearParamsForTabbar() {
      this.paramsForTabbar = {}
    },
  },
})

export default useAppStore

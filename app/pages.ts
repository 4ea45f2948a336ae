// The app's pages, as the page stack needs them. A page's file is found by its route.
import type { Component } from 'vue'
import { AppConfig } from '@/marlo/config'
import { entryPage, routes } from '@/marlo/config/routes'
import type { Pages } from '@/phone/nav'
import * as login from './pages/auth/login.vue'
// these two come with the first load: one round trip less at the start
import * as entry from './pages/index/index.vue'

type Load = () => Promise<{ default: Component }>
/** Pages that only those who build the app see. */
const workshop = import.meta.env.DEV ? import.meta.glob<{ default: Component }>('./pages/{dev,debug}/*.vue') : {}
const files: Record<string, Load> = {
  ...import.meta.glob<{ default: Component }>([
    './pages/**/*.vue',
    '!**/parts/**',
    '!**/{dev,debug}/**',
    '!./pages/index/index.vue',
    '!./pages/auth/login.vue',
  ]),
  ...workshop,
  './pages/index/index.vue': async () => entry,
  './pages/auth/login.vue': async () => login,
}

const registered: Pages['routes'] = Object.fromEntries(
  routes
    .filter(({ meta }) => `./${meta.route}.vue` in files)
    .map(({ meta }) => [
      meta.route,
      { title: meta.navigationBar.titleText ?? '', pullDownRefresh: meta.enablePullDownRefresh ?? false },
    ]),
)
for (const file in workshop) registered[file.slice(2, -4)] ??= { title: '工作间', pullDownRefresh: false }

async function load(route: string): Promise<Component> {
  return (await files[`./${route}.vue`]!()).default
}

export const pages: Pages = {
  routes: registered,
  tabs: AppConfig.tabBar.list.map(({ pagePath }) => `/${pagePath}`),
  entry: `/${entryPage}`,
  login: '/pages/auth/login',
  load,
}

/*
 * Puts the phone's modules on one global object and mounts a small app around them, so that tests
 * can call them through page.evaluate. The routes are handed to nav before PageStack is mounted.
 * All of them but one show the same sample component.
 */
import '@/marlo/style/theme.css'
import '@/marlo/style/elements.css'
import { createApp } from 'vue'
import * as canvas from '@/phone/canvas'
import * as clipboard from '@/phone/clipboard'
import { cover } from '@/phone/covers'
import * as feedback from '@/phone/feedback'
import { kept } from '@/phone/kept'
import * as nav from '@/phone/nav'
import * as network from '@/phone/network'
import PageStack from '@/phone/PageStack.vue'
import * as pictures from '@/phone/pictures'
import { keepSocket } from '@/phone/socket'
import { storage } from '@/phone/storage'
import { ring } from '@/phone/tones'
import * as transfer from '@/phone/transfer'
import Sample from './sample.vue'

/**
 * Spread into one flat object: where two modules export the same name, the later one wins.
 */
const tools = {
  ...nav,
  ...feedback,
  ...canvas,
  ...clipboard,
  ...network,
  ...pictures,
  ...transfer,
  storage,
  kept,
  cover,
  keepSocket,
  ring,
  log: [] as string[],
  endRefresh() {},
}
declare global {
  var phone: typeof tools
}
globalThis.phone = tools

const names = [
  'index/entry',
  'tab/one',
  'tab/two',
  'memo/list',
  'memo/detail',
  'memo/late',
  'auth/login',
  'lock/unlock',
]
nav.start({
  routes: Object.fromEntries(
    names.map(name => [`pages/${name}`, { title: name, pullDownRefresh: name.startsWith('tab') }]),
  ),
  tabs: ['/pages/tab/one', '/pages/tab/two'],
  entry: '/pages/index/entry',
  login: '/pages/auth/login',
  // The dynamic import gives memo/late a file of its own in the build, fetched only when the page
  // is opened. That lets a test have it missing through the site's release.
  load: async route => (route === 'pages/memo/late' ? (await import('./late.vue')).default : Sample),
})
createApp(PageStack).mount('#app')

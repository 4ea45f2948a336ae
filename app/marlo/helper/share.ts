// What pages say about themselves when they are shared, and the codes that travel with shared links.
import { lookUp, textOf } from '#core/value'
import { BrokerageApi } from '@/marlo/api/trade/brokerage'
import { isAnswered } from '@/marlo/offline/delivery'
import { addQuery } from '@/marlo/request/query'
import { router } from '@/marlo/router'
import { useAppStore } from '@/marlo/store/app'
import { useUserStore } from '@/marlo/store/user'
import { keepFromLink, takeFromLink } from './link'
import { cdn } from './url'

/** The pages that can be shared, by their code. All but the home page show one record, whose id travels along. */
export const sharePages = { home: '1', goods: '2', groupon: '3', seckill: '4', point: '5', grouponDetail: '6' } as const
const home = '/pages/index/index'
const routes: Record<string, string> = {
  [sharePages.home]: home,
  [sharePages.goods]: '/pages/goods/index',
  [sharePages.groupon]: '/pages/goods/groupon',
  [sharePages.seckill]: '/pages/goods/seckill',
  [sharePages.point]: '/pages/goods/point',
  [sharePages.grouponDetail]: '/pages/activity/groupon/detail',
}
/** Codes count from 1 into these lists. */
const platforms = ['H5', 'WechatOfficialAccount', 'WechatMiniProgram', 'App']
const sources = ['forward', 'poster', 'link']

interface Content {
  title?: string
  desc?: string
  image?: string
  params?: { page?: string; query?: string | number }
}
/** What the poster shows: with the type "user" an invitation to the app, else something that is sold. */
export interface Poster {
  type: string
  title?: string
  image?: string
  price?: string | number
  original_price?: string | number
  grouponNum?: number
}
export interface ShareInfo {
  title: string
  desc: string
  image: string
  path: string
  link: string
  query: string
  poster: Poster
  forward: { path?: string }
}

/** By which page, as what and how something was shared. */
function spmOf(page: string, id = '') {
  const sharer = useUserStore().userInfo.id ?? 0
  return [sharer, page, id, platforms.indexOf('App') + 1, sources.indexOf('link') + 1].join('.')
}

/** The address of the app itself, with who recommends it. */
const invitation = () =>
  `${useAppStore().platform.share.linkAddress}/#${addQuery('/pages/index/schedule', { spm: spmOf(sharePages.home) })}`

function getShareInfo(content: Content = {}, poster: Poster = { type: 'user' }): ShareInfo {
  const { title = '', desc = '', image = '', params = {} } = content
  const { methods, linkAddress } = useAppStore().platform.share
  const page = params.page ?? sharePages.home
  const id = textOf(params.query)
  const spm = spmOf(page, id)
  const path = addQuery(lookUp(routes, page) ?? home, id ? { id } : {})
  const pathWithCode = addQuery(path, { spm })
  return {
    title,
    desc,
    image: cdn(image),
    path,
    link: `${linkAddress}/#${pathWithCode}`,
    query: spm,
    poster,
    forward: methods.includes('forward') ? { path: pathWithCode } : {},
  }
}

/** Reads the code of a shared link: remembers who shared it, and opens what was shared. */
function decryptSpm(code: string) {
  const [shareId = '', page = '', id = '', platform = '', from = ''] = code.split('.')
  const route = lookUp(routes, page) ?? ''
  const hasRecord = route !== '' && route !== home
  const query = hasRecord ? { id } : {}
  if (shareId && shareId !== '0') {
    keepFromLink('shareId', shareId)
    if (useUserStore().isLogin) void bindBrokerageUser()
  }
  if (hasRecord) router.go(route, query)
  const entry = (list: string[], number: string) => list[Number(number) - 1] ?? ''
  return { spm: code, shareId, page: route, query, platform: entry(platforms, platform), from: entry(sources, from) }
}

/** Makes the user who shared the link the referrer of the one signed in. */
async function bindBrokerageUser(shareId?: string) {
  const bind = async (bindUserId: string) =>
    isAnswered(await BrokerageApi.bindBrokerageUser({ bindUserId }, { silent: true }))
  await (shareId ? bind(shareId) : takeFromLink('shareId', bind))
}

export const shareHelper = {
  invitation,
  getShareInfo,
  /** For platforms that share a page by a button of their own; a phone app has none. */
  updateShareInfo(_info: ShareInfo) {},
  decryptSpm,
  bindBrokerageUser,
}

import type { Fields } from '#core/value'
import { tabs } from '@/marlo/config/routes'
import { showShareModal } from '@/marlo/helper/modal'
import { writeQuery } from '@/marlo/request/query'
import { useAppStore } from '@/marlo/store/app'
import { back, pages, push, redirect, switchTab } from '@/phone/nav'

/** '/pages/memo/detail?id=5', 'https://…', 'action:showShareModal', or a record of a page and its query. */
export type Target = string | { url: string; params?: Fields }

const webPage = '/pages/public/webview'

/** Page and query of a target. Values are encoded here, and decoded once by the page that opens. */
function resolve(target: Target, params: Fields) {
  if (typeof target !== 'string') return [target.url, writeQuery(target.params)] as const
  const [path = '', query = ''] = target.startsWith('http')
    ? [webPage, writeQuery({ url: target })]
    : target.split('?', 2)
  return [path, [query, writeQuery(params)].filter(Boolean).join('&')] as const
}

function decode(text = '') {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // was never encoded
  }
}
const readQuery = (query: string) =>
  Object.fromEntries(
    query
      .split('&')
      .filter(Boolean)
      .map(pair => pair.split('=').map(decode))
      .map(([name, value = '']) => [name, value]),
  )

/** Nobody waits for a move, and one that fails leaves the page as it is. */
const start = (move: Promise<void>) => void move.catch(() => {})

function go(target: Target, params: Fields = {}, options: { redirect?: boolean } = {}) {
  if (typeof target === 'string' && target.startsWith('action:')) {
    if (target === 'action:showShareModal') showShareModal()
    return
  }
  const [path, query] = resolve(target, params)
  if (tabs.some(({ pagePath }) => `/${pagePath}` === path)) {
    useAppStore().setParamsForTabbar(readQuery(query))
    return start(switchTab(path))
  }
  const address = query ? `${path}?${query}` : path
  start(options.redirect ? redirect(address) : push(address))
}

/** How pages reach one another. */
export const router = {
  go,
  /** Like `go`, in place of the present page. */
  redirect: (target: Target, params?: Fields) => go(target, params, { redirect: true }),
  back: () => start(back()),
  /** Whether there is a page to go back to. */
  hasHistory: () => pages().length > 1,
}

// Links from outside that are no page's own address: '/invite?code=5' say.
import type { Query } from './open-pages'

/**
 * Someone may have come by such a link: the page that is answered for it opens. The server sends the app itself under
 * such an address, since the service worker of an installed app lets no redirect through.
 */
export function followLink(pageOf: (path: string, query: Query) => string | undefined) {
  const page = pageOf(location.pathname, Object.fromEntries(new URLSearchParams(location.search)))
  if (page) history.replaceState(null, '', `/#${page}`)
}

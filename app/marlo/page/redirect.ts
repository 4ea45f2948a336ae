import { router } from '@/marlo/router'

/** How edit pages leave after a save: the given page takes their place. */
export function redirectToPage(route: string) {
  if (route) router.redirect(route.startsWith('/') ? route : `/${route}`)
}

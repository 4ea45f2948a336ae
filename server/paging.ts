// Lists that are read page by page.
import { whole } from './fields'

/** What a page is asked for by. */
export const paging = { pageNo: whole, pageSize: whole.or(10) }
export interface Page {
  pageNo: number
  pageSize: number
}

/** Where it lies in its list. */
export function placeOf({ pageNo, pageSize }: Page, most = 100) {
  const limit = Math.min(Math.max(pageSize, 1), most)
  return { limit, offset: (Math.max(pageNo, 1) - 1) * limit }
}

/*
 * Pages through the browsing history and removes from it, either the products in `spuIds` or
 * everything at once.
 */
import { del, fields, get } from '../table'

export const BrowseHistoryApi = {
  getBrowseHistoryPage: get('/product/browse-history/page', { query: fields, loading: false }),
  deleteBrowseHistory: del('/product/browse-history/delete', { body: ['spuIds'], toast: '删除成功' }),
  cleanBrowseHistory: del('/product/browse-history/clean', { toast: '清空成功' }),
}

export default BrowseHistoryApi

/*
 * Lists what was deleted, restores it or removes it for good. An item is removed by its id in the
 * path, a batch by an array of ids as the whole body.
 */
import type { Id } from '#core/value'
import { del, fields, get, of, post, productApi } from '../table'

/**
 * Deleting one item, a batch and the expired ones are all DELETEs under the same prefix, told
 * apart by the last segment, so 'batch' and 'cleanup' can't serve as ids.
 */
export const TrashApi = productApi({
  getTrashList: get('/tallora/trash', { query: ['dataType?'], loading: '正在加载回收站...' }),
  getTrashListAlias: get('/tallora/trash/list', { query: ['dataType?'], loading: '正在加载回收站...' }),
  getTrashPage: get('/tallora/trash/page', { query: fields, loading: '正在加载回收站...' }),
  getTrashItem: get('/tallora/trash/get', { query: ['id'], loading: false }),
  restoreFromTrash: post('/tallora/trash/restore/<id>', { query: ['deviceId?'], loading: '正在恢复...' }),
  permanentlyDelete: del('/tallora/trash/<id>', { loading: '正在删除...' }),
  batchPermanentlyDelete: del('/tallora/trash/batch', { body: of<Id[]>, loading: '正在批量删除...' }),
  cleanupExpired: del('/tallora/trash/cleanup', { loading: '正在清理过期记录...' }),
})

export default TrashApi

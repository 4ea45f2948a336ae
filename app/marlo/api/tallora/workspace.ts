/*
 * Maps the server's workspace, page, block, database, property, view, template and activity paths
 * to calls, and computes nothing itself. Plain records go through `recordApi`; what a record needs
 * beyond that stands in a `productApi` table. Four of the objects join both kinds by spreading
 * them into one. A query is declared either as a list of names or as `fields`.
 */
import { del, fields, get, post, productApi, recordApi } from '../table'

export const SpaceApi = recordApi('/tallora/workspace')
export const PageApi = recordApi('/tallora/page')
export const BlockApi = recordApi('/tallora/block')

/** What others made public, and parts of the lists. */
export const WorkspaceApi = productApi({
  getFavoriteWorkspaceList: get('/tallora/workspace/favorite-list'),
  getPublicWorkspaceList: get('/tallora/workspace/public-list', { query: fields }),
  getPageListByWorkspace: get('/tallora/page/list-by-workspace', { query: ['workspaceId'] }),
  getPageListByParent: get('/tallora/page/list-by-parent', { query: ['parentId'] }),
  getTrashPageList: get('/tallora/page/trash-list'),
  restorePage: post('/tallora/page/restore', { query: ['id'] }),
  getBlockListByPage: get('/tallora/block/list-by-page', { query: ['pageId'] }),
  getBlockListByParent: get('/tallora/block/list-by-parent', { query: ['parentBlockId'] }),
})

/**
 * The second spread comes later, so its `list` wins should `recordApi` bring a key of that name;
 * turning the two round could change the path behind `list`.
 */
export const DatabaseApi = {
  ...recordApi('/tallora/database'),
  ...productApi({ list: get('/tallora/database/list-by-page', { query: fields }) }),
}
export const PropertyApi = {
  ...recordApi('/tallora/property'),
  ...productApi({ list: get('/tallora/property/list-by-database', { query: fields }) }),
}
export const ViewApi = {
  ...recordApi('/tallora/view'),
  ...productApi({
    list: get('/tallora/view/list-by-database', { query: fields }),
    setDefault: post('/tallora/view/set-default', { query: ['id'] }),
  }),
}
/**
 * As above, the named calls must follow the record calls. `rate` sends two query values, with `id`
 * before `rating`.
 */
export const ContentTemplateApi = {
  ...recordApi('/tallora/template'),
  ...productApi({
    list: get('/tallora/template/user-list', { query: fields }),
    system: get('/tallora/template/system-list'),
    public: get('/tallora/template/public-list'),
    byCategory: get('/tallora/template/list-by-category', { query: ['category'] }),
    use: post('/tallora/template/increment-usage', { query: ['id'] }),
    rate: post('/tallora/template/rate', { query: ['id', 'rating'] }),
  }),
}
/** What was done in a space. */
export const ActivityApi = productApi({
  list: get('/tallora/activity/list-by-workspace', { query: ['workspaceId'] }),
  create: post('/tallora/activity/create', { body: fields }),
  clear: del('/tallora/activity/clear', { query: ['workspaceId'] }),
})

export default WorkspaceApi

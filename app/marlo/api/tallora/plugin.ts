import { fields, get, post, productApi, put } from '../table'

/** The plugin pages show their own loading states, and say themselves that a plugin is gone. */
export const PluginApi = productApi({
  search: get('/tallora/plugin/search', { query: fields, loading: false }),
  getDetail: get('/tallora/plugin/detail?id=<id>', { loading: false, silent: true }),
  incrementDownloadCount: post('/tallora/plugin/increment-download', {
    query: ['id'],
    loading: false,
    silent: true,
    outcome: false,
  }),
  installPlugin: post('/tallora/plugin/install', { query: ['id'], loading: false }),
  getPluginListByStatus: get('/tallora/plugin/list-by-status', { query: ['status'], loading: false }),
  deactivatePlugin: put('/tallora/plugin/deactivate', { query: ['id'] }),
})

export default PluginApi

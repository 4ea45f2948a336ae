/*
 * Sends and lists customer service messages for a signed-in user; only sending shows an indicator.
 */
import { fields, get, post } from '../table'

export const KeFuApi = {
  sendKefuMessage: post('/promotion/kefu-message/send', {
    body: fields,
    auth: true,
    loading: '发送中',
    toast: '发送成功',
  }),
  getKefuMessageList: get('/promotion/kefu-message/list', { query: fields, auth: true, loading: false }),
}

export default KeFuApi

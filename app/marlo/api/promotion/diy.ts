/*
 * Reads page designs: the template in use, one by id, or a single page, whose errors are shown.
 */
import { get } from '../table'

export const DiyApi = {
  getUsedDiyTemplate: get('/promotion/diy-template/used', { loading: false, silent: true }),
  getDiyTemplate: get('/promotion/diy-template/get', { query: ['id'], loading: false, silent: true }),
  getDiyPage: get('/promotion/diy-page/get', { query: ['id'], loading: false }),
}

export default DiyApi

/*
 * Lists the dictionary entries of one type, given by name.
 */
import { get } from '../table'

export const DictApi = {
  getDictDataListByType: get('/system/dict-data/type', { query: ['type'] }),
}

export default DictApi

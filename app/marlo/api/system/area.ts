/*
 * Fetches the tree of areas in one call without values.
 */
import { get } from '../table'

export const AreaApi = {
  getAreaTree: get('/system/area/tree'),
}

export default AreaApi

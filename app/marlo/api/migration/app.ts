// No page uses these calls yet.
import { listOf } from '#core/value'
import { get } from '../table'

/**
 * Room ids go out joined by commas as a single `ids` value, not as a list.
 */
export const MpLiveApi = {
  mplive: {
    getRoomList: get('app/mplive/getRoomList', { query: ['ids'], sends: ({ ids }) => ({ ids: listOf(ids).join() }) }),
    getMpLink: get('app/mplive/getMpLink'),
  },
}

export default MpLiveApi

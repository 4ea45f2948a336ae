import type { Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { get } from '../table'

const rooms = get('app/mplive/getRoomList', { query: ['ids'] })

export const MpLiveApi = {
  mplive: {
    getRoomList: Object.assign((ids: Id[], options?: CallOptions) => rooms(ids.join(','), options), {
      endpoint: rooms.endpoint,
    }),
    getMpLink: get('app/mplive/getMpLink'),
  },
}

export default MpLiveApi

import { text } from '../fields'
import { aboutUser } from '../member/users'
import { routes } from '../routes'

/** Words for the codes that records carry; what isn't here has none yet. */
const dictionaries: Record<string, { value: string; label: string }[]> = {
  common_status: [
    { value: '0', label: '开启' },
    { value: '1', label: '关闭' },
  ],
}

export default routes('/system', {
  'GET /dict-data/type': {
    open: true,
    query: { type: text(100) },
    run: ({ query }) => (Object.hasOwn(dictionaries, query.type) ? dictionaries[query.type] : []),
  },
  'GET /user/get': { run: ({ user, house }) => aboutUser(house, user.id) },
})

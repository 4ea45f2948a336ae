import { text } from '../fields'
import { aboutUser } from '../member/users'
import { routes } from '../routes'

/** Those that most people have their account with. */
const banks = ['工商银行', '建设银行', '农业银行', '中国银行', '交通银行', '招商银行', '邮储银行']

/** Words for the codes that records carry; what isn't here has none yet. */
const dictionaries: Record<string, { value: string; label: string }[]> = {
  common_status: [
    { value: '0', label: '开启' },
    { value: '1', label: '关闭' },
  ],
  brokerage_bank_name: banks.map(name => ({ value: name, label: name })),
}

export default routes('/system', {
  'GET /dict-data/type': {
    open: true,
    query: { type: text(100) },
    run: ({ query }) => (Object.hasOwn(dictionaries, query.type) ? dictionaries[query.type] : []),
  },
  'GET /user/get': { run: ({ user, house }) => aboutUser(house, user.id) },
})

import { accountType } from '#core/account'
import { usualCategories } from '#core/accountCategory'
import { text } from '../fields'
import { once } from '../firsts'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { entryType } from './account'

const categories = records(
  'accountCategory',
  {
    name: text(20).named('分类名称').required,
    icon: text(10).named('图标'),
    remark: text(100).named('备注'),
    type: entryType,
  },
  { filters: ['type'] },
)

function makeUsual(user: Owner) {
  for (const type of ['expense', 'income'] as const)
    for (const [name, icon] of Object.entries(usualCategories[type]).reverse())
      categories.create(user, { name, icon, type: accountType[type] })
}

export default routes('/tallora', routes('/account/category', categories.crud), {
  'GET /category/list': {
    query: categories.asked,
    run: ({ user, query }) => {
      once(user, 'accountCategory', () => makeUsual(user))
      return categories.list(user, query)
    },
  },
})

import { accountType } from '#core/account'
import { categoryFields, firstCategories, formerCategories } from '#core/accountCategory'
import { lookUp } from '#core/value'
import { type Db, Sql, sql } from '../database'
import { makeOnce } from '../firsts'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const categories = records('accountCategory', categoryFields, {
  filters: ['type'],
  offline: true,
  title: category => category.name,
  makeFirst,
  steps: [
    db => {
      for (const { id, name, type } of firstCategories)
        db.run(sql`UPDATE accountCategory SET tempId = ${id} WHERE id IN
            (SELECT min(id) FROM accountCategory WHERE name = ${name} AND type = ${type} GROUP BY owner)`)
    },
  ],
})

function makeFirst(user: Owner): void {
  if (!makeOnce(user, categories, firstCategories)) return
  for (const table of ['account', 'accountBudget'] as const) tieByWord(user.db, table, sql`owner = ${user.id}`)
}

/** Bookings and budgets that know their category by a word alone get the id of the one that is called so. */
function tieByWord(db: Db, table: 'account' | 'accountBudget', whose = sql`TRUE`) {
  const type = table === 'account' ? 'account.type' : accountType.expense
  const category = new Sql(`(SELECT min(id) FROM accountCategory AS category WHERE category.owner = ${table}.owner
    AND category.type = ${type} AND category.name = ${table}.categoryName)`)
  db.run(sql`UPDATE ${new Sql(table)} SET categoryId = ${category}
    WHERE coalesce(categoryId, 0) = 0 AND categoryName <> '' AND ${category} IS NOT NULL AND ${whose}`)
}

/** A step for each of them: until then they knew words, and the home page had two of its own. */
export const knowCategories = (table: 'account' | 'accountBudget') => (db: Db) => {
  tieByWord(db, table)
  for (const [former, name] of Object.entries(formerCategories))
    db.run(sql`UPDATE ${new Sql(table)} SET categoryName = ${name}
      WHERE categoryName = ${former} AND coalesce(categoryId, 0) = 0`)
  tieByWord(db, table)
}

interface Categorised {
  type?: number
  categoryId: number | null
  categoryName: string
}

/** Who tells a category by its word means the one that is called so. One that the user doesn't have stays a word. */
export function categoryOf(owner: Owner, now: Categorised, before?: Categorised) {
  const { type = accountType.expense, categoryId, categoryName } = now
  // a booking that comes back from the trash says by now what its category is called
  const isCalledSo = () => !!categoryId && categories.lastKnown(owner, categoryId)?.name === categoryName
  const isSame = before?.type === now.type && (before?.categoryName === categoryName || isCalledSo())
  if (categoryId !== before?.categoryId ? categoryId : isSame) return {}
  makeFirst(owner)
  const called = (name: string) => categories.first(owner, sql`type = ${type} AND name = ${name}`)
  const known = called(categoryName)
  const name = (!known && lookUp(formerCategories, categoryName)) || categoryName
  return { categoryId: (known ?? called(name))?.id ?? null, categoryName: name }
}

export default routes('/tallora', routes('/account/category', categories.crud), {
  'GET /category/list': { query: categories.asked, run: ({ user, query }) => categories.list(user, query) },
})

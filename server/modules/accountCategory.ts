import { accountType } from '#core/account'
import { categoryFields, firstCategories, formerCategories } from '#core/accountCategory'
import { lookUp } from '#core/value'
import { type Db, Sql, sql } from '../database'
import { due } from '../due'
import { makeOnce } from '../firsts'
import { type Owner, ownerOf } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const categories = records('accountCategory', categoryFields, {
  filters: ['type'],
  offline: true,
  most: 1000,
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

/** What names a category. */
const tables = ['account', 'accountBudget'] as const

/** Whose bookings are still to be tied to their categories: thousands at once would hold up others. */
const untied = records('untied', {}, { isNote: true })

function makeFirst(user: Owner): void {
  if (makeOnce(user, categories, firstCategories) && !tieSome(user)) untied.create(user, {})
}

/** So many get their category at once. */
const few = 2000
const tieSome = ({ db, id }: Owner) =>
  tables.every(table => tieByWord(db, table, sql`owner = ${id}`, sql`LIMIT ${few}`) < few)

due('categories', function* ({ db, at }) {
  for (const { owner } of db.all<{ owner: number }>(sql`SELECT owner FROM untied`)) {
    let isOver = false
    while (!isOver) {
      isOver = true // a piece that fails is the last
      yield () => {
        isOver = tieSome(ownerOf(owner, db, at))
        if (isOver) db.run(sql`DELETE FROM untied WHERE owner = ${owner}`)
      }
    }
  }
})

/**
 * Bookings and budgets that know their category by a word alone get the id of the one that is called so. Answers how many
 * did.
 */
function tieByWord(db: Db, table: (typeof tables)[number], whose = sql`TRUE`, limit = sql``) {
  const type = new Sql(table === 'account' ? 'type' : String(accountType.expense))
  // the categories are read once, not again for each booking
  return db.run(sql`WITH called AS MATERIALIZED (
      SELECT min(id) AS category, owner, type, name FROM accountCategory WHERE ${whose} GROUP BY owner, type, name
    ), found AS MATERIALIZED (
      SELECT id, category FROM (SELECT id, owner, ${type} AS type, categoryName AS name FROM ${new Sql(table)}
          WHERE coalesce(categoryId, 0) = 0 AND categoryName <> '' AND ${whose})
        JOIN called USING (owner, type, name) ORDER BY id DESC ${limit}
    )
    UPDATE ${new Sql(table)} SET categoryId = category FROM found WHERE found.id = ${new Sql(table)}.id`).changes
}

/** A step for each of them: until then they knew words, and the home page had two of its own. */
export const knowCategories = (table: (typeof tables)[number]) => (db: Db) => {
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

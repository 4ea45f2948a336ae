import { accountType } from '#core/account'
import { usualWallets, walletTypes } from '#core/accountWallet'
import { sql } from '../database'
import { id, oneOf, text } from '../fields'
import { once } from '../firsts'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const types = Object.keys(walletTypes) as (keyof typeof walletTypes)[]
const wallets = records('accountWallet', {
  name: text(20).named('钱包名称'),
  type: oneOf(...types).named('钱包类型'),
})

const makeUsual = (user: Owner) => [...usualWallets].reverse().forEach(type => wallets.create(user, { type }))

/** What the entries of each wallet come to, added up in fen. */
function balances(user: Owner) {
  const rows = user.db.all<{ walletId: number; fen: number }>(
    sql`SELECT walletId, sum(CAST(round(amount * 100) AS INTEGER) * iif(type = ${accountType.income}, 1, -1)) AS fen
      FROM account WHERE owner = ${user.id} AND walletId IS NOT NULL GROUP BY walletId`,
  )
  return new Map(rows.map(({ walletId, fen }) => [walletId, fen / 100]))
}
function withBalances(user: Owner, where = {}) {
  const known = balances(user)
  return wallets.find(user, where).map(wallet => ({ ...wallet, balance: known.get(wallet.id) ?? 0 }))
}

export default routes('/tallora/wallet', wallets.crud, {
  'GET /list': {
    run: ({ user }) => {
      once(user, 'accountWallet', () => makeUsual(user))
      return withBalances(user)
    },
  },
  'GET /detail': {
    query: { id },
    run: ({ user, query }) => withBalances(user, { id: wallets.get(user, query.id).id })[0],
  },
})

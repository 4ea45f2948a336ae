import { accountType } from '#core/account'
import { firstWallets, walletFields, walletName } from '#core/accountWallet'
import { sql } from '../database'
import { makeOnce } from '../firsts'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

/** In whole fen, as all money is added up; by the database, since one wallet may have all that its owner ever spent. */
const balanceOf = ({ db, id: user }: Owner, wallet: number) =>
  db.get<{ balance: number }>(
    sql`SELECT total(CASE type WHEN ${accountType.income} THEN 1 ELSE -1 END * round(amount * 100)) / 100 AS balance
      FROM account WHERE owner = ${user} AND walletId = ${wallet}`,
  )!.balance

const wallets = records('accountWallet', walletFields, {
  offline: true,
  most: 1000,
  title: walletName,
  tells: (user, { id }) => ({ balance: balanceOf(user, id) }),
  makeFirst: user => makeOnce(user, wallets, firstWallets),
  steps: [
    db => {
      for (const { id, type } of firstWallets)
        db.run(sql`UPDATE accountWallet SET tempId = ${id} WHERE id IN
          (SELECT min(id) FROM accountWallet WHERE coalesce(name, '') = '' AND type = ${type} GROUP BY owner)`)
    },
  ],
})

export default routes('/tallora/wallet', wallets.crud)

import { accountType } from '#core/account'
import { firstWallets, walletName, walletTypes } from '#core/accountWallet'
import { sql } from '../database'
import { oneOf, text } from '../fields'
import { makeOnce } from '../firsts'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

const types = Object.keys(walletTypes) as (keyof typeof walletTypes)[]
/** In whole fen, as all money is added up; by the database, since one wallet may have all that its owner ever spent. */
const balanceOf = ({ db, id: user }: Owner, wallet: number) =>
  db.get<{ balance: number }>(
    sql`SELECT total(CASE type WHEN ${accountType.income} THEN 1 ELSE -1 END * round(amount * 100)) / 100 AS balance
      FROM account WHERE owner = ${user} AND walletId = ${wallet}`,
  )!.balance

const wallets = records(
  'accountWallet',
  { name: text(20).named('钱包名称').byHand, type: oneOf(...types).named('钱包类型') },
  {
    offline: true,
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
  },
)

export default routes('/tallora/wallet', wallets.crud)

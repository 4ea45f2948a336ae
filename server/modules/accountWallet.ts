import { normalizeAccountEntry, sumsOf } from '#core/account'
import { firstWallets, walletName, walletTypes } from '#core/accountWallet'
import { sql } from '../database'
import { oneOf, text } from '../fields'
import { makeOnce } from '../firsts'
import { records } from '../records'
import { routes } from '../routes'
import { entries } from './account'

const types = Object.keys(walletTypes) as (keyof typeof walletTypes)[]
const wallets = records(
  'accountWallet',
  { name: text(20).named('钱包名称').byHand, type: oneOf(...types).named('钱包类型') },
  {
    offline: true,
    title: walletName,
    tells: (user, { id: walletId }) => ({
      balance: sumsOf(entries.find(user, { walletId }).map(normalizeAccountEntry)).balance,
    }),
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

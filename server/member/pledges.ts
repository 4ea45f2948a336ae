// Who registered after the nightly copy has no account any more when that is put back. His devices hold the server's word on
// what it was: he gets it again under its id, and they give back his records as others' devices do.
import { timingSafeEqual } from 'node:crypto'
import type { DateTime } from '#core/date'
import { leaversIn } from '../folder'
import type { Owner } from '../owner'

interface Account {
  id: number
  createTime: DateTime
}

/** It holds for one number, or people could claim others' accounts. Without its key the server gives no word. */
export function pledgeFor({ db }: Owner, mobile: string, { id, createTime }: Account) {
  const word = db.vault.sign(`${id} ${createTime} ${mobile}`)
  return word && `${id} ${createTime} ${word}`
}

/** What the account of a number was; nothing if the server never said so, or if its user has closed it. */
export function pledged(house: Owner, mobile: string, pledge: string, dataDir: string): Account | undefined {
  const [id = '', createTime = ''] = pledge.split(' ')
  const account = { id: Number(id), createTime }
  const [said, meant] = [pledge, pledgeFor(house, mobile, account)].map(text => Buffer.from(text)) as [Buffer, Buffer]
  const isKept = meant.length > 0 && said.length === meant.length && timingSafeEqual(said, meant)
  return isKept && !leaversIn(dataDir).includes(account.id) ? account : undefined
}

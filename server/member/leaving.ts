// Somebody closes his account: nothing that he wrote, and nothing that says who he was, is left. Where the database is put
// back from a copy, he leaves again.
import { appendFileSync } from 'node:fs'
import { sql } from '../database'
import { dropUploads, files } from '../files'
import { leaversIn, leaversOf } from '../folder'
import { kinds } from '../kinds'
import { takeLeave } from '../leaves'
import { houseOf, type Owner } from '../owner'
import { forgetRoom } from '../room'
import { quoted } from '../rows'
import { forgetNumber } from './codes'
import { forgetDevices } from './devices'
import { closeSessions } from './sessions'
import { users } from './users'

/** So many records go at once. */
const few = 200

/** Answers whether there was anything. */
function removeSome(user: Owner, dataDir: string) {
  const { db, id } = user
  const uploads = files.find(user, {}, { order: sql`id`, limit: few }).map(({ address }) => address)
  db.after(() => dropUploads(dataDir, uploads))
  const remove = (kind: string) =>
    db.run(sql`DELETE FROM ${quoted(kind)} WHERE owner = ${id} ORDER BY id LIMIT ${few}`).changes > 0
  return [files.kind, ...kinds.keys()].some(remove)
}

/**
 * What others share with him is settled, then the account goes, then its records: each piece is a transaction, and others
 * are heard in between. It ends with `forget`. If it is stopped once the account is gone, the next start goes on.
 * `inHisPlace` is done together with that: his number may go on to another account.
 */
export function* leave(user: Owner, dataDir: string, session = 0, inHisPlace = () => {}): Generator<() => void> {
  const house = houseOf(user)
  const account = users.first(house, { id: user.id })
  if (account) {
    // his other devices begin nothing new meanwhile
    yield () => closeSessions(house, user.id, session)
    yield* takeLeave(user)
    yield () => {
      forgetDevices(house, user.id)
      forgetNumber(house, account.mobile, dataDir)
      users.remove(house, user.id)
      inHisPlace()
    }
  }
  let isMore = true
  while (isMore)
    yield () => {
      isMore = removeSome(user, dataDir)
    }
}

export function forget(user: Owner, dataDir: string): true {
  while (removeSome(user, dataDir)); // what a device of his sent meanwhile
  closeSessions(houseOf(user), user.id)
  forgetRoom(user)
  user.db.after(() => {
    try {
      user.db.wipe()
    } catch {} // for want of room, say: then it is done in the night
    appendFileSync(leaversOf(dataDir), `${user.id}\n`, { flush: true })
  })
  return true
}

/** At the start: those who are here again, and those who had not quite left. */
export function leaveAgain(house: Owner, dataDir: string) {
  const { db } = house
  const ids = db.all<{ id: number }>(sql`
    SELECT id FROM user WHERE id IN ${leaversIn(dataDir)}
    UNION SELECT owner FROM room WHERE owner > 0 AND owner NOT IN (SELECT id FROM user)`)
  for (const { id } of ids) {
    const user = { ...house, id }
    for (const piece of leave(user, dataDir)) db.transaction(piece)
    db.transaction(() => forget(user, dataDir))
  }
}

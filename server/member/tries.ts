import { sql } from '../database'
import { text, whole } from '../fields'
import { isRecent, type Owner, ownerOf } from '../owner'
import { records } from '../records'
import { Refusal } from '../refusal'
import { tellOperator } from '../troubles'

const hour = 3_600_000

const tries = records(
  'try',
  { subject: text(100), count: whole, since: whole },
  { backup: false, unique: ['subject'], days: 2 },
)

const tooOften = new Refusal('尝试次数过多，请一小时后再试', 429)

/** What was tried by the server's clock within the last hour. A device may say that it tries yesterday. */
function triesOf({ db, id: owner }: Owner, subject: string) {
  const house = ownerOf(owner, db, db.clock())
  const known = tries.first(house, { subject })
  const { count, since } = known && isRecent(house, known.since, hour) ? known : { count: 0, since: house.at }
  return { house, id: known?.id, count, since }
}
export const isTriedOften = (house: Owner, subject: string, most: number) => triesOf(house, subject).count >= most

/**
 * Counts a try before its outcome is known, so that many at once are counted too; refuses when there were `most` within
 * an hour. Gives back how to take it off again.
 */
export function countTry(owner: Owner, subject: string, most: number, refusal = tooOften) {
  const { house, id: known, count, since } = triesOf(owner, subject)
  if (count >= most) throw refusal
  const id = known ?? tries.create(house, { subject, count, since })
  tries.update(house, id, { count: count + 1, since })
  return () => void tries.update(house, id, { count: Math.max(0, tries.get(house, id).count - 1) })
}

/** What was tried with a number. */
export const forgetTries = ({ db, id }: Owner, mobile: string) =>
  db.run(sql`DELETE FROM try WHERE owner = ${id} AND instr(subject, ${` ${mobile}`})`)

interface Caller {
  house: Owner
  address: string
  settings: { tries: number }
}

/** Many people may share an address, in a village hall say: only whoever runs the server can let in more. */
function countAt({ house, address, settings }: Caller, what: string, name: string, refusal?: Refusal, times = 1) {
  const most = settings.tries * times
  try {
    return countTry(house, `${name} ${address}`, most, refusal)
  } catch (error) {
    if (error instanceof Refusal)
      tellOperator(
        `${address} 一小时内${what}已满 ${most} 次，暂时不再接受。这里人多时，请用更大的 TRIES 重新启动；如果所有人都是这个地址，请检查 PROXY。`,
      )
    throw error
  }
}

/**
 * Whatever a stranger could do often to get in somewhere, or to keep the server busy with passwords. It counts on his
 * address or, once the user has signed in there, on his own device.
 */
export const countFrom = (caller: Caller, ownDevice = '', refusal?: Refusal) =>
  ownDevice
    ? countTry(caller.house, `from ${ownDevice}`, caller.settings.tries, refusal)
    : countAt(caller, '登录失败', 'from', refusal)

/** Nobody needs many accounts. */
export const countAccount = (caller: Caller) => countAt(caller, '注册', 'accounts from')
/** Some need a second one. */
export const countCode = (caller: Caller) => countAt(caller, '获取验证码', 'codes to', undefined, 2)

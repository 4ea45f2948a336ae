import { createHash, randomBytes } from 'node:crypto'
import type { Session } from '#core/session'
import { sql } from '../database'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'

const hour = 3_600_000
const accessTime = 2 * hour
const refreshTime = 30 * 24 * hour
const grace = 30_000

/** One row for each pair of tokens; those that came from the same sign-in share its number. */
const sessions = records(
  'session',
  {
    userId: whole,
    signIn: whole,
    access: text(64),
    refresh: text(64),
    accessEnds: whole,
    refreshEnds: whole,
    /** The session that was renewed by this one, until this one is first used. */
    renewed: whole,
  },
  { unique: ['access', 'refresh'], index: ['userId', 'signIn'], days: 32 },
)

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')

function issue(house: Owner, userId: number, signIn = 0, renewed = 0): Session {
  const accessToken = randomBytes(32).toString('base64url')
  const refreshToken = randomBytes(32).toString('base64url')
  const expiresTime = house.at + accessTime
  const id = sessions.create(house, {
    userId,
    signIn,
    access: hashOf(accessToken),
    refresh: hashOf(refreshToken),
    accessEnds: expiresTime,
    refreshEnds: house.at + refreshTime,
    renewed,
  })
  if (!signIn) sessions.update(house, id, { signIn: id })
  return { accessToken, refreshToken, expiresTime, userId }
}

export const startSession = (house: Owner, userId: number) => issue(house, userId)

/**
 * An answer can get lost on its way. So the old refresh token ends only a moment after the new session is first used:
 * until then nobody knows whether it arrived.
 */
function use(house: Owner, session: { id: number; renewed: number }) {
  if (!session.renewed) return
  sessions.update(house, session.id, { renewed: 0 })
  house.db.run(
    sql`UPDATE session SET refreshEnds = min(refreshEnds, ${house.at + grace}) WHERE id = ${session.renewed}`,
  )
}

/** Whose sign-in an access token belongs to, also when its time is over: to sign out it still serves. */
export function sessionOf(house: Owner, accessToken: string) {
  const session = sessions.first(house, { access: hashOf(accessToken) })
  if (!session) return undefined
  const isAlive = session.accessEnds > house.at
  if (isAlive) use(house, session)
  return { userId: session.userId, session: session.signIn, isAlive }
}

/** Whether nobody has ended a sign-in. */
export const isOpen = (house: Owner, signIn: number) => !!sessions.first(house, { signIn })

export function renewSession(house: Owner, refreshToken: string): Session {
  const session = sessions.first(house, { refresh: hashOf(refreshToken) })
  if (!session || session.refreshEnds <= house.at) refuse('登录已过期，请重新登录', 401)
  use(house, session)
  return issue(house, session.userId, session.signIn, session.id)
}

/** On how many devices a user is signed in. */
export const countSignIns = (house: Owner, userId: number) =>
  house.db.get<{ count: number }>(sql`
    SELECT count(DISTINCT signIn) AS count FROM session
    WHERE owner = ${house.id} AND userId = ${userId} AND refreshEnds > ${house.at}`)?.count ?? 0

export function endSession(house: Owner, signIn: number) {
  house.db.run(sql`DELETE FROM session WHERE owner = ${house.id} AND signIn = ${signIn}`)
}

/** Ends what a user is signed in to, but for the sign-in that he works in. */
export function endOtherSessions(house: Owner, userId: number, signIn = 0) {
  house.db.run(sql`DELETE FROM session WHERE owner = ${house.id} AND userId = ${userId} AND signIn <> ${signIn}`)
}

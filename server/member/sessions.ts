import { createHash, createHmac, randomBytes } from 'node:crypto'
import type { Ended, Session } from '#core/session'
import { sql } from '../database'
import { flag, text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { isFresh } from './codes'
import { keepNewest } from './devices'

const hour = 3_600_000
const accessTime = 2 * hour
const refreshTime = 30 * 24 * hour
const grace = 30_000

/** One row for each sign-in, however often it is renewed. */
const sessions = records(
  'session',
  {
    userId: whole,
    /** All tokens of a sign-in begin with the same letters: so those that are over are known, too. */
    mark: text(64),
    access: text(64),
    refresh: text(64),
    /** The refresh token before this one. */
    former: text(64),
    accessEnds: whole,
    refreshEnds: whole,
    /** When the newest tokens were first used: until then nobody knows whether they arrived. */
    arrived: whole,
    /** New tokens come of this and the old one: so whoever has to ask again gets the same. */
    seed: text(64),
    /** How it was begun (`Begun`). */
    call: text(64),
    sentAt: whole,
    isPasswordDropped: flag,
    /** Where its device listens while the app is closed, and with which keys; '' where it doesn't. */
    endpoint: text(1000),
    p256dh: text(100),
    auth: text(50),
    zone: text(100),
    /** The app's own address there. */
    site: text(200),
    /** The last notification that it was told. */
    told: whole,
  },
  {
    backup: false,
    unique: ['mark'],
    index: ['userId'],
    days: 32,
    steps: [
      // there was a row for each renewal; the last one goes on
      db => {
        db.run(sql`DELETE FROM session WHERE id NOT IN (SELECT max(id) FROM session GROUP BY signIn)`)
        db.run(sql`UPDATE session SET mark = refresh, accessEnds = 0, seed = hex(randomblob(32))`)
      },
    ],
  },
)
/** Sign-ins of those who have closed their account: what other devices of theirs keep is to go, too. */
const closings = records(
  'closedSession',
  { userId: whole, mark: text(64) },
  { backup: false, unique: ['mark'], days: 400 },
)
type SignIn = NonNullable<ReturnType<typeof sessions.first>>

const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')
const markIn = (token: string) => token.slice(0, 43)
const secret = () => randomBytes(32).toString('base64url')
const next = (token: string, seed: string, use: 'access' | 'refresh') =>
  markIn(token) + createHmac('sha256', seed).update(`${use} ${token}`).digest('base64url')

/** What a device is given to keep. */
const sessionFor = (
  { seed, userId }: Pick<SignIn, 'seed' | 'userId'>,
  refreshToken: string,
  expiresTime: number,
): Session => ({
  accessToken: next(refreshToken, seed, 'access'),
  refreshToken,
  expiresTime,
  userId,
})

function tokens(house: Owner, seed: string, refreshToken: string) {
  const access = hashOf(next(refreshToken, seed, 'access'))
  const ends = { accessEnds: house.at + accessTime, refreshEnds: house.at + refreshTime }
  return { access, refresh: hashOf(refreshToken), ...ends, arrived: 0 }
}

/** By which call a sign-in was begun, where that can't be made twice: a code is used up, a number registered. */
export interface Begun {
  call: string
  /** When the code was sent, or the number registered: the call may come again for as long as a code lasts. */
  sentAt: number
  /** What was answered beside the session. */
  isPasswordDropped?: boolean
}

/** How this call has begun a sign-in that nobody has used yet: the answer may have got lost. */
export function unheard(house: Owner, userId: number, call: string): Begun | undefined {
  const session = sessions.first(house, { userId, call, arrived: 0 })
  if (!session || !isFresh(house, session)) return undefined
  const { sentAt, isPasswordDropped } = session
  return { call, sentAt, isPasswordDropped }
}

/** Sessions aren't kept to be answered again: the same call brings a new one, and the one that nobody used ends. */
export function startSession(house: Owner, userId: number, begun?: Begun): Session {
  if (begun) for (const { id } of sessions.find(house, { userId, call: begun.call, arrived: 0 })) endSession(house, id)
  const [refreshToken, seed] = [secret() + secret(), secret()]
  const made = { userId, seed, mark: hashOf(markIn(refreshToken)), ...tokens(house, seed, refreshToken), ...begun }
  sessions.create(house, made)
  keepNewest(house, sessions.kind, userId)
  return sessionFor(made, refreshToken, made.accessEnds)
}

const signInOf = (house: Owner, token: string) => sessions.first(house, { mark: hashOf(markIn(token)) })

/** Whose sign-in an access token belongs to, also when its time is over: to sign out it still serves. */
export function sessionOf(house: Owner, accessToken: string) {
  const session = signInOf(house, accessToken)
  if (!session) return undefined
  const isAlive = session.access === hashOf(accessToken) && session.accessEnds > house.at
  if (isAlive && !session.arrived)
    try {
      sessions.update(house, session.id, { arrived: house.at })
    } catch {} // a full disk can still be read; the next call notes it
  return { userId: session.userId, session: session.id, isAlive, ends: session.accessEnds }
}

/** Whether nobody has ended a sign-in. */
export const isOpen = (house: Owner, id: number) => !!sessions.first(house, { id })
/** Those of many sign-ins that nobody has ended. */
export const openSignIns = (house: Owner, ids: number[]) =>
  new Set(sessions.find(house, { id: ids }).map(({ id }) => id))

/**
 * An answer can get lost on its way: until the new tokens are used, the old one brings them again. Later, whoever still
 * has the old one has a copy, or is robbed by one: the sign-in ends for both.
 */
export function renewSession(house: Owner, refreshToken: string): Session {
  const session = signInOf(house, refreshToken)
  if (!session && isClosed(house, refreshToken))
    throw new Refusal('账号已注销', 401, false, { isClosed: true } satisfies Ended)
  const over = '登录已过期，请重新登录'
  if (!session || session.refreshEnds <= house.at) refuse(over, 401)
  const { id, seed, refresh, former, accessEnds, arrived } = session
  const hash = hashOf(refreshToken)
  // a device whose clock is wrong asks all the time
  if (hash === refresh && accessEnds > house.at + accessTime / 2) return sessionFor(session, refreshToken, accessEnds)
  if (hash === refresh || (hash === former && !arrived)) {
    const renewed = next(refreshToken, seed, 'refresh')
    const values = { ...tokens(house, seed, renewed), former: hash }
    sessions.update(house, id, values)
    return sessionFor(session, renewed, values.accessEnds)
  }
  // two windows of the app asked at once
  if (hash === former && house.at < arrived + grace) refuse('请稍后再试', 429)
  endSession(house, id)
  throw new Refusal(over, 401, true)
}

export type Subscriber = Pick<SignIn, 'id' | 'userId' | 'endpoint' | 'p256dh' | 'auth' | 'zone' | 'site' | 'told'>

/** Devices that are told of reminders while the app is closed (`push`): that ends with the sign-in. */
export const subscribers = (house: Owner): Subscriber[] =>
  sessions.find(house, sql`endpoint <> '' AND refreshEnds > ${house.at}`)
export const subscriberOf = (house: Owner, id: number): Subscriber | undefined =>
  sessions.first(house, sql`id = ${id} AND endpoint <> ''`)

export function subscribe(house: Owner, id: number, device: Omit<Subscriber, 'id' | 'userId'>) {
  // whoever used the device before may not have been able to sign out
  for (const other of sessions.find(house, sql`endpoint = ${device.endpoint} AND id <> ${id}`))
    unsubscribe(house, other.id)
  sessions.update(house, id, device)
}
export const unsubscribe = (house: Owner, id: number) => void sessions.update(house, id, { endpoint: '' })
export function noteTold(house: Owner, id: number, told: number) {
  if (isOpen(house, id)) sessions.update(house, id, { told })
}

/** On how many devices a user is signed in. */
export const countSignIns = (house: Owner, userId: number) =>
  sessions.count(house, sql`userId = ${userId} AND refreshEnds > ${house.at}`)

export const endSession = (house: Owner, id: number) =>
  void house.db.run(sql`DELETE FROM session WHERE owner = ${house.id} AND id = ${id}`)

/** An account that was put back from a copy is there again, as long as nobody has taken it away anew. */
const isClosed = (house: Owner, token: string) =>
  !!closings.first(house, sql`mark = ${hashOf(markIn(token))} AND userId NOT IN (SELECT id FROM user)`)

/** All of a user's who closes his account, but for one. */
export function closeSessions(house: Owner, userId: number, kept = 0) {
  for (const { id, mark } of sessions.find(house, { userId }))
    if (id !== kept && !closings.first(house, { mark })) closings.create(house, { userId, mark })
  endSessions(house, userId, kept)
}

/** All of a user's, but for one. */
export const endSessions = (house: Owner, userId: number, kept = 0) =>
  void house.db.run(sql`DELETE FROM session WHERE owner = ${house.id} AND userId = ${userId} AND id <> ${kept}`)

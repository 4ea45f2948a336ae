import { createHash, randomBytes } from 'node:crypto'
import type { FastifyReply, FastifyRequest } from 'fastify'
import { sql } from '../database'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { quoted } from '../rows'

/** On which devices a user has signed in. There he has tries of his own, which strangers can't use up. */
const devices = records(
  'device',
  { mark: text(64), userId: whole },
  { backup: false, index: ['mark', 'userId'], days: 400 },
)

const year = 31_536_000

/** Tells devices apart by a cookie, which says nothing of who uses them. A new device gets its own. */
export function deviceOf(request: FastifyRequest, reply: FastifyReply) {
  let [, mark = ''] = request.headers.cookie?.match(/(?:^|; )device=([\w-]{43})(?:;|$)/) ?? []
  if (!mark) {
    mark = randomBytes(32).toString('base64url')
    const isSafe = request.protocol === 'https' ? '; Secure' : ''
    reply.header('set-cookie', `device=${mark}; Path=/api/member; Max-Age=${year}; HttpOnly; SameSite=Strict${isSafe}`)
  }
  return createHash('sha256').update(mark).digest('hex')
}

const entry = (house: Owner, userId: number, mark: string) => devices.first(house, { mark, userId })

/** The device's mark if this user has signed in there before, else nothing. */
export const ownDevice = (house: Owner, mark: string, user: { id: number } | undefined) =>
  user && entry(house, user.id, mark) ? mark : ''

export function rememberDevice(house: Owner, userId: number, mark: string) {
  const known = entry(house, userId, mark)
  if (known) devices.update(house, known.id, {})
  else devices.create(house, { mark, userId })
  keepNewest(house, devices.kind, userId)
}

/** Nobody has more: whoever signs in without end doesn't fill the disk. */
const mostDevices = 50
export function keepNewest({ db, id }: Owner, kind: string, userId: number) {
  const his = sql`${quoted(kind)} WHERE owner = ${id} AND userId = ${userId}`
  db.run(
    sql`DELETE FROM ${his} AND id NOT IN (SELECT id FROM ${his} ORDER BY updateTime DESC, id DESC LIMIT ${mostDevices})`,
  )
}

export function forgetDevices(house: Owner, userId: number) {
  for (const { id } of devices.find(house, { userId })) devices.remove(house, id)
}

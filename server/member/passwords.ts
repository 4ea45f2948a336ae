import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { Turns } from '../turns'

const size = 32
const cost = { N: 16_384, r: 8, p: 5 }

/** Who brings a password: by his address or, once he has signed in there, by his own device. */
export interface Bringer {
  address: string
  own?: string
}

/**
 * One at a time, since it takes long and the few threads that do it read the app's files too; and by turns, so that one
 * address with many passwords keeps nobody else waiting. However many strangers come, those who were here before don't
 * stand in their line.
 */
const [known, strangers] = [new Turns(), new Turns()]
const derive = ({ address, own }: Bringer, password: string, salt: Buffer) =>
  (own ? known : strangers).take(
    own || address,
    () =>
      new Promise<Buffer>((resolve, reject) =>
        scrypt(password.normalize(), salt, size, cost, (error, hash) => (error ? reject(error) : resolve(hash))),
      ),
  )

export async function hashPassword(who: Bringer, password: string) {
  const salt = randomBytes(16)
  return Buffer.concat([salt, await derive(who, password, salt)]).toString('base64')
}

/** Takes as long where no password is set, so that nobody learns which numbers have an account. */
export async function isPassword(who: Bringer, password: string, kept = '') {
  const bytes = Buffer.from(kept, 'base64')
  const hash = await derive(who, password, bytes.subarray(0, 16))
  return bytes.length === 16 + size && timingSafeEqual(hash, bytes.subarray(16))
}

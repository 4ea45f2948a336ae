import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { Turns } from '../turns'

const size = 32
const cost = { N: 16_384, r: 8, p: 5 }

/**
 * One at a time, since it takes long and the few threads that do it read the app's files too; and by turns, so that one
 * address with many passwords keeps nobody else waiting.
 */
const turns = new Turns()
const derive = (address: string, password: string, salt: Buffer) =>
  turns.take(
    address,
    () =>
      new Promise<Buffer>((resolve, reject) =>
        scrypt(password.normalize(), salt, size, cost, (error, hash) => (error ? reject(error) : resolve(hash))),
      ),
  )

export async function hashPassword(address: string, password: string) {
  const salt = randomBytes(16)
  return Buffer.concat([salt, await derive(address, password, salt)]).toString('base64')
}

/** Takes as long where no password is set, so that nobody learns which numbers have an account. */
export async function isPassword(address: string, password: string, kept = '') {
  const bytes = Buffer.from(kept, 'base64')
  const hash = await derive(address, password, bytes.subarray(0, 16))
  return bytes.length === 16 + size && timingSafeEqual(hash, bytes.subarray(16))
}

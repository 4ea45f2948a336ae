import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const size = 32
const cost = { N: 16_384, r: 8, p: 5 }

let last: Promise<unknown> = Promise.resolve()
/** One at a time: it takes long, and the few threads that do it read the app's files too. */
function derive(password: string, salt: Buffer) {
  const hash = last.then(
    () =>
      new Promise<Buffer>((resolve, reject) =>
        scrypt(password.normalize(), salt, size, cost, (error, hash) => (error ? reject(error) : resolve(hash))),
      ),
  )
  last = hash.catch(() => {})
  return hash
}

export async function hashPassword(password: string) {
  const salt = randomBytes(16)
  return Buffer.concat([salt, await derive(password, salt)]).toString('base64')
}

/** Takes as long where no password is set, so that nobody learns which numbers have an account. */
export async function isPassword(password: string, kept = '') {
  const bytes = Buffer.from(kept, 'base64')
  const hash = await derive(password, bytes.subarray(0, 16))
  return bytes.length === 16 + size && timingSafeEqual(hash, bytes.subarray(16))
}

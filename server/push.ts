// Messages to phones on which the app is closed. The browsers' makers bring them, and can't read them.
import { createECDH } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { generateRequestDetails, generateVAPIDKeys } from 'web-push'
import type { Db } from './database'
import type { Subscriber } from './member/sessions'

const patience = 10_000

const keys = new WeakMap<Db, { publicKey: string; privateKey: string }>()

/** By its key the services know the server. It is made at the first start; after a loss the devices subscribe anew. */
export function pushKeys(db: Db) {
  const known = keys.get(db)
  if (known) return known
  const made = { ...generateVAPIDKeys() }
  if (db.dataDir !== ':memory:') {
    const path = join(db.dataDir, 'push.key')
    if (!existsSync(path)) writeFileSync(path, made.privateKey, { mode: 0o600, flush: true })
    made.privateKey = readFileSync(path, 'utf8').trim()
    const curve = createECDH('prime256v1')
    curve.setPrivateKey(made.privateKey, 'base64url')
    made.publicKey = curve.getPublicKey('base64url')
  }
  keys.set(db, made)
  return made
}

/** Whoever subscribes names the address: it must be a maker's, or he could reach into the operator's own network. */
export function isPushService(endpoint: string, services: readonly string[]) {
  if (!URL.canParse(endpoint)) return false
  const { origin, username, password } = new URL(endpoint)
  const isIts = (service: string) => {
    const [start = '', end] = service.split('*')
    return end === undefined ? origin === service : origin.startsWith(start) && origin.endsWith(end)
  }
  return !username && !password && services.some(isIts)
}

/** What the service is sent; a device that named no proper keys can't be written to. */
function sealed(db: Db, { endpoint, p256dh, auth, site }: Subscriber, message: object, lasts: number) {
  const { headers, body } = generateRequestDetails({ endpoint, keys: { p256dh, auth } }, JSON.stringify(message), {
    vapidDetails: { subject: `https://${site}`, ...pushKeys(db) },
    TTL: lasts,
    urgency: 'high', // or a phone that sleeps hears of it when it wakes
  })
  return { method: 'POST', headers, body: new Uint8Array(body ?? []) }
}

/**
 * Answers how it went: where nobody answers it can be tried again, where the device is gone it can't. A phone that is off
 * hears of it if it is on again within so many seconds.
 */
export async function push(
  db: Db,
  subscriber: Subscriber,
  message: object,
  lasts: number,
): Promise<'sent' | 'unreached' | 'gone'> {
  let request: ReturnType<typeof sealed>
  try {
    request = sealed(db, subscriber, message, lasts)
  } catch {
    return 'gone'
  }
  try {
    const signal = AbortSignal.timeout(patience)
    const { status } = await fetch(subscriber.endpoint, { ...request, redirect: 'manual', signal })
    if (status < 300) return 'sent'
    return status === 429 || status >= 500 ? 'unreached' : 'gone'
  } catch {
    return 'unreached'
  }
}

// What the database file must not show is written in a cipher, whose key lies elsewhere.
import { createCipheriv, createDecipheriv, createHash, createHmac, randomBytes, scryptSync } from 'node:crypto'
import { chownSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import process from 'node:process'
import type Database from 'better-sqlite3'

const cipher = 'aes-256-gcm'
const [ivLength, tagLength] = [12, 16]

export class Vault {
  /** Nothing when it isn't the one that the records were written with: then they are refused, and no others made. */
  private readonly key: Buffer | undefined
  /** By this the right key is known. */
  readonly proof: Buffer
  /** How often something secret was read or written since the start. */
  used = 0

  /** SQL reads and writes secrets with `opened(column)` and `sealed(value)`. */
  constructor(base: Database.Database, dataDir: string, secret: string) {
    base.pragma('temp_store = MEMORY') // where SQL sorts what it has opened
    base.exec('CREATE TABLE IF NOT EXISTS vault (proof BLOB NOT NULL)')
    const proof = base.prepare<[], Buffer>('SELECT proof FROM vault').pluck().get()
    const key = dataDir === ':memory:' ? randomBytes(32) : keyFrom(secret || kept(join(dataDir, 'records.key'), !proof))
    this.proof = proof ?? proofOf(key)
    if (!proof) base.prepare('INSERT INTO vault VALUES (?)').run(this.proof)
    if (this.proof.equals(proofOf(key))) this.key = key
    base.function('opened', value => (value === null ? null : this.open(String(value))))
    base.function('sealed', value => this.seal(value))
    base.function('sealedIfPossible', value => (this.key ? this.seal(value) : unsealed + JSON.stringify(value)))
    base.function('isReadable', value => Number(this.hasKey || String(value).startsWith(unsealed)))
  }

  private use() {
    this.used++
    if (!this.key) throw noKey()
    return this.key
  }
  get hasKey() {
    return this.key !== undefined
  }

  /** Shows later that the server itself has said this; without a key it says nothing. */
  sign = (text: string) => (this.key ? createHmac('sha256', this.key).update(text).digest('base64url') : '')

  seal(value: unknown): string {
    const iv = randomBytes(ivLength)
    const writing = createCipheriv(cipher, this.use(), iv)
    const text = Buffer.concat([writing.update(JSON.stringify(value), 'utf8'), writing.final()])
    return Buffer.concat([iv, writing.getAuthTag(), text]).toString('base64')
  }

  open = (sealed: string) => (sealed.startsWith(unsealed) ? readUnsealed(sealed) : open(this.use(), sealed))
}

/** See troubles. */
export const noKey = () => Object.assign(new Error('The key to the records is missing'), { code: 'NO_RECORD_KEY' })

/** Begins what was written while the key was missing: no cipher's text does. */
const unsealed = '='
const readUnsealed = (text: string) => JSON.parse(text.slice(unsealed.length))

export function open(key: Buffer, sealed: string) {
  if (sealed.startsWith(unsealed)) return readUnsealed(sealed)
  const bytes = Buffer.from(sealed, 'base64')
  const reading = createDecipheriv(cipher, key, bytes.subarray(0, ivLength))
  reading.setAuthTag(bytes.subarray(ivLength, ivLength + tagLength))
  return JSON.parse(reading.update(bytes.subarray(ivLength + tagLength), undefined, 'utf8') + reading.final('utf8'))
}

export const keyFrom = (secret: string) => scryptSync(secret, 'tallora', 32)
export const proofOf = (key: Buffer) => createHash('sha256').update(key).digest()

/** Root may have called a program beside the server, which needs the file, too. */
export function giveToServer(path: string) {
  const { uid, gid } = statSync(dirname(path))
  if (process.getuid?.() === 0) chownSync(path, uid, gid)
}

/** The secret that the server made for itself at its first start. */
function kept(path: string, isFirst: boolean) {
  if (isFirst && !existsSync(path)) {
    writeFileSync(path, randomBytes(32).toString('hex'), { mode: 0o600, flush: true })
    giveToServer(path)
  }
  return existsSync(path) ? readFileSync(path, 'utf8').trim() : ''
}

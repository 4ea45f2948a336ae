// What the database file must not show is written in a cipher, whose key lies elsewhere.
import { createCipheriv, createDecipheriv, createHash, randomBytes, scryptSync } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type Database from 'better-sqlite3'
import { refuse } from './refusal'

const cipher = 'aes-256-gcm'
const [ivLength, tagLength] = [12, 16]

export class Vault {
  /** Nothing when it isn't the one that the records were written with: then they are refused, and no others made. */
  private readonly key: Buffer | undefined
  /** How often something secret was read or written since the start. */
  used = 0

  /** SQL reads and writes secrets with `opened(column)` and `sealed(value)`. */
  constructor(base: Database.Database, dataDir: string, secret: string) {
    base.pragma('temp_store = MEMORY') // where SQL sorts what it has opened
    base.exec('CREATE TABLE IF NOT EXISTS vault (proof BLOB NOT NULL)')
    const proof = base.prepare<[], Buffer>('SELECT proof FROM vault').pluck().get()
    const key = dataDir === ':memory:' ? randomBytes(32) : keyFrom(secret || kept(join(dataDir, 'records.key'), !proof))
    const itsProof = createHash('sha256').update(key).digest()
    if (!proof) base.prepare('INSERT INTO vault VALUES (?)').run(itsProof)
    if (!proof || proof.equals(itsProof)) this.key = key
    else console.error('密钥和数据库不符：加密的记录无法读取。请恢复原来的 RECORD_KEY 或 records.key。')
    base.function('opened', value => (value === null ? null : this.open(String(value))))
    base.function('sealed', value => this.seal(value))
  }

  private use() {
    this.used++
    return this.key ?? refuse('服务器缺少正确的密钥，无法读写加密的记录')
  }

  seal(value: unknown): string {
    const iv = randomBytes(ivLength)
    const writing = createCipheriv(cipher, this.use(), iv)
    const text = Buffer.concat([writing.update(JSON.stringify(value), 'utf8'), writing.final()])
    return Buffer.concat([iv, writing.getAuthTag(), text]).toString('base64')
  }

  open(sealed: string) {
    const bytes = Buffer.from(sealed, 'base64')
    const reading = createDecipheriv(cipher, this.use(), bytes.subarray(0, ivLength))
    reading.setAuthTag(bytes.subarray(ivLength, ivLength + tagLength))
    return JSON.parse(reading.update(bytes.subarray(ivLength + tagLength), undefined, 'utf8') + reading.final('utf8'))
  }
}

const keyFrom = (secret: string) => scryptSync(secret, 'tallora', 32)

/** The secret that the server made for itself at its first start. */
function kept(path: string, isFirst: boolean) {
  if (isFirst && !existsSync(path)) writeFileSync(path, randomBytes(32).toString('hex'), { mode: 0o600, flush: true })
  return existsSync(path) ? readFileSync(path, 'utf8').trim() : ''
}

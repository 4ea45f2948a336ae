// What users sent: pictures and recordings, handed out as they are.
import { randomBytes } from 'node:crypto'
import { copyFileSync, existsSync, linkSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyError, FastifyInstance, FastifyRequest } from 'fastify'
import { type Db, Sql, sql } from './database'
import { text, whole } from './fields'
import { goOn } from './long'
import type { Owner } from './owner'
import { records } from './records'
import { Refusal, refuse } from './refusal'
import { Turns } from './turns'

export const year = 'public, max-age=31536000, immutable'
const uploads = 'uploads'
const uploadsAddress = '/infra/file/'
/** Where files are while they come. */
const arriving = 'arriving'
const megabyte = 1024 ** 2

/** The type follows from the name, which is ours; and nothing in there can run as a page. */
export function serveUploads(api: FastifyInstance, dataDir: string) {
  const root = join(dataDir, uploads)
  mkdirSync(root, { recursive: true })
  rmSync(join(dataDir, arriving), { recursive: true, force: true })
  mkdirSync(join(dataDir, arriving))
  api.register(fastifyStatic, {
    root,
    prefix: uploadsAddress,
    decorateReply: false,
    index: false,
    cacheControl: false,
    setHeaders: reply => {
      reply.setHeader('cache-control', year)
      reply.setHeader('content-security-policy', "default-src 'none'; sandbox")
    },
  })
}

/** Where a file that was sent lies on the disk. */
export const uploadAt = (dataDir: string, address: string) => join(dataDir, uploads, basename(address))

/** Who sent what. */
export const files = records(
  'file',
  {
    address: text(100),
    size: whole,
    unnamedSince: whole.or(null),
    /** The address of another account's file: see `ownFile`. */
    copyOf: text(100),
  },
  {
    isNote: true,
    most: 20_000,
    index: ['address', 'copyOf'],
    steps: [
      db => {
        const sizeOf = (address: string) =>
          statSync(uploadAt(db.dataDir, address), { throwIfNoEntry: false })?.size ?? 0
        for (const { id, address } of db.all<{ id: number; address: string }>(sql`SELECT id, address FROM file`))
          db.run(sql`UPDATE file SET size = ${sizeOf(address)} WHERE id = ${id}`)
      },
    ],
  },
)

/** Until January 2027 any address was taken. No page of the app has ever sent another one. */
export const dropForeign = (kind: string, field: string) => (db: Db) =>
  db.run(
    new Sql(`UPDATE "${kind}" SET "${field}" = ''
    WHERE "${field}" GLOB '*[^a-zA-Z0-9_/.-]*' OR "${field}" LIKE '%//%'`),
  )

/** Wherever it stands in a text. */
export const uploadIn = /\/api\/infra\/file\/\w{32}\.\w+/g
/** Of these addresses those of files that the user has sent himself. */
export const ownUploads = (user: Owner, addresses: readonly string[]) =>
  addresses.filter(address => files.first(user, { address }))

/** Who keeps files, and where. */
export interface Keeper {
  user: Owner
  dataDir: string
  settings: { fileRoom: number }
}
/** Where the user has this file himself: as he sent it, or as a copy of another account's. */
export const ownAddress = ({ user, dataDir }: Keeper, address: string) =>
  [{ address }, { copyOf: address }]
    .map(file => files.first(user, file)?.address)
    .find(own => own && existsSync(uploadAt(dataDir, own)))

/**
 * The same for one that he wants to keep. What another account sent goes when that is closed: he gets it under a name of
 * his own.
 */
export function ownFile(keeper: Keeper, address: string): string {
  const own = ownAddress(keeper, address)
  if (own) return own
  const { user, dataDir, settings } = keeper
  const size = statSync(uploadAt(dataDir, address), { throwIfNoEntry: false })?.size ?? refuse('原来的文件已经删除')
  if (kept(user) + size > settings.fileRoom * megabyte) refuse(fullText(settings))
  const copy = `/api${uploadsAddress}${newName()}${extname(address)}`
  const [from, to] = [address, copy].map(each => uploadAt(dataDir, each)) as [string, string]
  try {
    linkSync(from, to)
  } catch {
    copyFileSync(from, to) // some disks know no second name for a file
  }
  files.create(user, { address: copy, size, copyOf: address })
  return copy
}

const kept = ({ db, id }: Owner) =>
  db.get<{ bytes: number }>(sql`SELECT total(size) AS bytes FROM file WHERE owner = ${id}`)!.bytes
/** Nobody can guess it. */
const newName = () => randomBytes(16).toString('hex')
const fullText = ({ fileRoom }: Keeper['settings']) => `你的图片和录音已占满 ${fileRoom} MB`
/** Each piece is on the disk before the next is written, by turns: a flood would hold up all that others write. */
const disk = new Turns()
/** Bytes on their way, by user: many files may come at once. */
const coming = new Map<number, number>()

interface Arrival extends Keeper {
  upload(): AsyncIterable<Buffer>
  part<T>(work: () => T): Promise<T>
}

/**
 * Takes a file onto the disk as it comes, under a name that nobody can guess; answers its address. `endingOf` tells from
 * its first bytes what it is.
 */
export async function keepUpload(
  { user, dataDir, settings, upload, part }: Arrival,
  endingOf: (start: Buffer) => string,
) {
  const name = newName()
  const path = join(dataDir, arriving, name)
  const most = settings.fileRoom * megabyte
  const left = most - kept(user)
  const expected = () => coming.get(user.id) ?? 0
  const full = () => refuse(fullText(settings))
  let start = Buffer.alloc(0)
  let size = 0
  const file = await open(path, 'as', 0o600)
  try {
    for await (const chunk of upload()) {
      // what finds no room is read to its end all the same, or the sender wouldn't hear why
      if (expected() > left) continue
      size += chunk.length
      coming.set(user.id, expected() + chunk.length)
      if (start.length < 16) start = Buffer.concat([start, chunk.subarray(0, 16)])
      await disk.take(user.id, () => file.write(chunk))
    }
    if (expected() > left) full()
    const fileName = `${name}.${endingOf(start)}`
    const address = await part(() => {
      if (kept(user) + size > most) full()
      const address = `/api${uploadsAddress}${fileName}`
      files.create(user, { address, size })
      renameSync(path, join(dataDir, uploads, fileName))
      return address
    })
    await saveUploads(dataDir)
    return address
  } finally {
    coming.set(user.id, expected() - size)
    await file.close()
    await rm(path, { force: true })
  }
}

/** A new name is on the disk only when its folder is. */
export async function saveUploads(dataDir: string) {
  const folder = await open(join(dataDir, uploads))
  await folder.sync().finally(() => folder.close())
}

/** Of thousands the rest goes a little later. */
export function dropUploads(dataDir: string, addresses: Iterable<string>) {
  const rest = addresses[Symbol.iterator]()
  const isOver = goOn(rest, address => rmSync(uploadAt(dataDir, address), { force: true }))
  if (!isOver) setImmediate(dropUploads, dataDir, { [Symbol.iterator]: () => rest })
}

/** The file of a form, as it comes. */
export async function* receive(request: FastifyRequest): AsyncGenerator<Buffer> {
  const cutOff = () => refuse('文件没有传完，请重试')
  try {
    if (request.raw.readableAborted) cutOff() // it would be waited for in vain
    const { file } = (request.isMultipart() && (await request.file())) || refuse('没有收到文件')
    yield* file
    if (file.truncated) refuse('内容太大了', 413)
  } catch (error) {
    if (error instanceof Refusal || (error as FastifyError).statusCode) throw error
    // a form without an end, say: whoever sent it went into a tunnel
    cutOff()
  }
}

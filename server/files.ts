// Files that the server hands out as they are.
import { randomBytes } from 'node:crypto'
import { mkdirSync, rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import { text } from './fields'
import { records } from './records'

const year = 'public, max-age=31536000, immutable'

/** The built app. Hashed files never change; all others are asked for anew, or a release would never arrive. */
export function serveApp(app: FastifyInstance) {
  app.register(fastifyStatic, {
    root: fileURLToPath(new URL('../app', import.meta.url)),
    preCompressed: true,
    index: false,
    cacheControl: false,
    setHeaders: (reply, path) => {
      reply.setHeader('cache-control', basename(dirname(path)) === 'assets' ? year : 'no-cache')
    },
  })
  app.route({ method: ['GET', 'HEAD'], url: '/', handler: (_request, reply) => reply.sendFile('index.html') })
}

const uploads = 'uploads'
const uploadsAddress = '/infra/file/'

/** What users sent. The type follows from the name, which is ours; and nothing in there can run as a page. */
export function serveUploads(api: FastifyInstance, dataDir: string) {
  const root = join(dataDir, uploads)
  mkdirSync(root, { recursive: true })
  api.register(fastifyStatic, {
    root,
    prefix: uploadsAddress,
    decorateReply: false,
    index: false,
    cacheControl: false,
    setHeaders: reply => {
      reply.setHeader('cache-control', year)
      reply.setHeader('x-content-type-options', 'nosniff')
      reply.setHeader('content-security-policy', "default-src 'none'; sandbox")
    },
  })
}

/** Who sent what. */
export const files = records('file', { address: text(100) })

/** Keeps a file under a name that nobody can guess; answers its address. */
export async function keepUpload(dataDir: string, data: Buffer, extension: string) {
  const name = `${randomBytes(16).toString('hex')}.${extension}`
  await writeFile(join(dataDir, uploads, name), data)
  return `/api${uploadsAddress}${name}`
}

export function dropUploads(dataDir: string, addresses: string[]) {
  for (const address of addresses) rmSync(join(dataDir, uploads, basename(address)), { force: true })
}

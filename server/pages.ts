// The built app, and what browsers let it do.
import { createHash, randomUUID } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { extname, join, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { year } from './files'

const root = fileURLToPath(new URL('../app', import.meta.url))

/**
 * Scripts and calls are the app's own; pictures and sounds may come from any safe address, and the web view shows foreign
 * pages. What the start page holds of scripts or import maps is allowed by its hash, word for word as it was built.
 */
function policy(startPage: string) {
  const inline = [...startPage.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([\s\S]*?)<\/script>/g)].map(
    ([, script = '']) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
  )
  return [
    "default-src 'self'",
    ["script-src 'self'", ...inline].join(' '),
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' https: data: blob:",
    "media-src 'self' https: data: blob:",
    "connect-src 'self' data: blob:",
    'frame-src https: http:',
    "object-src 'none'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; ')
}

/** By name ending; what is compressed is sent as what it was. */
const types: Record<string, string> = {
  '.br': '',
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.gz': '',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
}

/** All that was built, by address, with the forms in which it is compressed: it is small. */
function built() {
  const paths = readdirSync(root, { recursive: true, withFileTypes: true })
    .filter(file => file.isFile())
    .map(file => join(file.parentPath, file.name))
  const strange = paths.find(path => !(extname(path) in types))
  if (strange) throw new Error(`What type is ${strange}?`)
  return new Map(paths.map(path => [`/${relative(root, path).replaceAll(sep, '/')}`, readFileSync(path)]))
}

/** Many files as one form, which browsers take apart by themselves. */
function together(files: Map<string, Buffer>) {
  const boundary = randomUUID()
  const parts = [...files].flatMap(([path, file]) => {
    const about = `content-disposition: form-data; name="${path}"; filename="${path}"\r\ncontent-type: ${types[extname(path)]}`
    return [Buffer.from(`--${boundary}\r\n${about}\r\n\r\n`), file, Buffer.from('\r\n')]
  })
  const form = Buffer.concat([...parts, Buffer.from(`--${boundary}--\r\n`)])
  return { type: `multipart/form-data; boundary=${boundary}`, form: gzipSync(form) }
}

/** Hashed files never change; all others are asked for anew, or a release would never arrive. */
export function serveApp(app: FastifyInstance) {
  const files = built()
  const allowed = policy(String(files.get('/index.html')))
  const tagOf = (file: Buffer) => `"${createHash('sha1').update(file).digest('base64url')}"`
  const tags = new Map([...files].map(([path, file]) => [path, tagOf(file)]))

  function send(path: string, { headers }: FastifyRequest, reply: FastifyReply) {
    const type = types[extname(path)]
    if (!type || !files.has(path)) return reply.callNotFound()
    const tag = tags.get(path)
    reply.headers({
      'cache-control': path.startsWith('/assets/') ? year : 'no-cache',
      'content-security-policy': allowed,
      'content-type': type,
      etag: tag,
      vary: 'accept-encoding',
      'x-frame-options': 'DENY',
    })
    if (headers['if-none-match'] === tag) return reply.code(304).send()
    const isCompressed = (name: string, ending: string) =>
      String(headers['accept-encoding']).includes(name) && files.has(path + ending)
    if (isCompressed('br', '.br')) return reply.header('content-encoding', 'br').send(files.get(`${path}.br`))
    if (isCompressed('gzip', '.gz')) return reply.header('content-encoding', 'gzip').send(files.get(`${path}.gz`))
    return reply.send(files.get(path))
  }

  const method = ['GET', 'HEAD']
  app.route({ method, url: '/*', handler: (request, reply) => send(request.url.split('?')[0]!, request, reply) })
  // whoever was invited to a family comes by a link: the app takes the code from its address
  for (const url of ['/', '/invite'])
    app.route({ method, url, handler: (request, reply) => send('/index.html', request, reply) })

  // for a phone that keeps the app and has nothing yet: hundreds of requests would take it, and the server, a minute
  const { type, form } = together(new Map([...files].filter(([path]) => types[extname(path)])))
  app.get('/files', (_request, reply) =>
    reply.headers({ 'cache-control': 'no-store', 'content-encoding': 'gzip', 'content-type': type }).send(form),
  )
}

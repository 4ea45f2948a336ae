// The built app, and what browsers let it do.
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'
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

/** Hashed files never change; all others are asked for anew, or a release would never arrive. */
export function serveApp(app: FastifyInstance) {
  const allowed = policy(readFileSync(join(root, 'index.html'), 'utf8'))
  app.register(fastifyStatic, {
    root,
    preCompressed: true,
    index: false,
    cacheControl: false,
    setHeaders: (reply, path) => {
      reply.setHeader('cache-control', basename(dirname(path)) === 'assets' ? year : 'no-cache')
      reply.setHeader('content-security-policy', allowed)
      reply.setHeader('x-frame-options', 'DENY')
    },
  })
  // whoever was invited to a family comes by a link: the app takes the code from its address
  for (const url of ['/', '/invite'])
    app.route({ method: ['GET', 'HEAD'], url, handler: (_request, reply) => reply.sendFile('index.html') })
}

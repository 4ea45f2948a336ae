import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import multipart from '@fastify/multipart'
import Fastify, { type FastifyError, type FastifyInstance, type FastifyRequest } from 'fastify'
import type { Envelope } from '#core/value'
import { Db } from './database'
import { read } from './fields'
import { serveUploads } from './files'
import { sessionOf } from './member/sessions'
import { houseId, ownerOf } from './owner'
import { kinds } from './records'
import { Refusal, refuse } from './refusal'
import { answers, once } from './repeats'
import type { Route, Routes } from './routes'

declare module 'fastify' {
  interface FastifyRequest {
    signedIn: { userId: number; session: number } | undefined
  }
}

interface Settings {
  /** Where everything is kept; ':memory:' keeps nothing. */
  dataDir: string
  clock?: () => number
  modules?: Routes[]
}

const allModules = () =>
  Object.values(import.meta.glob<Routes>(['./modules/*.ts', '!**/*.test.ts'], { eager: true, import: 'default' }))

const minute = 60_000
const day = 86_400_000
const megabyte = 1024 * 1024
const largestUpload = 20 * megabyte

export async function createServer({ dataDir, clock = Date.now, modules = allModules() }: Settings) {
  const db = new Db(dataDir)
  const isMemory = dataDir === ':memory:'
  const folder = isMemory ? mkdtempSync(join(tmpdir(), 'tallora-')) : resolve(dataDir)
  db.transaction(() => kinds.forEach(kind => kind.prepare(db)))
  const tidy = () => kinds.forEach(kind => kind.tidy(db, clock()))
  tidy()
  const tidying = setInterval(tidy, day).unref()

  const app = Fastify({
    trustProxy: 'loopback', // a proxy on this very machine says where a call comes from
    requestTimeout: 5 * minute, // or whoever sends a body without end keeps his connection for ever
    exposeHeadRoutes: false,
  })
  app.addHook('onClose', () => {
    clearInterval(tidying)
    db.close()
    if (isMemory) rmSync(folder, { recursive: true })
  })
  app.register(serveApi, { prefix: '/api' })
  return app

  async function serveApi(api: FastifyInstance) {
    api.register(multipart, { limits: { files: 1, fields: 10, fileSize: largestUpload } })
    api.decorateRequest('signedIn', undefined)
    api.setErrorHandler<FastifyError>((error, request, reply) => reply.code(200).send(explain(error, request)))
    acceptEmptyBodies(api)
    api.addHook('onRequest', async (_request, reply) => void reply.header('server-time', clock()))

    for (const [name, route] of modules.flatMap(module => [...module])) {
      const [method = '', url = ''] = name.split(' ')
      api.route({
        method,
        url,
        bodyLimit: route.open ? megabyte / 16 : 10 * megabyte,
        // before the body is read: whoever isn't signed in can't keep the server busy with it
        onRequest: async request => {
          const token = request.headers.authorization?.replace(/^Bearer /, '')
          request.signedIn = token ? sessionOf(ownerOf(houseId, db, clock()), token) : undefined
          if (!route.open && !request.signedIn) refuse(token ? '登录已过期，请重新登录' : '请先登录', 401)
        },
        handler: async request => ({ code: 0, msg: '', data: (await answer(route, request)) ?? null }),
      })
    }

    serveUploads(api, folder)
    api.setNotFoundHandler((_request, reply) => reply.code(404).send(refusal('文件不存在', 404)))
    api.all('/*', async () => refusal('没有这个功能', 404))
  }

  async function answer(route: Route, request: FastifyRequest) {
    const { signedIn, headers } = request
    const house = ownerOf(houseId, db, clock(), headers['time-zone'])
    const user = signedIn && { ...house, id: signedIn.userId }
    // a write that waited on a phone belongs to the day on which it was made
    const madeAt = Number(headers['made-at'])
    const isLate = madeAt < house.at && madeAt > house.at - 366 * day
    const seen = headers['seen-version'] === undefined ? undefined : Number(headers['seen-version'])
    const device = { id: String(headers['device-id'] ?? ''), at: house.at, seen }
    const author = user && { ...(isLate ? ownerOf(user.id, db, madeAt, house.zone) : user), device }
    // what an open call answers may be a session, and that is never kept
    const changeId = request.method === 'GET' || route.open ? '' : String(headers['change-id'] ?? '')
    const known = user && changeId ? answers.first(user, { changeId }) : undefined
    if (known) return known.data

    const call = {
      user: author!, // only signed-in users reach a closed route
      house,
      query: read(route.query ?? {}, { ...(request.query as object), ...(request.params as object) }, house.zone),
      body: read(route.body ?? {}, request.body, house.zone),
      session: signedIn?.session ?? 0,
      address: networkOf(request.ip),
      dataDir: folder,
      upload: () => receive(request),
    }
    const run = route.prepare ? await route.prepare(call) : () => route.run(call)
    return commit(db, () => (user && changeId ? once(user, changeId, run) : run()))
  }
}

/** One request, one transaction. */
function commit(db: Db, run: () => unknown) {
  const result = db.transaction(() => {
    try {
      return run()
    } catch (error) {
      if (error instanceof Refusal && error.keep) return error
      throw error
    }
  })
  if (result instanceof Refusal) throw result
  return result
}

/** One phone has as many IPv6 addresses as it likes, all in one network. */
const networkOf = (address: string) =>
  address.includes('.') ? address : address.split('::')[0]!.split(':').slice(0, 4).join(':')

async function receive(request: FastifyRequest) {
  let data: Buffer | undefined
  try {
    if (request.isMultipart()) for await (const file of request.files()) data = await file.toBuffer()
  } catch (error) {
    // a form without an end, say: whoever sent it went into a tunnel
    if (!(error as FastifyError).statusCode) refuse('文件没有传完，请重试')
    throw error
  }
  return data ?? refuse('没有收到文件')
}

/** Clients name the type of a body also where they send none. */
function acceptEmptyBodies(api: FastifyInstance) {
  const parse = api.getDefaultJsonParser('ignore', 'ignore')
  api.removeContentTypeParser('application/json')
  api.addContentTypeParser('application/json', { parseAs: 'string' }, (request, body, done) =>
    body ? parse(request, String(body), done) : done(null, undefined),
  )
}

const refusal = (msg: string, code: number): Envelope => ({ code, msg, data: null })

function explain(error: FastifyError | Refusal, request: FastifyRequest) {
  if (error instanceof Refusal) return refusal(error.message, error.code)
  if (error.statusCode === 413) return refusal('内容太大了', 413)
  if (error.statusCode && error.statusCode < 500) return refusal('请求的格式不对', 400)
  // without the query: it may hold a secret
  console.error(request.method, request.routeOptions.url, error)
  return refusal('服务器开小差啦，请稍后再试', 500)
}

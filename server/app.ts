import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import multipart from '@fastify/multipart'
import Fastify, { type FastifyError, type FastifyInstance, type FastifyRequest } from 'fastify'
import type { Envelope } from '#core/value'
import { answering, full, whoAsks } from './answer'
import { compressed } from './compress'
import { whenFree } from './database'
import { doDue } from './due'
import { serveUploads } from './files'
import { openFolder } from './folder'
import { kinds } from './kinds'
import { tidyOutbox } from './member/codes'
import { leaveAgain } from './member/leaving'
import { sessionOf } from './member/sessions'
import { Memory } from './memory'
import { beginNumbers } from './numbers'
import { houseId, ownerOf } from './owner'
import { Refusal, refuse } from './refusal'
import type { Routes } from './routes'
import { type Settings, usual } from './settings'
import { openShop } from './shop/opening'
import { servePictures } from './shop/pictures'
import { tellSimulation } from './shop/simulated'
import { serveSockets } from './sockets'
import { answerSurveys, openThreads, surveyRoutes } from './survey'
import { report } from './troubles'
import { Turns } from './turns'
import { noKey } from './vault'

declare module 'fastify' {
  interface FastifyRequest {
    signedIn: ReturnType<typeof sessionOf>
    answered: Promise<unknown> | undefined
  }
}

const allModules = () =>
  Object.values(import.meta.glob<Routes>(['./modules/*.ts', '!**/*.test.ts'], { eager: true, import: 'default' }))

const second = 1000
const minute = 60 * second
const day = 86_400_000
const kilobyte = 1024
const largestUpload = 20 * kilobyte ** 2
/** What a call makes of its body, thousands of steps say: so one person has some hundred calls at once. */
const atWork = 200 * kilobyte

interface Start extends Partial<Settings> {
  clock?: () => number
  modules?: Routes[]
  /** Begins the threads in which surveys are made (`answerSurveys`); without it they are made here. */
  script?: string
}

/** What a thread does that was begun with `script`. */
export function serveSurveys() {
  surveyRoutes(allModules())
  answerSurveys()
}

export async function createServer({ clock = Date.now, modules = allModules(), script, ...chosen }: Start) {
  const settings = { ...usual, ...chosen }
  const { db, close } = openFolder(settings)
  const isMemory = settings.dataDir === ':memory:'
  const dataDir = isMemory ? mkdtempSync(join(tmpdir(), 'tallora-')) : resolve(settings.dataDir)
  db.clock = clock
  if (!db.vault.hasKey) report(noKey(), dataDir)
  kinds.forEach(kind => kind.prepare(db))
  beginNumbers(db, clock())
  const house = () => ownerOf(houseId, db, clock())
  leaveAgain(house(), dataDir)
  openShop(house())
  tellSimulation(house(), settings)
  async function tidy() {
    kinds.forEach(kind => kind.tidy(db, clock()))
    tidyOutbox(house(), dataDir)
  }
  await tidy()
  db.serve()
  surveyRoutes(modules)
  const endThreads = script && !isMemory ? openThreads(db, script, settings.recordKey) : undefined
  const tidying = setInterval(() => whenFree(tidy).catch(error => report(error, dataDir)), day).unref()
  const turns = new Turns()
  let working: NodeJS.Timeout
  const workIn = (time: number) => void (working = setTimeout(work, time).unref())
  async function work() {
    const next = await doDue(turns, house())
    // the clock may have been put back meanwhile
    if (db.isOpen) workIn(Math.min(minute, Math.max(second, next - clock())))
  }
  workIn(second) // something may have fallen due while there was no server

  const app = Fastify({
    trustProxy: settings.proxy || false,
    // or whoever sends a body without end, or reads no answer, keeps his connection for ever
    requestTimeout: 5 * minute,
    connectionTimeout: 2 * minute,
    exposeHeadRoutes: false,
  })
  app.addHook('onClose', async () => {
    clearInterval(tidying)
    clearTimeout(working)
    await db.allNoted()
    await endThreads?.()
    close()
    if (isMemory) rmSync(dataDir, { recursive: true })
  })
  app.addHook('onRequest', async (_request, reply) => void reply.header('x-content-type-options', 'nosniff'))
  serveSockets(app, db, clock)
  app.register(serveApi, { prefix: '/api' })
  return app

  async function serveApi(api: FastifyInstance) {
    api.register(multipart, { limits: { files: 1, fields: 10, fieldSize: kilobyte, fileSize: largestUpload } })
    api.decorateRequest('signedIn', undefined)
    api.decorateRequest('answered', undefined)
    api.setErrorHandler<FastifyError>((error, request, reply) => reply.code(200).send(explain(error, request, dataDir)))
    api.addHook('onRequest', async (_request, reply) => void reply.header('server-time', clock()))
    api.addHook('onSend', compressed)
    // bodies are parsed when it is their sender's turn
    api.removeContentTypeParser('application/json')
    api.addContentTypeParser('application/json', { parseAs: 'string' }, (_request, body, done) => done(null, body))

    const memory = new Memory()
    const answer = answering({ db, dataDir, clock, settings, turns, memory })
    for (const [name, route] of modules.flatMap(module => [...module])) {
      const [method = '', url = ''] = name.split(' ')
      const own = route.reads?.find(kind => !kinds.get(kind)?.audience?.isPublic)
      if (own) throw new Error(`${name} isn't the same for everybody: "${own}" belongs to people`)
      const bodyLimit = route.longest ?? (route.open ? 16 : 256) * kilobyte
      api.route({
        method,
        url,
        bodyLimit,
        // before the body is read: whoever isn't signed in can't keep the server busy with it
        onRequest: async (request, reply) => {
          const token = request.headers.authorization?.replace(/^Bearer /, '')
          request.signedIn = token ? sessionOf(house(), token) : undefined
          if (!route.open && !request.signedIn?.isAlive) refuse(token ? '登录已过期，请重新登录' : '请先登录', 401)
          const held = Math.min(bodyLimit, lengthOf(request)) + (request.signedIn?.isAlive ? atWork : 0)
          if (!(await memory.enter(whoAsks(request), reply, held))) refuse(full.msg, full.code)
        },
        handler: (request, reply) => (request.answered = answer(name, route, request, reply)),
      })
    }

    api.register(async uploads => {
      const stream = 100 * kilobyte
      uploads.addHook('onRequest', async (request, reply) => {
        // with a status, or a device would keep the answer as the picture
        if (!(await memory.enter(whoAsks(request), reply, stream))) return reply.code(full.code).send(full)
      })
      serveUploads(uploads, dataDir)
    })
    servePictures(api)
    api.setNotFoundHandler((_request, reply) => reply.code(404).send(refusal('文件不存在', 404)))
    // a change of a kind that nobody declared here
    const isChange = /\/(create|update|delete)\b/
    api.all('/*', async ({ url }) =>
      refusal(isChange.test(url) ? '服务器不认识这类数据，没有保存' : '没有这个功能', 404),
    )
  }
}

/** Of a body that is still to come. */
const lengthOf = ({ headers }: FastifyRequest) =>
  'transfer-encoding' in headers ? Infinity : Number(headers['content-length'] ?? 0)

const refusal = (msg: string, code: number, data: object | null = null): Envelope => ({ code, msg, data })

function explain(error: FastifyError | Refusal, request: FastifyRequest, dataDir: string) {
  if (error instanceof Refusal) return refusal(error.message, error.code, error.data)
  if (error.statusCode === 413) return refusal('内容太大了', 413)
  // a body with thousands of brackets, one in another: it could fill the log, too
  const isTooDeep = error instanceof RangeError && /call stack/.test(error.message) && typeof request.body === 'string'
  if (isTooDeep || (error.statusCode && error.statusCode < 500)) return refusal('请求的格式不对', 400)
  // without the query: it may hold a secret
  const trouble = report(error, dataDir, request.method, request.routeOptions.url ?? '')
  return trouble ? refusal(trouble.told, trouble.code) : refusal('服务器开小差啦，请稍后再试', 500)
}

// A phone with the real app on it, without its screen, and a line to a real server that can fail in every way.
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, vi } from 'vitest'
import { hasInjectionContext } from 'vue'
import type { Session } from '#core/session'
import { isCache, storage as ownStorage } from '@/phone/storage'
import { createServer } from '../../server/app'
import { standingStill } from './time'

type Server = Awaited<ReturnType<typeof createServer>>
type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** What happens to a call on its way. */
export type Fate =
  'arrives' | 'is lost' | 'loses its answer' | 'is answered late' | 'hangs' | 'is refused' | 'meets trouble'

export const pause = (ms: number) => new Promise(done => setTimeout(done, ms))

/** Small and repeatable: the same seed gives the same day. */
export function chances(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
}

export type Chances = ReturnType<typeof chances>

/** From now on the device has no more room. */
export function fill() {
  const [set, room] = [ownStorage.set, ownStorage.size()]
  return vi.spyOn(ownStorage, 'set').mockImplementation((key, value) => {
    const before = ownStorage.get(key)
    set(key, value)
    if (ownStorage.size() <= room) return
    set(key, before)
    throw new DOMException('full', 'QuotaExceededError')
  })
}

const goodLine = () => ({
  network: 'wifi',
  /** Decides over each call; asked again for every repetition. */
  fate: (_call: string, _body: string): Fate => 'arrives',
  /** Milliseconds, or until something has happened. */
  delay: (_call: string): number | Promise<void> => 0,
  log: [] as string[],
  /** By how many milliseconds the device's clock is ahead. */
  ahead: 0,
  /** Milliseconds that a save waits for its answer: however busy the machine is, a good line is fast enough. */
  patience: 60_000,
})
type Line = ReturnType<typeof goodLine>
const refused = { code: 1, msg: '这条记录不能保存', data: null }
const troubled = { code: 500, msg: '服务器开小差啦，请稍后再试', data: null }
/** What an app that was closed calls its device. */
const nobody = 'device_closed'
type Storage = typeof ownStorage
type Kept = typeof import('@/phone/kept').kept

/**
 * One server for a file's tests; each of them begins with an empty phone and a line that works. `isOnDisk` is for those
 * that put it back from a copy.
 */
export async function startWorld({ isOnDisk = false } = {}) {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  const folder = isOnDisk ? mkdtempSync(join(tmpdir(), 'tallora-')) : ''
  const [dataDir, copy] = isOnDisk ? [join(folder, 'data'), join(folder, 'copy')] : [':memory:', '']
  const start = () => createServer({ dataDir, tries: Infinity, clock: () => Date.now() })
  let server = await start()
  afterAll(async () => {
    await server.close()
    if (isOnDisk) rmSync(folder, { recursive: true })
  })
  async function restart(from: string, to: string) {
    await server.close()
    rmSync(to, { recursive: true, force: true })
    cpSync(from, to, { recursive: true })
    server = await start()
  }
  const line = goodLine()
  const own = deviceOf(ownStorage, line)
  const others = new Map<string, Line>()
  beforeEach(async () => {
    await own.close()
    ownStorage.keys().forEach(ownStorage.remove)
    Object.assign(line, goodLine())
  })

  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const headers = { ...(init.headers as Record<string, string>) }
    let body = String(init.body ?? '')
    if (JSON.stringify([headers, body]).includes(nobody)) throw new TypeError('Failed to fetch')
    const line = others.get(String(headers['device-id'])) ?? own.line
    // all devices of a test run on one clock: the difference is made on the way
    const shift = (time: string) => String(Number(time) + line.ahead)
    if (headers['made-at']) headers['made-at'] = shift(headers['made-at'])
    if (url.endsWith('/together'))
      body = body.replace(/("made-at":")([^"]+)/g, (_, name: string, time: string) => name + shift(time))
    if (line.network === 'none') throw new TypeError('Failed to fetch')
    const call = `${init.method} ${url.replace('/api', '')}`
    const parcel = url.endsWith('/together') && takeApart(body, line)
    line.log.push(parcel ? parcel.calls.join() : call)
    const fate = parcel ? parcel.fate : line.fate(call, body)
    if (parcel) body = parcel.body
    if (fate === 'is lost') throw new TypeError('Failed to fetch')
    if (fate === 'hangs') await new Promise(() => {})
    if (fate === 'meets trouble') return Response.json(troubled)
    for (const each of parcel ? parcel.calls : [call]) {
      const delay = line.delay(each)
      if (delay) await (typeof delay === 'number' ? pause(delay) : delay)
      if (parcel && delay) break
    }
    if (fate === 'is refused') return Response.json(refused)
    const request = { method: init.method as Method, url, headers, ...(body && { payload: body }) }
    const reply = await standingStill(server.inject(request)).catch(() => {
      throw new TypeError('Failed to fetch') // it is being started anew
    })
    if (fate === 'is answered late') await pause(50)
    if (fate === 'loses its answer') throw new TypeError('Failed to fetch')
    return new Response(parcel ? parcel.answered(reply.body) : reply.body, {
      status: reply.statusCode,
      headers: { 'server-time': String(Number(reply.headers['server-time']) - line.ahead) },
    })
  })

  let people = 0
  return {
    line,
    /** What the operator does to the server's folder while it is stopped. */
    async whileStopped(work: (dataDir: string) => void) {
      await server.close()
      work(dataDir)
      server = await start()
    },
    person: () => register(() => server, String(13_900_000_000 + people++)),
    /** The operator copies the server's folder, and puts it back later: what came between is lost. */
    makeCopy: () => restart(dataDir, copy),
    putBack: () => restart(copy, dataDir),
    open: own.open,
    openWindow: own.openWindow,
    /** One more device, with a storage and a line of its own. */
    async device(name: string) {
      vi.resetModules()
      const { storage } = await standingStill(vi.importActual<{ storage: Storage }>('@/phone/storage'))
      const line = goodLine()
      others.set(name, line)
      storage.set('tallora_device_id', name)
      return deviceOf(storage, line)
    },
  }
}

/** Each call in a parcel has its fate: a refusal is its own, and what befalls the line befalls all of them. */
function takeApart(sent: string, line: Line) {
  const all = JSON.parse(sent) as { method: string; url: string; body?: string }[]
  const calls = all.map(({ method, url }) => `${method} ${url}`)
  const fates = all.map(({ body = '' }, i) => line.fate(calls[i]!, body))
  const own = { 'is refused': refused, 'meets trouble': troubled }
  const isOwn = (fate: Fate): fate is keyof typeof own => fate in own
  return {
    calls,
    fate: fates.find(fate => fate !== 'arrives' && !isOwn(fate)) ?? ('arrives' as const),
    // the server refuses what it doesn't know, and all that builds on that stays undone
    body: JSON.stringify(all.map((each, i) => (isOwn(fates[i]!) ? { ...each, url: '/nowhere' } : each))),
    answered(body: string) {
      const reply = JSON.parse(body) as { data: unknown[] | null }
      const data = reply.data?.map((answer, i) => (answer && isOwn(fates[i]!) ? own[fates[i]] : answer))
      return JSON.stringify({ ...reply, data })
    },
  }
}

/** Someone with an account, and what the server holds of his. */
async function register(server: () => Server, mobile: string) {
  const sign = async (way: 'register' | 'login') => {
    const payload = { mobile, password: '1234' }
    const call = { method: 'POST', url: `/api/member/auth/${way}`, payload } as const
    const reply = await standingStill(server().inject(call))
    return reply.json<{ data: Session }>().data
  }
  const own = await sign('register')
  /** As another device of his: 'GET /tallora/task/list'. */
  const ask = async <T>(call: string) => {
    const [method, url] = call.split(' ') as [Method, string]
    const headers = { authorization: `Bearer ${own.accessToken}` }
    const reply = await standingStill(server().inject({ method, url: `/api${url}`, headers }))
    return reply.json<{ data: T }>().data
  }
  const list = <T>(kind: string) => ask<T[]>(`GET /tallora/${kind}/list`)
  return {
    mobile,
    signIn: () => sign('login'),
    ask,
    list,
    tasks: () => list<{ id: number; title: string; status: number }>('task'),
  }
}

export type Device = ReturnType<typeof deviceOf>
function deviceOf(storage: Storage, line: Line) {
  const leaving = new Set<() => void>()
  const ending = new Set<() => unknown>()
  /** Puts the app away, as a phone does: it hears of it, and then it is gone. */
  async function close() {
    leaving.forEach(leave => leave())
    await kill()
  }
  /** The phone's battery is empty, a moment after the last tap. */
  async function kill() {
    await Promise.all([...ending].map(end => end()))
    for (const all of [leaving, ending]) all.clear()
  }
  const openWindow = () => standingStill(startApp(storage, line, leaving, ending))
  return {
    line,
    /** What exists on this device alone: earlier versions, say. */
    own: () => storage.keys().flatMap(key => (key.startsWith('own:') ? [storage.get(key)] : [])),
    close,
    kill,
    openWindow,
    /**
     * Starts the app anew: what was in memory is gone, what the device keeps is there. Other stores than those below are
     * imported after it, `(await import('@/marlo/store/goal')).useGoalStore()`: one imported before belongs to the old run.
     */
    async open() {
      await close()
      return openWindow()
    },
  }
}

/** A phone's database answers a little later, one after the other. */
function slowTable() {
  let last: Promise<unknown> = Promise.resolve()
  const inTurn =
    <Values extends unknown[], Result>(call: (...values: Values) => Promise<Result>) =>
    (...values: Values) => {
      const answer = last.then(() => new Promise(setImmediate)).then(() => call(...values))
      last = answer.catch(() => {})
      return answer
    }
  return {
    slowed: (kept: Kept): Kept => ({
      get: inTurn(kept.get),
      read: inTurn(kept.read),
      keys: inTurn(kept.keys),
      size: inTurn(kept.size),
      write: inTurn(kept.write),
      change: inTurn(kept.change),
      clear: inTurn(kept.clear),
    }),
    settled: () => last,
  }
}

/** Opens the app once more beside the windows that are open: they share what the device keeps, and nothing else. */
async function startApp(storage: Storage, line: Line, leaving: Set<() => void>, ending: Set<() => unknown>) {
  vi.resetModules()
  const told: string[] = []
  /** Pages that were opened on top of others. */
  const visited: string[] = []
  const hidden = new Set<() => void>()
  const listeners = new Set<(type: string) => void>()
  // what is still on its way when the app is closed comes back to nobody, and nothing follows it
  let isClosed = false
  const table = slowTable()
  ending.add(async () => {
    await table.settled()
    isClosed = true
  })
  const own = {
    ...storage,
    get: (key: string) => (isClosed && key === 'tallora_device_id' ? nobody : storage.get(key)),
    set: (key: string, value: unknown) => isClosed || storage.set(key, value),
    remove: (key: string) => isClosed || storage.remove(key),
  }
  vi.doMock('@/phone/storage', () => ({ isCache, storage: own }))
  vi.doMock('@/phone/kept', async () => {
    const { kept } = await vi.importActual<typeof import('@/phone/kept')>('@/phone/kept')
    return { kept: table.slowed(kept) }
  })
  vi.doMock('@/phone/nav', () => ({
    setTitle() {},
    pages: () => [],
    push: async (address: string) => void visited.push(address),
    redirect: async () => {},
    relaunch: async () => {},
    switchTab: async () => {},
  }))
  vi.doMock('@/phone/edges', () => ({ paint() {}, matchEdges() {} }))
  const hooks = await vi.importActual<typeof import('@/phone/hooks')>('@/phone/hooks')
  vi.doMock('@/phone/hooks', () => ({
    ...hooks,
    // most tests use what pages stand on, without a page
    onShow: (fn: () => unknown) => hasInjectionContext() && hooks.onShow(fn),
    onAppShow: () => () => {},
    onAppHide(hide: () => void) {
      hidden.add(hide)
      leaving.add(hide)
      return () => [hidden, leaving].forEach(each => each.delete(hide))
    },
  }))
  vi.doMock('@/phone/feedback', () => ({
    toast: (text: string) => void told.push(text),
    isToastShown: () => false,
    complain() {},
    loading: { show() {}, hide() {} },
    dialog: async () => true,
    vibrate() {},
    setAside() {},
  }))
  vi.doMock('@/phone/notify', () => ({
    noticeOpened: { join() {} },
    notify: async ({ title }: { title: string }) => void told.push(title),
  }))
  vi.doMock('@/phone/network', () => ({
    networkType: async () => line.network,
    onNetworkChange(fn: (type: string) => void) {
      listeners.add(fn)
      return () => listeners.delete(fn)
    },
  }))
  const { AppConfig } = await import('@/marlo/config')
  AppConfig.networkTimeout.save = line.patience
  const { createApp } = await import('vue')
  const { setupStores } = await import('@/marlo/store/setup')
  setupStores(createApp({}))
  const { useUserStore } = await import('@/marlo/store/user')
  const { useTodoStore } = await import('@/marlo/store/todo')
  const { useMemoStore } = await import('@/marlo/store/memo')
  const { useOfflineQueueStore } = await import('@/marlo/store/offline-queue')
  const { queueManager } = await import('@/marlo/service/offline-queue-manager')
  const { signRequests } = await import('@/marlo/session/requests')
  const { giveToRequests } = await import('@/marlo/request/app')
  const { default: operations } = await import('@/marlo/service/offline-queue')
  const { TaskApi } = await import('@/marlo/api/tallora/task')
  const { followSession } = await import('@/marlo/helper/auth-guard')
  const { kindOf } = await import('@/marlo/offline/kinds')
  // a store that is imported later, for what waits, would be that of the app opened last
  const useStores = () => [useTodoStore(), useMemoStore()]
  useStores()
  signRequests()
  giveToRequests({ handOff: operations.take })
  await queueManager.init()
  queueManager.stopAutoProcess()
  // nobody taps before he sees his lists
  await Promise.all([kindOf('task'), kindOf('memo')])
  return {
    told,
    visited,
    /** The device has told what it was asked, also of a form that has just opened. */
    async rest() {
      await table.settled()
      await pause(0)
    },
    queueManager,
    /** For pages that call the server directly, and what they leave behind without a network. */
    api: TaskApi,
    /** Stores are asked for each time: another account has others. */
    todo: () => useTodoStore(),
    memos: () => useMemoStore(),
    queue: () => useOfflineQueueStore(),
    signIn({ accessToken, refreshToken, expiresTime, userId }: Session) {
      useUserStore().setToken(accessToken, refreshToken, expiresTime, userId)
    },
    signOut: () => useUserStore().logout(),
    /** The user goes to another window, and comes back to this one. */
    hide: () => hidden.forEach(hide => hide()),
    show: followSession,
    networkChanged: () => listeners.forEach(listener => listener(line.network)),
    /** Lets everything that waits be sent, as far as it can. */
    async sendAll() {
      useStores()
      listeners.forEach(listener => listener(line.network))
      while ((await queueManager.processQueue()).reason === 'processing') await pause(10)
    },
  }
}

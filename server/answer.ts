// From a request to its answer: who asks, what he may do, and how long others wait for it.
import { setImmediate as breathe } from 'node:timers/promises'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Envelope } from '#core/value'
import { type Db, whenFree } from './database'
import { read } from './fields'
import { receive } from './files'
import { begin, goOn, Summary } from './long'
import { deviceOf } from './member/devices'
import { isOpen } from './member/sessions'
import { isParcelled, type Memory, parcel } from './memory'
import { inWindow } from './news'
import { houseId, ownerOf } from './owner'
import { Refusal, refuse } from './refusal'
import { answerOnce, known, waiting } from './repeats'
import { versionOf, withinRoom } from './room'
import type { Route, Write } from './routes'
import type { Settings } from './settings'
import { ask } from './survey'
import { Turns } from './turns'

const day = 86_400_000
/** What an answer holds that is still being read. */
const unfinished = 1024 ** 2
/** What a value takes in memory beside its text: millions of them fit into one body. */
const perValue = 64
const long = 16 * 1024

/** There is no room in the memory: phones try again. */
export const full: Envelope = { code: 429, msg: '请稍后再试', data: null }

interface Server {
  db: Db
  dataDir: string
  clock(): number
  settings: Settings
  turns: Turns
  memory: Memory
}

/** Who is told apart from others where all want something: a user or, before he signs in, his address. */
export const whoAsks = ({ signedIn, ip }: FastifyRequest) => (signedIn?.isAlive ? signedIn.userId : networkOf(ip ?? ''))

export function answering({ db, dataDir, clock, settings, turns, memory }: Server) {
  // another release may answer otherwise
  const start = Date.now().toString(36)
  const afterItself = waiting()
  /** Calls of parcels begin one by one: what is refused at once takes no turn, and thousands of those come together. */
  const starts = new Turns()

  return async (name: string, route: Route, request: FastifyRequest, reply: FastifyReply) => {
    reply.header('cache-control', 'no-store') // it is somebody's own, unless the route says otherwise
    if (route.forgets) reply.header('clear-site-data', '"cache"')
    const { signedIn, headers } = request
    const house = ownerOf(houseId, db, clock(), route.valued ? undefined : headers['time-zone'])
    const user = signedIn?.isAlive ? { ...house, id: signedIn.userId } : undefined
    // a write that waited on a phone belongs to the day on which it was made
    const madeAt = Number(headers['made-at'])
    const isLate = madeAt < house.at && madeAt > house.at - 366 * day
    const seen = headers['seen-version'] === undefined ? undefined : Number(headers['seen-version'])
    const seenFields = new URLSearchParams(String(headers['seen-fields'] ?? ''))
    const seenParts = new URLSearchParams(String(headers['seen-parts'] ?? ''))
    const window = String(headers['window-id'] ?? '')
    const device = { id: String(headers['device-id'] ?? ''), window, at: house.at, seen, seenFields, seenParts }
    const onDevice = user && { ...(isLate ? ownerOf(user.id, db, madeAt, house.zone) : user), device }
    const author = route.valued ? user : onDevice
    // what an open call answers may be a session, and that is never kept
    const isKept = request.method !== 'GET' && !route.open && !route.keepsNoAnswer
    const changeId = isKept ? String(headers['change-id'] ?? '') : ''
    if (route.valued && !changeId) refuse('这次操作没有编号，未执行：请更新应用后再试')
    const address = networkOf(request.ip ?? '') // whoever has hung up has none: what he wrote counts all the same
    const who = whoAsks(request)
    const inTurn = <T>(work: () => T) => turns.take(who, work, name)
    const hold = (bytes: number) => {
      if (!memory.hold(who, reply, bytes)) refuse(full.msg, full.code)
    }

    const isReading = request.method === 'GET'
    /** In steps, before the last piece of work. */
    let hasWritten = false
    /** All or nothing. */
    function atOnce<T>(work: () => T, id = changeId): T {
      const whole = () => {
        // he may have left while his request was on its way
        if (user && signedIn && !isOpen(house, signedIn.session)) refuse('登录已过期，请重新登录', 401)
        const isLast = id === changeId
        const repeatable = () => (user && id ? answerOnce(user, name, id, work, isLast && hasWritten) : work())
        const isFree = !user || isReading || request.method === 'DELETE'
        const inRoom = isFree ? repeatable : () => withinRoom(user, repeatable)
        return keepingRefusal(user ? () => inWindow(user, window, !isReading, inRoom) : inRoom)
      }
      const result = db.transaction(whole, isReading)
      if (result instanceof Refusal) throw result
      return result as T
    }

    /** Does it when it is this user's turn. What is answered is on the disk; a parcel waits for that once for all. */
    const commit = <T>(work: () => T) =>
      whenFree(() => inTurn(work)).finally(
        // a disk that takes nothing more can still be read
        () => isParcelled(request) || db.saved().catch(error => isReading || Promise.reject(error)),
      )

    /** What the calls of a parcel have answered is held as values, and then in its own answer. */
    let inParcel = 0
    let parts = 0
    /** What was done in parts was done, though the rest of the call writes nothing: who got no answer is told so. */
    function doPart<T>(work: () => T) {
      const id = changeId && `${changeId} ${++parts}`
      return commit(() => {
        const done = atOnce(work, id)
        hasWritten ||= !!(user && id && known(user, name, id))
        return done
      })
    }
    const callOf = () => ({
      user: author!, // only signed-in users reach a closed route
      house,
      query: read(route.query ?? {}, { ...(request.query as object), ...(request.params as object) }, house.zone),
      body: read(route.body ?? {}, parse(request.body, hold), house.zone),
      session: signedIn?.session ?? 0,
      address,
      /** Only calls that ask for it give a new device its cookie. */
      get device() {
        return deviceOf(request, reply)
      },
      dataDir,
      settings,
      ask: async ({ url, ...write }: Write) => {
        await starts.take(who, breathe)
        const { body } = await request.server.inject({ url: `/api${url}`, ...write, remoteAddress: parcel })
        // it is done all the same, and answered when the device asks again
        if (!memory.hold(who, reply, 2 * body.length)) return full
        inParcel += 2 * body.length
        return JSON.parse(body)
      },
      upload: () => receive(request),
      part: doPart,
      steps: async (work: Iterable<() => unknown>) => {
        const steps = work[Symbol.iterator]()
        const some = () => {
          const { rowsWritten } = db
          const isOver = goOn(steps, step => void step())
          hasWritten ||= db.rowsWritten > rowsWritten
          return isOver
        }
        while (!(await whenFree(() => inTurn(() => atOnce(some, '')))));
      },
    })

    const { prepare, run, reads } = route
    if (run) {
      let tag = ''
      let call: ReturnType<typeof callOf> | undefined
      const begun = await commit(() => {
        if (reads) tag = `W/"${start}-${versionOf(house, reads)}"`
        if (tag && headers['if-none-match'] === tag) return undefined
        const answer = atOnce(() => run((call = callOf())))
        return answer instanceof Summary ? answer : begin(answer)
      })
      if (begun instanceof Summary) {
        const { query, body } = call!
        return finish((await ask(author ?? house, name, { query, body })) as string)
      }
      // the browser keeps it, and asks each time whether it still holds
      if (tag) reply.header('etag', tag).header('cache-control', 'no-cache')
      return begun === undefined ? reply.code(304).send() : finish(begun)
    }
    const work = async () => {
      const repeated = user && changeId ? known(user, name, changeId) : undefined
      if (repeated) return begin(repeated.data)
      const rest = await prepare(await inTurn(callOf))
      return commit(() => begin(atOnce(rest)))
    }
    return finish(await (changeId ? afterItself(`${who} ${name} ${changeId}`, work) : work()))

    async function finish(begun: ReturnType<typeof begin>) {
      reply.type('application/json; charset=utf-8')
      const isLong = typeof begun !== 'string'
      hold(isLong ? unfinished : begun.length - inParcel)
      // nothing is read for who has hung up
      const readInTurn = <T>(work: () => T) => inTurn(() => (reply.raw.destroyed ? refuse('请求已取消') : work()))
      return isLong ? begun(readInTurn) : begun
    }
  }
}

/** What a refusal leaves written on purpose is committed, and the refusal thrown afterwards. */
function keepingRefusal<T>(run: () => T) {
  try {
    return run()
  } catch (error) {
    if (error instanceof Refusal && error.keep) return error
    throw error
  }
}

/** Clients name the type of a body also where they send none. */
function parse(body: unknown, hold: (bytes: number) => void): unknown {
  if (typeof body !== 'string') return body
  if (body.length > long) hold(perValue * valuesIn(body))
  try {
    return body ? JSON.parse(body) : undefined
  } catch {
    refuse('请求的格式不对')
  }
}

/** A value stands behind one of these signs; texts have some, too. */
function valuesIn(json: string) {
  let values = 0
  for (const sign of ',[{') for (let i = json.indexOf(sign); i >= 0; i = json.indexOf(sign, i + 1)) values++
  return values
}

/** One phone has as many IPv6 addresses as it likes, all in one network. */
export const networkOf = (address: string) =>
  address.includes('.') ? address : address.split('::')[0]!.split(':').slice(0, 4).join(':')

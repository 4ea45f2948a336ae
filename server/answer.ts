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

/** What all requests share. */
interface Shared extends Server {
  /** Another release may answer otherwise. */
  start: string
  afterItself: ReturnType<typeof waiting>
  /** Calls of parcels begin one by one: what is refused at once takes no turn, and thousands of those come together. */
  starts: Turns
}

export function answering(server: Server) {
  const shared = { ...server, start: Date.now().toString(36), afterItself: waiting(), starts: new Turns() }
  return async (name: string, route: Route, request: FastifyRequest, reply: FastifyReply) =>
    new Handling(shared, name, route, request, reply).answer()
}

/** Who asks, and what his device says of itself and of what it writes. */
function askerOf({ db, clock }: Server, route: Route, { signedIn, headers, method, ip }: FastifyRequest) {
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
  // what an open call answers may be a session, and that is never kept
  const isKept = method !== 'GET' && !route.open && !route.keepsNoAnswer
  return {
    house,
    user,
    author: route.valued ? user : onDevice,
    window,
    changeId: isKept ? String(headers['change-id'] ?? '') : '',
    address: networkOf(ip ?? ''), // whoever has hung up has none: what he wrote counts all the same
  }
}

/** One request, until it is answered. */
class Handling {
  private readonly asker
  private readonly who
  private readonly isReading
  /** In steps, before the last piece of work. */
  private hasWritten = false
  private parts = 0
  /** What the calls of a parcel have answered is held as values, and then in its own answer. */
  private inParcel = 0

  constructor(
    private readonly shared: Shared,
    private readonly name: string,
    private readonly route: Route,
    private readonly request: FastifyRequest,
    private readonly reply: FastifyReply,
  ) {
    this.asker = askerOf(shared, route, request)
    this.who = whoAsks(request)
    this.isReading = request.method === 'GET'
  }

  async answer() {
    const { route, reply, name, who } = this
    const { changeId } = this.asker
    reply.header('cache-control', 'no-store') // it is somebody's own, unless the route says otherwise
    if (route.forgets) reply.header('clear-site-data', '"cache"')
    if (route.valued && !changeId) refuse('这次操作没有编号，未执行：请更新应用后再试')
    if (route.run) return this.run(route.run, route.reads)
    const work = () => this.prepare(route.prepare)
    return this.finish(await (changeId ? this.shared.afterItself(`${who} ${name} ${changeId}`, work) : work()))
  }

  /** Does the work of a call in one piece. */
  private async run(run: NonNullable<Route['run']>, reads: Route['reads']) {
    const { request, reply } = this
    const { house, author } = this.asker
    let tag = ''
    let call: ReturnType<typeof this.callOf> | undefined
    const begun = await this.commit(() => {
      if (reads) tag = `W/"${this.shared.start}-${versionOf(house, reads)}"`
      if (tag && request.headers['if-none-match'] === tag) return undefined
      const answer = this.atOnce(() => run((call = this.callOf())))
      return answer instanceof Summary ? answer : begin(answer)
    })
    if (begun instanceof Summary) {
      const { query, body } = call!
      return this.finish((await ask(author ?? house, this.name, { query, body })) as string)
    }
    // the browser keeps it, and asks each time whether it still holds
    if (tag) reply.header('etag', tag).header('cache-control', 'no-cache')
    return begun === undefined ? reply.code(304).send() : this.finish(begun)
  }

  /** Lets a call do first what takes long, and then the rest in one piece. */
  private async prepare(prepare: NonNullable<Route['prepare']>) {
    const { user, changeId } = this.asker
    const repeated = user && changeId ? known(user, this.name, changeId) : undefined
    if (repeated) return begin(repeated.data)
    const rest = await prepare(await this.inTurn(() => this.callOf()))
    return this.commit(() => begin(this.atOnce(rest)))
  }

  private finish(begun: ReturnType<typeof begin>) {
    const { reply } = this
    reply.type('application/json; charset=utf-8')
    const isLong = typeof begun !== 'string'
    this.hold(isLong ? unfinished : begun.length - this.inParcel)
    // nothing is read for who has hung up
    const readInTurn = <T>(work: () => T) => this.inTurn(() => (reply.raw.destroyed ? refuse('请求已取消') : work()))
    return isLong ? begun(readInTurn) : begun
  }

  private inTurn<T>(work: () => T) {
    return this.shared.turns.take(this.who, work, this.name)
  }
  private readonly hold = (bytes: number) => {
    if (!this.shared.memory.hold(this.who, this.reply, bytes)) refuse(full.msg, full.code)
  }

  /** All or nothing. */
  private atOnce<T>(work: () => T, id = this.asker.changeId): T {
    const { isReading, request, name } = this
    const { house, user, window, changeId } = this.asker
    const whole = () => {
      // he may have left while his request was on its way
      if (user && request.signedIn && !isOpen(house, request.signedIn.session)) refuse('登录已过期，请重新登录', 401)
      const isLast = id === changeId
      const repeatable = () => (user && id ? answerOnce(user, name, id, work, isLast && this.hasWritten) : work())
      const isFree = !user || isReading || request.method === 'DELETE'
      const inRoom = isFree ? repeatable : () => withinRoom(user, repeatable)
      return keepingRefusal(user ? () => inWindow(user, window, !isReading, inRoom) : inRoom)
    }
    const result = this.shared.db.transaction(whole, isReading)
    if (result instanceof Refusal) throw result
    return result as T
  }

  /** Does it when it is this user's turn. What is answered is on the disk; a parcel waits for that once for all. */
  private commit<T>(work: () => T) {
    return whenFree(() => this.inTurn(work)).finally(
      // a disk that takes nothing more can still be read
      () => isParcelled(this.request) || this.shared.db.saved().catch(error => this.isReading || Promise.reject(error)),
    )
  }

  /** What was done in parts was done, though the rest of the call writes nothing: who got no answer is told so. */
  private doPart<T>(work: () => T) {
    const { user, changeId } = this.asker
    const id = changeId && `${changeId} ${++this.parts}`
    return this.commit(() => {
      const done = this.atOnce(work, id)
      this.hasWritten ||= !!(user && id && known(user, this.name, id))
      return done
    })
  }
  private async doSteps(work: Iterable<() => unknown>) {
    const { db } = this.shared
    const steps = work[Symbol.iterator]()
    const some = () => {
      const { rowsWritten } = db
      const isOver = goOn(steps, step => void step())
      this.hasWritten ||= db.rowsWritten > rowsWritten
      return isOver
    }
    while (!(await whenFree(() => this.inTurn(() => this.atOnce(some, '')))));
  }

  /** One of the calls of a parcel. */
  private async askItself({ url, ...write }: Write) {
    await this.shared.starts.take(this.who, breathe)
    const { body } = await this.request.server.inject({ url: `/api${url}`, ...write, remoteAddress: parcel })
    // it is done all the same, and answered when the device asks again
    if (!this.shared.memory.hold(this.who, this.reply, 2 * body.length)) return full
    this.inParcel += 2 * body.length
    return JSON.parse(body)
  }

  /** What a route gets. */
  private callOf() {
    const { request, reply, route } = this
    const { house, author, address } = this.asker
    const { dataDir, settings } = this.shared
    return {
      user: author!, // only signed-in users reach a closed route
      house,
      query: read(route.query ?? {}, { ...(request.query as object), ...(request.params as object) }, house.zone),
      body: read(route.body ?? {}, parse(request.body, this.hold), house.zone),
      session: request.signedIn?.session ?? 0,
      address,
      /** Only calls that ask for it give a new device its cookie. */
      get device() {
        return deviceOf(request, reply)
      },
      dataDir,
      settings,
      ask: (write: Write) => this.askItself(write),
      upload: () => receive(request),
      part: <T>(work: () => T) => this.doPart(work),
      steps: (work: Iterable<() => unknown>) => this.doSteps(work),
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

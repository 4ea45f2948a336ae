// Who has the app before him, and what he is told without asking. Each window has one socket, as long as it is in front.
import type { IncomingMessage } from 'node:http'
import websocket, { type WebSocket } from '@fastify/websocket'
import type { FastifyInstance } from 'fastify'
import { fieldsOf, parseJson, textOf } from '#core/value'
import { networkOf } from './answer'
import { type Db, sql, whenFree } from './database'
import { id, text } from './fields'
import { openSignIns, sessionOf } from './member/sessions'
import { marksOf, newsFor } from './news'
import { houseId, houseOf, type Owner, ownerOf } from './owner'
import { records } from './records'

const address = '/api/infra/ws'
const second = 1000
/** One person has fewer windows before him, one place fewer people who just come in, and who he is anybody says sooner. */
const [mostWindows, mostStrangers, patience] = [20, 500, 10 * second]
/** Phones, and web servers on the way, drop a line on which nothing is said for a minute. */
const pulse = 50 * second
/** What everybody sees changes often, and hundreds would ask for it each time. */
const restOfAll = 10 * second
/** Bytes that somebody hasn't taken yet: he is no longer there. */
const mostUntaken = 1024 ** 2

/** What is still to be told. It is written together with what it tells of, and another process may do that. */
const messages = records(
  'message',
  { userId: id, type: text(50), content: text(Infinity) },
  { backup: false, order: sql`id` },
)

/** Tells something to all windows that a person has before him: within a second, and only if it comes to be written. */
export const sendMessage = (user: Owner, type: string, content: unknown) =>
  void messages.create(houseOf(user), { userId: user.id, type, content: JSON.stringify(content) })

interface Visitor {
  socket: WebSocket
  userId: number
  session: number
  /** When his token does: he comes again with the next one. */
  ends: number
  window: string
  heardAt: number
  /** What he was told last, and how all of it stood then. */
  news: string
  own?: string | undefined
  all?: string | undefined
  restsUntil: number
}

function say(socket: WebSocket, type: string, content: string) {
  if (socket.bufferedAmount > mostUntaken) socket.terminate()
  else socket.send(JSON.stringify({ type, content }))
}

/** Outside a request a failure, a full disk say, would end the server. While the shop's command writes, this waits. */
const attempt = (work: () => void, giveUp = () => {}) =>
  whenFree(async () => work(), second / 2).catch(error => {
    console.error('sockets', error)
    giveUp()
  })

/** A foreign page gets no socket: browsers tell which one asks. */
const isWelcome = ({ origin, req: { url, headers } }: { origin?: string; req: IncomingMessage }) =>
  url === address && (!origin || origin.replace(/^\w+:\/\//, '') === headers.host)

export function serveSockets(app: FastifyInstance, db: Db, clock: () => number) {
  const visitors = new Set<Visitor>()
  /** Where those come from who haven't said yet who they are. */
  const strangers = new Map<WebSocket, string>()

  function greet(socket: WebSocket, message: string) {
    const { token, window } = fieldsOf(parseJson(fieldsOf(parseJson(message)).content))
    const at = clock()
    const signedIn = sessionOf(ownerOf(houseId, db, at), textOf(token))
    const others = [...visitors].filter(({ userId }) => userId === signedIn?.userId)
    if (!signedIn?.isAlive || others.length >= mostWindows) return socket.terminate()
    const news = JSON.stringify(newsFor({ db, id: signedIn.userId }, textOf(window)))
    const visitor: Visitor = { socket, ...signedIn, window: textOf(window), heardAt: at, news, restsUntil: 0 }
    visitors.add(visitor)
    socket.on('close', () => visitors.delete(visitor))
    socket.on('pong', () => (visitor.heardAt = clock()))
    say(socket, 'news', news)
  }

  function look() {
    const at = clock()
    const house = ownerOf(houseId, db, at)
    const waiting = messages.find(house)
    if (waiting.length) db.run(sql`DELETE FROM message WHERE id <= ${waiting.at(-1)!.id}`)
    const present = [...visitors]
    if (!present.length) return
    const signIns = present.map(({ session }) => session)
    const people = present.map(({ userId }) => userId)
    const [open, marks] = [openSignIns(house, signIns), marksOf(db, people)]
    for (const visitor of present) {
      const { socket, userId, session, ends, heardAt } = visitor
      if (at >= ends || !open.has(session) || at > heardAt + 2 * pulse) {
        socket.terminate()
        continue
      }
      if (at > heardAt + pulse) socket.ping()
      for (const { type, content } of waiting.filter(message => message.userId === userId)) say(socket, type, content)
      tellNews(visitor, at, marks)
    }
  }

  function tellNews(visitor: Visitor, at: number, marks: ReadonlyMap<number, string>) {
    const { socket, userId, window } = visitor
    const [own = '', all = ''] = [marks.get(userId), marks.get(houseId)]
    if (own === visitor.own && (all === visitor.all || at < visitor.restsUntil)) return
    if (visitor.all !== undefined && all !== visitor.all) visitor.restsUntil = at + restOfAll
    Object.assign(visitor, { own, all })
    const news = JSON.stringify(newsFor({ db, id: userId }, window))
    if (news !== visitor.news) say(socket, 'news', (visitor.news = news))
  }

  const looking = setInterval(() => attempt(look), second).unref()
  app.register(websocket, {
    options: { maxPayload: 4096, verifyClient: isWelcome },
    preClose(done) {
      clearInterval(looking)
      for (const socket of this.websocketServer.clients) socket.terminate()
      done()
    },
  })
  app.register(async app => {
    /** Whoever comes says first who he is: a token has no place in an address, which gets logged. */
    app.get(address, { websocket: true }, (socket, { ip }) => {
      const network = networkOf(ip)
      if ([...strangers.values()].filter(each => each === network).length >= mostStrangers) return socket.terminate()
      strangers.set(socket, network)
      const giveUp = setTimeout(() => socket.terminate(), patience)
      const leave = () => {
        clearTimeout(giveUp)
        strangers.delete(socket)
      }
      socket.on('close', leave)
      socket.once('message', message => {
        leave()
        socket.on('message', () => socket.terminate()) // nobody has more to say
        attempt(
          () => greet(socket, String(message)),
          () => socket.terminate(),
        )
      })
    })
  })
}

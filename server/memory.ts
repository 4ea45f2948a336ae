// What requests hold of the memory: bodies that come or wait for their turn, answers that nobody fetches.
import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyReply, FastifyRequest } from 'fastify'

/** From where the calls of a parcel come: nobody else has this address. */
export const parcel = '0.0.0.0'
export const isParcelled = ({ raw }: FastifyRequest) => raw.socket.remoteAddress === parcel

/** Bytes that all requests hold together. */
const most = 48 * 1024 ** 2
/** What any request holds. */
const least = 16 * 1024
/** Milliseconds that a new request waits for room, and after which it is looked for again. */
const [patience, moment] = [5000, 50]

/** What one person's requests hold, the first one first. */
class Person {
  readonly requests = new Map<FastifyReply, number>()
  bytes = 0

  add(reply: FastifyReply, bytes: number) {
    this.requests.set(reply, (this.requests.get(reply) ?? 0) + bytes)
    this.bytes += bytes
  }
  drop(reply: FastifyReply) {
    const bytes = this.requests.get(reply) ?? 0
    this.requests.delete(reply)
    this.bytes -= bytes
    return bytes
  }
}

const isComing = ({ request }: FastifyReply) => !request.raw.complete
const isUnread = ({ raw }: FastifyReply) => raw.writableLength > 0

interface Newcomer {
  who: unknown
  reply: FastifyReply
  bytes: number
  until: number
  answer(isIn: boolean): void
}

/** Nobody holds more than is left for all others: so there is room for whoever comes next. */
export class Memory {
  private readonly people = new Map<unknown, Person>()
  private left = most
  private line: Newcomer[] = []

  /** Counts what a request holds beside all that it held before; answers whether there is room for that. */
  hold(who: unknown, reply: FastifyReply, bytes: number): boolean {
    const his = this.people.get(who) ?? new Person()
    const isNew = !his.requests.has(reply)
    // what came in a parcel is held by that; and nothing would tell when one that has hung up before is done
    if (isParcelled(reply.request) || (isNew && reply.raw.destroyed)) return true
    const more = bytes + (isNew ? least : 0)
    while (more > 0 && his.bytes + more > this.left - more) if (!this.giveUp(his, reply)) return false
    if (isNew) reply.raw.once('close', () => void this.free(who, reply))
    this.people.set(who, his)
    his.add(reply, more)
    this.left -= more
    return true
  }

  /** The same for a new request, which waits for room if it has to. */
  enter(who: unknown, reply: FastifyReply, bytes: number) {
    return new Promise<boolean>(answer => {
      if (this.hold(who, reply, bytes)) return answer(true)
      this.line.push({ who, reply, bytes, until: performance.now() + patience, answer })
      if (this.line.length === 1) void this.letIn()
    })
  }

  /** Whoever would hold least comes first. */
  private async letIn() {
    const wanted = ({ who, bytes }: Newcomer) => (this.people.get(who)?.bytes ?? 0) + bytes
    const isOver = ({ reply, until }: Newcomer) => reply.raw.destroyed || until < performance.now()
    while (this.line.length) {
      await pause(moment)
      const over = new Set(this.line.filter(isOver))
      this.line = this.line.filter(newcomer => !over.has(newcomer)).sort((a, b) => wanted(a) - wanted(b))
      for (const { answer } of over) answer(false)
      while (this.line[0] && this.hold(this.line[0].who, this.line[0].reply, this.line[0].bytes))
        this.line.shift()!.answer(true)
    }
  }

  /**
   * Gives up a body that is still to come, or else an answer that nobody fetches: the first one of whoever holds most, and
   * nobody's who holds less than the one who needs the room. What is being worked on goes on.
   */
  private giveUp(his: Person, asking: FastifyReply) {
    const people = [...this.people.values()].filter(({ bytes }) => bytes >= his.bytes)
    people.sort((one, other) => other.bytes - one.bytes)
    for (const isIdle of [isComing, isUnread])
      for (const person of people)
        for (const reply of person.requests.keys())
          if (reply !== asking && isIdle(reply)) {
            this.left += person.drop(reply)
            reply.raw.destroy()
            return true
          }
    return false
  }

  /** A request isn't done because its sender has hung up. */
  private async free(who: unknown, reply: FastifyReply) {
    await Promise.allSettled([reply.request.answered])
    const his = this.people.get(who)
    if (!his) return
    this.left += his.drop(reply)
    if (!his.requests.size) this.people.delete(who)
  }
}

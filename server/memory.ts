// What requests hold of the memory: bodies that come or wait for their turn, answers that nobody fetches.
import type { FastifyReply, FastifyRequest } from 'fastify'

/** From where the calls of a parcel come: nobody else has this address. */
export const parcel = '0.0.0.0'
export const isParcelled = ({ raw }: FastifyRequest) => raw.socket.remoteAddress === parcel

/** Bytes that one may hold at once. */
const most = 32 * 1024 ** 2
/** What any request holds. */
const least = 16 * 1024

/** In place of the body of a request that was given up. */
export const lost = Symbol('lost')

/** Whoever wants more than he may hold gives up what he began first: a phone that went into a tunnel has forgotten it. */
export class Memory {
  private readonly held = new Map<unknown, Map<FastifyReply, number>>()

  hold(who: unknown, reply: FastifyReply, bytes: number) {
    // what came in a parcel is held by that
    if (reply.raw.destroyed || isParcelled(reply.request)) return
    const its = this.held.get(who) ?? new Map<FastifyReply, number>()
    this.held.set(who, its)
    if (!its.has(reply)) reply.raw.once('close', () => void this.free(who, reply))
    its.set(reply, (its.get(reply) ?? least) + bytes)
    let all = [...its.values()].reduce((sum, size) => sum + size)
    for (const [first, size] of its) {
      if (all <= most || first === reply) return
      all -= size
      its.delete(first)
      first.request.body = lost
      first.raw.destroy()
    }
  }

  /** A request isn't done because its sender has hung up. */
  private async free(who: unknown, reply: FastifyReply) {
    await Promise.allSettled([reply.request.answered])
    const its = this.held.get(who)
    its?.delete(reply)
    if (!its?.size) this.held.delete(who)
  }
}

import { readFileSync } from 'node:fs'
import process from 'node:process'
import { setImmediate as breathe } from 'node:timers/promises'

/** Milliseconds of work after which others are heard. What may be long gives way after as much. */
export const moment = 10
/** With each breath the server takes one new connection, and hundreds may wait. */
const breaths = 50
/** Nobody minds a wait of so many milliseconds, nor a longer one that comes once in a hundred times. */
const [unnoticed, seldom] = [100, 100]
/** For so many milliseconds it is known which calls were too long. */
const remembered = 600_000

/** Milliseconds that this thread has had of the processor, where the machine tells; else all threads together. */
export function processorTime() {
  try {
    return Number(readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')[0]) / 1e6
  } catch {
    const { user, system } = process.cpuUsage()
    return (user + system) / 1000
  }
}

/**
 * Work is done one piece at a time, and whoever has had the least of it goes first: however much others want, he waits
 * for the piece that is being done.
 *
 * A piece that can't give way may be long all the same. Then whoever had it waits until the others have had a hundred
 * times as much, before he makes this call again; his other calls go on.
 */
export class Turns {
  private readonly lines = new Map<unknown, (() => unknown)[]>()
  /** Milliseconds of work that each has had since there was last nothing to do. */
  private readonly had = new Map<unknown, number>()
  /** Until when a call that was too long isn't made again by the same one. */
  private readonly rests = new Map<string, number>()
  private isBusy = false
  /** Milliseconds of work since the server last heard what came in. */
  private worked = 0

  /** `call` names what nobody knows to be short. */
  take<T>(who: unknown, work: () => T | Promise<T>, call = ''): Promise<T> {
    const name = call && `${who} ${call}`
    return new Promise((resolve, reject) => {
      const enter = () => {
        const line = this.lines.get(who)
        if (line) line.push(turn)
        else this.lines.set(who, [turn])
        if (!this.isBusy) void this.run()
      }
      const turn = async () => {
        const start = performance.now()
        const rest = (this.rests.get(name) ?? 0) - start
        if (rest > 0) return void setTimeout(enter, rest).unref()
        // asking for the processor's time takes long itself
        const before = this.rests.has(name) && processorTime()
        try {
          resolve(await work())
        } catch (error) {
          reject(error)
        }
        const taken = performance.now() - start
        if (name && taken > unnoticed) this.rest(name, taken, before)
      }
      enter()
    })
  }

  /** The first time may have been long because the machine had other things to do. From then on it is looked at closely. */
  private rest(name: string, taken: number, before: number | false) {
    const now = performance.now()
    for (const [name, until] of this.rests) if (until + remembered < now) this.rests.delete(name)
    const worked = before === false ? 0 : processorTime() - before
    const tooLong = Math.max(0, Math.min(taken, worked) - unnoticed)
    this.rests.set(name, now + tooLong * seldom)
  }

  private hadBy = (who: unknown) => this.had.get(who) ?? 0

  private async run() {
    this.isBusy = true
    while (this.lines.size) {
      const who = [...this.lines.keys()].reduce((least, who) => (this.hadBy(who) < this.hadBy(least) ? who : least))
      const line = this.lines.get(who)!
      const turn = line.shift()!
      if (!line.length) this.lines.delete(who)
      const start = performance.now()
      await turn()
      const taken = performance.now() - start
      this.had.set(who, this.hadBy(who) + taken)
      if (!this.worked) void breathe().then(() => (this.worked = 0))
      this.worked += taken
      const end = performance.now() + moment
      if (this.worked > moment) for (let i = 0; i < breaths && performance.now() < end; i++) await breathe()
    }
    this.had.clear()
    this.isBusy = false
  }
}

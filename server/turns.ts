import { setImmediate as breathe } from 'node:timers/promises'

/** Milliseconds of work after which the server hears what came in meanwhile. */
const enough = 10
/** With each breath it takes one new connection, and hundreds may wait. */
const breaths = 50

/**
 * Work is done one piece at a time, and whoever has had the least of it goes first: however much others want, he waits
 * for the piece that is being done.
 */
export class Turns {
  private readonly lines = new Map<unknown, (() => Promise<void>)[]>()
  /** Milliseconds of work that each has had since there was last nothing to do. */
  private readonly had = new Map<unknown, number>()
  private isBusy = false
  /** Milliseconds of work since the server last heard what came in. */
  private worked = 0

  take<T>(who: unknown, work: () => T | Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const turn = async () => {
        try {
          resolve(await work())
        } catch (error) {
          reject(error)
        }
      }
      const line = this.lines.get(who)
      if (line) line.push(turn)
      else this.lines.set(who, [turn])
      if (!this.isBusy) void this.run()
    })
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
      if (this.worked > enough) for (let i = 0; i < breaths; i++) await breathe()
    }
    this.had.clear()
    this.isBusy = false
  }
}

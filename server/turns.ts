import { setImmediate as breathe } from 'node:timers/promises'

/** Milliseconds of work after which the server hears what came in meanwhile. */
const enough = 5
/** With each breath it takes one new connection, and hundreds may wait. */
const breaths = 20

/**
 * Work is done one piece at a time, and whoever has had the least of it goes first: however much others want, he waits
 * for the piece that is being done.
 */
export class Turns {
  private readonly lines = new Map<unknown, (() => Promise<void>)[]>()
  /** Milliseconds of work that each has had since there was last nothing to do. */
  private readonly had = new Map<unknown, number>()
  private isBusy = false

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
    let breath = performance.now()
    while (this.lines.size) {
      const who = [...this.lines.keys()].reduce((least, who) => (this.hadBy(who) < this.hadBy(least) ? who : least))
      const line = this.lines.get(who)!
      const turn = line.shift()!
      if (!line.length) this.lines.delete(who)
      const start = performance.now()
      await turn()
      const end = performance.now()
      this.had.set(who, this.hadBy(who) + end - start)
      if (end - breath < enough) continue
      for (let i = 0; i < breaths; i++) await breathe()
      breath = performance.now()
    }
    this.had.clear()
    this.isBusy = false
  }
}

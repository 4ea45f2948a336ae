// Long work, such as reading a list of thousands, is done in slices between which the screen is drawn and taps are heard.
import { isMoving, touches } from './rest'

/** So many milliseconds at once hold up nobody, on a slow phone either; under a moving thumb they would cost frames. */
const [atRest, whileMoving] = [25, 5]

/** When the present slice ends, and when something in it was last done. */
let [end, last] = [0, 0]
const begin = () => {
  end = performance.now() + (isMoving() ? whileMoving : atRest)
}
/** Works until the slice ends. Answers whether there is nothing left to do. */
function goOn<Item>(items: Iterator<Item>, work: (item: Item) => unknown) {
  let isOver = false
  do {
    const next = items.next()
    if (next.done) isOver = true
    else work(next.value)
    last = performance.now()
  } while (!isOver && last < end)
  return isOver
}

/** Lets other tasks in. A timer would wait for some milliseconds each time. */
const nextTask = () =>
  new Promise<void>(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage('')
  })

interface Job {
  /** After how many touches of the screen it was begun. */
  touches: number
  goOn(): boolean
  done(): void
  failed(error: unknown): void
}
/** What the user touched last comes first: he waits for that. Else they are done one after the other. */
const jobs: Job[] = []
let isRunning = false
async function run() {
  if (isRunning) return
  isRunning = true
  while (jobs.length) {
    await nextTask()
    const job = jobs[0]!
    begin()
    try {
      if (!job.goOn()) continue
      job.done()
    } catch (error) {
      job.failed(error)
    }
    jobs.splice(jobs.indexOf(job), 1)
  }
  isRunning = false
}

/** Works through thousands of things; taps and frames come in between. */
export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => unknown) {
  const left = items[Symbol.iterator]()
  // what follows other work at once only has the rest of its slice: nothing was drawn in between
  if (performance.now() - last > 1) begin()
  if (goOn(left, work)) return
  await new Promise<void>((done, failed) => {
    jobs.push({ touches: touches(), goOn: () => goOn(left, work), done, failed })
    jobs.sort((one, other) => other.touches - one.touches)
    void run()
  })
}

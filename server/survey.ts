// What reads and counts a lot of somebody's records is done in a thread of its own, which can't write: whoever asks waits
// for it, and nobody else does.
import { once } from 'node:events'
import { parentPort, Worker, workerData } from 'node:worker_threads'
import { Db } from './database'
import { Summary } from './long'
import { houseOf, type Owner, ownerOf } from './owner'
import { Refusal, refuse } from './refusal'
import type { Routes } from './routes'
import { codeOf } from './troubles'
import { Turns } from './turns'

type Work = (user: Owner, asked: never) => unknown
const surveys = new Map<string, Work>()

/**
 * Declares such work, under a name of its own, and gives back how to have it done: `await figuresOf(user, { year: 2026 })`.
 * What is asked and what is told are plain values. It sees all that was answered before.
 */
export function survey<Asked, Told>(name: string, work: (user: Owner, asked: Asked) => Told) {
  surveys.set(name, work)
  return (user: Owner, asked: Asked) => ask(user, name, asked) as Promise<Awaited<Told>>
}

/** Calls that answer a `summary` are surveys by themselves, under their own names. */
export function surveyRoutes(modules: Routes[]) {
  for (const [name, { run }] of modules.flatMap(module => [...module]))
    if (run)
      survey(name, (user, { query, body }: { query: never; body: never }) => {
        const answer = run({ user, house: houseOf(user), query, body } as unknown as Parameters<typeof run>[0])
        return answer instanceof Summary ? JSON.stringify({ code: 0, msg: '', data: answer.make() ?? null }) : ''
      })
}

interface Job {
  name: string
  user: number
  at: number
  zone: string
  asked: unknown
}
type Reply = { told: unknown } | { refused: string; code: number } | { error: unknown; code: string }

function attempt(db: Db, { name, user, at, zone, asked }: Job): Reply {
  try {
    return { told: db.onlyReading(() => surveys.get(name)!(ownerOf(user, db, at, zone), asked as never)) }
  } catch (error) {
    if (codeOf(error) === 'SQLITE_READONLY')
      return { error: new Error(`The survey "${name}" tried to write`), code: '' }
    // of an error nothing but its text comes over from a thread
    return error instanceof Refusal ? { refused: error.message, code: error.code } : { error, code: codeOf(error) }
  }
}

export async function ask({ id, db, at, zone }: Owner, name: string, asked: unknown) {
  const job = { name, user: id, at, zone, asked }
  const reply = await (threads.get(db)?.take(job) ?? attempt(db, job))
  if ('told' in reply) return reply.told
  if ('refused' in reply) refuse(reply.refused, reply.code)
  throw Object.assign(reply.error as Error, reply.code && { code: reply.code })
}

/** Of the servers that have any. A test's database is in memory, where no other thread can read it. */
const threads = new WeakMap<Db, Threads>()
const second = 1000
/** What takes longer is given up, and so is what needs more megabytes. */
const [longest, mostMemory] = [10 * second, 128]
/** So much of one person's work is done or waits: whoever asks and hangs up, again and again, would fill the memory. */
const mostWaiting = 30
/** A thread that nobody has needed for so long ends. */
const idle = 300 * second

const tooMuch = () => new Refusal('内容太多，没能算完', 503)

class Thread {
  private worker: Worker | undefined
  private ending: NodeJS.Timeout | undefined
  private isOver = false
  private readonly turns = new Turns()
  /** Whose work is done here, or waits. */
  readonly people: number[] = []

  constructor(private readonly start: () => Worker) {}

  async take(job: Job) {
    this.people.push(job.user)
    try {
      return await this.turns.take(job.user, () => this.send(job))
    } finally {
      this.people.splice(this.people.indexOf(job.user), 1)
    }
  }

  private begin() {
    const worker = this.start()
    const forget = () => {
      if (this.worker === worker) this.worker = undefined
    }
    return worker.on('error', forget).on('exit', forget)
  }

  private async send(job: Job) {
    clearTimeout(this.ending)
    const worker = (this.worker ??= this.begin())
    const heard = new AbortController()
    const { signal } = heard
    const limit = setTimeout(() => worker.terminate(), longest).unref()
    try {
      worker.postMessage(job)
      const over = once(worker, 'exit', { signal }).then(() => Promise.reject(tooMuch()))
      const [reply] = await Promise.race([once(worker, 'message', { signal }), over])
      return reply as Reply
    } catch (error) {
      if (this.isOver) return new Promise<never>(() => {}) // nobody waits any more
      throw codeOf(error) === 'ERR_WORKER_OUT_OF_MEMORY' ? tooMuch() : error
    } finally {
      heard.abort()
      clearTimeout(limit)
      this.ending = setTimeout(() => this.end(), idle).unref()
    }
  }

  end = () => this.worker?.terminate()
  /** With the server. */
  close() {
    this.isOver = true
    clearTimeout(this.ending)
    return this.end()
  }
}

class Threads {
  private readonly all: Thread[]

  constructor(start: () => Worker) {
    this.all = [new Thread(start), new Thread(start)]
  }

  /** What one asks is done in one of them, one thing after the other: the other is free for everybody else. */
  take(job: Job) {
    const [first, second] = this.all as [Thread, Thread]
    const his = this.all.find(({ people }) => people.includes(job.user))
    if (his && his.people.filter(id => id === job.user).length >= mostWaiting) refuse('请求太多，请稍后再试', 429)
    return (his ?? (second.people.length < first.people.length ? second : first)).take(job)
  }

  close = () => Promise.all(this.all.map(thread => thread.close()))
}

/** Gives a server its threads, each of which begins when it is first needed, with `script`. Gives back how to end them. */
export function openThreads(db: Db, script: string, recordKey: string) {
  const start = () =>
    new Worker(script, {
      workerData: { dataDir: db.dataDir, recordKey },
      resourceLimits: { maxOldGenerationSizeMb: mostMemory, maxYoungGenerationSizeMb: 16 },
    })
  const its = new Threads(start)
  threads.set(db, its)
  return () => {
    threads.delete(db)
    return its.close()
  }
}

/** What such a thread does. */
export function answerSurveys() {
  const { dataDir, recordKey } = workerData as { dataDir: string; recordKey: string }
  const db = new Db(dataDir, recordKey, Infinity, true)
  parentPort!.on('message', (job: Job) => parentPort!.postMessage(attempt(db, job)))
}

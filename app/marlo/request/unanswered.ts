// A write whose answer got lost may have been taken all the same. The device keeps what was sent until the outcome is
// known: the same thing done again, on whichever page and after a restart, has the same id, and counts once.
import { digestOf, fieldsOf, type Id, isEqual, isRecord, listOf, toNumber } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { formsOf, saysAllOf } from '@/marlo/offline/forms'
import { writeUnanswered } from '@/marlo/seams'
import { kept } from '@/phone/kept'
import { pages } from '@/phone/nav'
import { lastTapped } from '@/phone/tapped'
import type { RequestConfig } from './call'
import { addQuery } from './query'

export interface Unanswered {
  changeId: string
  at: number
  call: Pick<RequestConfig, 'url' | 'method' | 'data'>
  /** It could go out again as it stands here: nothing of it was secret. */
  isWhole: boolean
  /** The page where it was made. */
  route: string
  /** What its user calls it: “确认订单”里的“提交订单”. */
  name: string
  /** The drafts that hold the same. */
  drafts: string[]
}

/** How the keys begin under which a user's stand. */
export const writesOf = (user: Id) => `own:${user}:write:`

const month = 30 * 86_400_000
export const isOver = (write: unknown) => toNumber(fieldsOf(write).at) < Date.now() - month

const secret = /^(code|ownCode|privacyConfig)$|pass(word|code)/i
const withoutSecrets = (call: object): Unanswered['call'] =>
  JSON.parse(JSON.stringify(call, (name, value) => (secret.test(name) ? undefined : value)))

/**
 * What is made is known by all of it. What is done to a record is known by that: a newer write takes the place of the one
 * before, or a value that comes back, 5 stars, 3 and 5 again, would count as the first.
 */
function aboutWhat({ method, url, data }: Unanswered['call']) {
  if (method === 'POST' && data !== undefined) return JSON.stringify([url, data])
  const [path, query] = url.split('?')
  // signing in for points, say: what names nothing is another one on the next day
  const record = query?.split('&')[0] ?? fieldsOf(data).id ?? new Date().toDateString()
  return [method, path, record].join(' ')
}

/** Those of this run, by their keys. */
const known = new Map<string, Unanswered>()
export const isKnown = (key: string) => known.has(key)
const underway = new Set<string>()
export const isUnderway = (key: string) => underway.has(key)
/** Its page is still open: who tapped there sees that nothing came of it, and taps again. */
export const isBeforeUser = (key: string) =>
  known.has(key) && pages().some(({ route }) => route === known.get(key)?.route)

/** Nobody answered one of them, and nobody has asked since what became of it. */
export const silence = { isNew: false }
/** Of some nobody knows the outcome. */
export const isAnyLeft = () => [...known.keys()].some(key => !underway.has(key))

/** Whether a user's draft was sent, and had no answer. */
export async function isNoted(draft: string) {
  const writes = await kept.read(writesOf(draft.split(':')[1] ?? '')).catch(() => new Map())
  return [...writes.values()].some(write => listOf(fieldsOf(write).drafts).includes(draft))
}

/**
 * Whoever goes on in a form with what he had left may have sent it to this address, and had no answer: what was sent then.
 */
export async function sentBefore(user: Id, url: string, record: unknown) {
  const drafts = formsOf(record).flatMap(form => (form.isResumed() ? form.key() : []))
  if (!drafts.length) return undefined
  const writes = await kept.read(writesOf(user)).catch(() => new Map<string, unknown>())
  const isIts = (write: Unanswered) => write.call.url === url && write.drafts.some(key => drafts.includes(key))
  const found = [...(writes.values() as Iterable<Unanswered>)].find(write => isIts(write) && !isOver(write))
  return found?.isWhole ? fieldsOf(found.call.data) : undefined
}

export function forget(key: string) {
  known.delete(key)
  return kept.write([[key, undefined]]).catch(() => {})
}

function callOf({ url, method, params, data }: RequestConfig) {
  const sent = { method: method.toUpperCase(), url: addQuery(url, params), ...(data !== undefined && { data }) }
  const call = withoutSecrets(sent)
  return { sent, call, about: digestOf(aboutWhat(call)) }
}

/** Whether something else was made here before and had no answer. It may be meant again: an order at another price, say. */
export async function hasOthers(user: Id, config: RequestConfig) {
  const { call, about } = callOf(config)
  if (call.method !== 'POST' || !call.data) return false
  const writes = (await kept.read(writesOf(user)).catch(() => new Map())) as Map<string, Unanswered>
  const isOther = ([key, write]: [string, Unanswered]) =>
    !key.endsWith(about) && !underway.has(key) && write.call.url === call.url && !isOver(write)
  return [...writes].some(isOther)
}

/** Notes a write before it goes out, and answers under which id it does. */
export async function note(user: Id, config: RequestConfig) {
  const { sent, call, about } = callOf(config)
  const { params, data } = config
  const key = writesOf(user) + about
  const forms = formsOf(data ?? params)
  const { route = '', title = '' } = pages().at(-1) ?? {}
  const name = [title, lastTapped()].flatMap(word => (word ? `“${word}”` : [])).join('里的')
  const isWhole = isEqual(call, JSON.parse(JSON.stringify(sent)))
  const drafts = forms.map(form => form.key())
  const entered = forms.map(form => form.entered())
  let write: Unanswered = { changeId: newId('change_'), at: Date.now(), call, isWhole, route, name, drafts }
  const isSame = (other: unknown): other is Unanswered => isRecord(other) && isEqual(other.call, call) && !isOver(other)
  underway.add(key)
  const before = known.get(key)
  if (isSame(before)) write = before
  else
    await kept
      .change(key, present => {
        if (!isSame(present)) return [[key, write]]
        write = present
        return []
      })
      .catch(() => {}) // on a full device it is known until the app ends
  known.set(key, { ...write, route })

  return {
    changeId: write.changeId,
    answered(isTaken: boolean) {
      underway.delete(key)
      for (const [i, form] of forms.entries()) {
        form.sent(false)
        if (isTaken && saysAllOf(data ?? params, entered[i]!)) form.saved(entered[i]!)
      }
      if (known.get(key)?.changeId === write.changeId) void forget(key) // a newer one may stand there
    },
    unanswered() {
      underway.delete(key)
      silence.isNew = true
      writeUnanswered.run()
      for (const form of forms) form.sent(true)
    },
  }
}

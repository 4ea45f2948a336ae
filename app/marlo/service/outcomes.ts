// What became of writes that nobody answered: the app finds out by itself, and tells. What never arrived is offered again.
import { fieldsOf, type Id, isOk } from '#core/value'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { isAnswered } from '@/marlo/offline/delivery'
import { openForms, saysSomeOf } from '@/marlo/offline/forms'
import { outcomesOf, request } from '@/marlo/request'
import {
  forget,
  isBeforeUser,
  isKnown,
  isOver,
  isUnderway,
  silence,
  type Unanswered,
  writesOf,
} from '@/marlo/request/unanswered'
import { outcomeKnown } from '@/marlo/seams'
import { isLocked } from '@/marlo/session/privacy-lock'
import { signedInUser } from '@/marlo/session/session'
import { dialog, toast } from '@/phone/feedback'
import { type Entry, kept } from '@/phone/kept'

type Write = [key: string, write: Unanswered]
const read = async (user: Id) => [...(await kept.read(writesOf(user)))] as Write[]
/** What was saved, or isn't wanted any more, is no draft. Another one may stand in its place by now. */
async function dropDrafts({ drafts, call }: Unanswered) {
  const isIt = (left: unknown) => {
    const { before: _before, ...entered } = fieldsOf(left)
    return saysSomeOf([call.url, call.data], entered)
  }
  for (const key of drafts)
    await kept.change(key, (left): Entry[] => (isIt(left) ? [[key, undefined]] : [])).catch(() => {})
}

/** One question after the other. */
let inTurn = callsInTurn()
let finding: Promise<void> | undefined
/** Somebody has signed in: what was asked before, and went with the page, is answered by nobody. */
export function startAnew() {
  inTurn = callsInTurn()
  finding = undefined
  return findOut()
}
/** `draft`: the one that a form is about to offer by itself. */
export function findOut(draft = '') {
  if (finding) return finding
  const mine = inTurn(() => ask(draft)).finally(() => {
    if (finding === mine) finding = undefined
  })
  finding = mine
  return mine
}

async function ask(draft: string) {
  const user = signedInUser()
  if (user === undefined) return
  silence.isNew = isLocked() // whoever holds the phone then may be somebody else
  if (silence.isNew) return
  const all = await read(user)
  for (const [key, write] of all) if (isOver(write)) void forget(key)
  const asked = all.filter(([key, write]) => !isOver(write) && !isUnderway(key)).slice(0, 50)
  if (!asked.length) return
  const outcomes = await outcomesOf(asked.map(([, { changeId }]) => changeId))
  if (!outcomes) {
    silence.isNew = true
    return
  }
  // who did it again meanwhile has been answered
  const left = new Set((await read(user)).map(([key]) => key))
  const still = asked.filter(([key]) => left.has(key))
  const done = still.filter(([, { changeId }]) => changeId in outcomes)
  if (done.length) {
    const content = `${namesOf(done.filter(isMaking))}之前没有收到答复，其实已经完成，不用再做一次。`
    await tell(done, { content, confirmText: '知道了' })
  }
  if (still.some(mayBeSent)) setTimeout(() => findOut(), young)
  for (const write of still) if (!done.includes(write) && mayOffer(write, draft)) await offer(user, write)
}

/** It could be made once more. What was only changed, a switch say, shows by itself: nobody is asked about that. */
const isMaking = ([, { call }]: Write) => call.method === 'POST'
const namesOf = (writes: Write[]) => [...new Set(writes.map(([, { name }]) => name || '刚才的操作'))].join('、')

async function tell(done: Write[], question: { content: string; confirmText: string; cancelText?: string }) {
  for (const [, write] of done) await dropDrafts(write)
  outcomeKnown.run()
  const isAsked = done.some(isMaking)
  const answer =
    !isAsked || (await dialog({ title: '提示', showCancel: question.cancelText !== undefined, ...question }))
  // not before: until he knows, the same thing done again is the same one
  for (const [key] of done) await forget(key)
  return answer
}

/** The form that it was written in is open, perhaps again after a restart: there he sends it himself. */
const isInForm = ({ drafts }: Unanswered) => [...openForms].some(form => drafts.includes(form.key()))

/** Before something else is made at an address where a write had no answer: he may take that for lost. */
export async function mayMakeAnother(url: string) {
  const user = signedInUser()
  const all = user === undefined ? [] : await read(user)
  const left = all.filter(([key, { call }]) => call.url === url && !isUnderway(key))
  return inTurn(async () => {
    const outcomes = await outcomesOf(left.map(([, { changeId }]) => changeId))
    const done = left.filter(([, { changeId }]) => outcomes && changeId in outcomes)
    // what he has changed since takes the place of what never arrived
    for (const write of outcomes ? left : []) if (!done.includes(write) && isInForm(write[1])) await forget(write[0])
    const content = `${namesOf(done)}之前没有收到答复，其实已经完成。这一次也要提交吗？`
    return !done.length || tell(done, { content, confirmText: '也要提交', cancelText: '不用了' })
  })
}

/** Another window may just be sending what is as young as this. */
const young = 10_000
const mayBeSent = ([key, { at }]: Write) => !isKnown(key) && Date.now() - at < young
const mayOffer = (write: Write, draft: string) =>
  !isBeforeUser(write[0]) && !isInForm(write[1]) && !mayBeSent(write) && !write[1].drafts.includes(draft)

async function offer(user: Id, [key, write]: Write) {
  const { call, changeId, isWhole } = write
  const what = `${namesOf([[key, write]])}没有送达`
  const question = isWhole
    ? { content: `${what}，要再发送一次吗？`, confirmText: '再发送', cancelText: '不用了' }
    : { content: `${what}，需要的话请重新操作。`, confirmText: '知道了', showCancel: false }
  const isWanted = (await dialog({ title: '提示', ...question })) && isWhole
  if (signedInUser() !== user) return
  const reply = isWanted && (await request({ ...call, options: { changeId } }))
  if (isWanted && !isAnswered(reply)) return
  await forget(key)
  if (isOk(reply)) {
    toast('已完成', { icon: 'success' })
    outcomeKnown.run()
  }
  if (isOk(reply) || (isWhole && !isWanted)) await dropDrafts(write)
}

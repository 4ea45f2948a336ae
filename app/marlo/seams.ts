// Where features join the app's own course without the app knowing them.
import { listeners } from '@/phone/listeners'

function moment<Values extends unknown[] = []>() {
  const { join, call: run } = listeners<Values>()
  return { join, run }
}
/** A user signed in who is not the one that last used this device. */
export const userChanged = moment()
/** The server says that whoever was signed in has closed his account, on another device. */
export const accountClosed = moment()
/** The server has answered something, whatever it was, and is well. */
export const serverAnswered = moment()
/** Nobody answered what the user has just done. */
export const writeUnanswered = moment()
/** What the user had done without getting an answer was done: pages may show otherwise. */
export const outcomeKnown = moment()
/** Many changes were made at once, and wait to be sent. */
export const changesWait = moment()
/** Others have changed records of these kinds, or the user himself on another device. */
export const newsCame = moment<[kinds: ReadonlySet<string>]>()
/** The server has told something by itself; the content is JSON. */
export const messageCame = moment<[message: { type: string; content: string }]>()
/** The user has set a reminder, and it is written. */
export const reminderSet = moment()
/** The user has ticked off a task. */
export const taskTicked = moment()

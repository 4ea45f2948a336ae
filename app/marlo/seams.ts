// Where features join the app's own course without the app knowing them.
import { listeners } from '@/phone/listeners'

function moment() {
  const { join, call: run } = listeners<[]>()
  return { join, run }
}
/** A user signed in who is not the one that last used this device. */
export const userChanged = moment()
/** Many changes were made at once, and wait to be sent. */
export const changesWait = moment()

// Where features join the app's own course without the app knowing them.
import { listeners } from '@/phone/listeners'

const { join, call: run } = listeners<[]>()
/** A user signed in who is not the one that last used this device. */
export const userChanged = { join, run }

// Whether this device hears of reminders while the app is closed.
import { isOk } from '#core/value'
import { NotificationApi } from '@/marlo/api/tallora/notification'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { getStorageSync } from '@/marlo/store/storage'
import { endPush, type Hurdle, pushHurdle, subscribeToPush } from '@/phone/push'

/** The last notification that this device has shown, or left to the server. */
export const shownKey = 'tallora-notification-shown'

const inTurn = callsInTurn()

/** Answers what is in the way, if anything is: `offline` where our own server can't be had. */
export const listen = () =>
  inTurn(async (): Promise<Hurdle | 'offline' | undefined> => {
    const hurdle = pushHurdle()
    if (hurdle) return hurdle
    const key = await NotificationApi.getPushKey({ silent: true })
    if (!isOk(key)) return 'offline'
    const subscription = await subscribeToPush(key.data)
    if (!subscription) return 'unreached'
    const body = { ...subscription, shown: getStorageSync(shownKey) }
    const reply = await NotificationApi.listen(body, { silent: true, isKept: true })
    if (!isOk(reply)) return reply ? 'unsupported' : 'offline'
    return reply.data ? undefined : 'unreached'
  })

export const stopListening = () => inTurn(endPush)

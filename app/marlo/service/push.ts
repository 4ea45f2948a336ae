// Whether this device hears of reminders while the app is closed.
import { ref } from 'vue'
import type { ReminderConfig } from '#core/setting'
import { isOk } from '#core/value'
import { NotificationApi } from '@/marlo/api/tallora/notification'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { getStorageSync } from '@/marlo/store/storage'
import { endPush, type Hurdle, pushHurdle, subscribeToPush } from '@/phone/push'

/** The last notification that this device has shown, or left to the server. */
export const shownKey = 'tallora-notification-shown'

const inTurn = callsInTurn()

/** Whether it hears them, or why not; `offline` where our own server can't be had. */
export type Hearing = Hurdle | 'offline' | 'heard'
/** As it was when last tried. */
export const hearing = ref<Hearing>()

/** Answers what is in the way, if anything is. */
const subscribe = () =>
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

export const listen = async () => (hearing.value = (await subscribe()) ?? 'heard')

export function stopListening() {
  hearing.value = undefined
  return inTurn(endPush)
}

/** What is said of reminders "应用关闭后", with the app closed. */
export function hearingText({ globalEnabled, dndEnabled }: ReminderConfig, heard = hearing.value) {
  if (!globalEnabled || dndEnabled) return '不会提醒：总开关已关闭，或开着免打扰。'
  return heard ? texts[heard] : '正在确认...'
}
const elsewhere = '请换一个浏览器，或让澄序记一直开着。'
const texts: Record<Hearing, string> = {
  heard: '也会按时提醒。',
  insecure: '不会提醒：现在的地址不是 https。请用 https 地址打开澄序记。',
  inBrowser: '不会提醒：请在浏览器的分享菜单里选“添加到主屏幕”，再从主屏幕打开澄序记。',
  unsupported: `不会提醒：这个浏览器不支持推送。${elsewhere}`,
  notAsked: '不会提醒：请先开启通知。',
  refused: '不会提醒：通知被关闭了。请在浏览器或手机的设置中允许。',
  unreached: `不会提醒：连不上浏览器厂商的推送服务，有些在中国大陆无法使用。${elsewhere}`,
  offline: '连不上服务器，暂时不知道会不会提醒。',
}

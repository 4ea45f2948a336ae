// What the server has to remind of shows on this device: once, whatever is reloaded, and in whichever window is quicker.
import { announce, type NotificationItem, normalizeNotification } from '#core/notification'
import { mergeReminderConfig } from '#core/setting'
import { fieldsOf, type Id, isOk, lookUp, rowsOf, toNumber } from '#core/value'
import { NotificationApi } from '@/marlo/api/tallora/notification'
import { router } from '@/marlo/router'
import { userChanged } from '@/marlo/seams'
import { isLocked } from '@/marlo/session/privacy-lock'
import { signedInUser } from '@/marlo/session/session'
import { useNotificationStore } from '@/marlo/store/notification'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { exclusive } from '@/phone/exclusive'
import { notify } from '@/phone/notify'
import { ring } from '@/phone/tones'
import { hearNews } from './news'
import { fetchSetting, keepSetting, readProfileSettings } from './profile-settings'

const shownKey = 'tallora-notification-shown'
const centre = '/pages/notification/index'

/** The page of what a notification is about. A reminder to write is about no entry yet. */
const targets: Record<string, (id: Id) => string | false> = {
  TASK: id => id !== '' && `/pages/todo/detail?id=${id}`,
  DIARY: id => `/pages/tallora/diary-edit${id && `?id=${id}`}`,
  ANNIVERSARY: () => '/pages/index/records',
  HABIT: id => id !== '' && `/pages/habit/detail?id=${id}`,
  COURSE: () => '/pages/schedule/week',
  EXAM: () => '/pages/schedule/exam-list',
  PERIOD: () => '/pages/period/home',
}

/** Answers whether there is something to open. */
export function openNotification({ type, relatedId }: NotificationItem) {
  const target = lookUp(targets, type)?.(relatedId)
  if (target) router.go(target)
  return Boolean(target)
}

/** Under the id that a tap is heard with. */
const told = new Map<string, readonly NotificationItem[]>()
userChanged.join(() => told.clear())

export function openTold(id: string) {
  const items = told.get(id) ?? []
  const [first] = items
  if (items.length === 1 && first) {
    void useNotificationStore().markAsRead(first.id)
    if (openNotification(first)) return
  }
  if (first) router.go(centre)
}

async function tell(items: readonly NotificationItem[]) {
  if (!items.length) return
  // another device may have asked for silence since this one started
  const user = signedInUser()
  const setting = await fetchSetting()
  if (user !== signedInUser()) return
  if (setting) keepSetting(setting)
  const config = mergeReminderConfig(readProfileSettings().reminderConfig)
  if (!config.globalEnabled || config.dndEnabled) return
  const id = String(items[0]!.id)
  told.set(id, items)
  await notify({ id, ...announce(items, config.showDetail && !isLocked()) })
  ring(config.reminderSound)
}

/** Shows what has become due since this device last asked. What was there before its first question is no news. */
export const tellNews = () =>
  exclusive('reminders', async () => {
    const user = signedInUser()
    const last = getStorageSync(shownKey)
    const reply = await NotificationApi.getNotificationList({ after: toNumber(last) }, { silent: true })
    if (!isOk(reply) || user !== signedInUser()) return
    hearNews(fieldsOf(reply).news) // there may be no socket
    const items = rowsOf(reply.data).map(normalizeNotification)
    setStorageSync(shownKey, Math.max(toNumber(last), ...items.map(({ id }) => toNumber(id))))
    const news = items.filter(({ id }) => last !== undefined && toNumber(id) > toNumber(last))
    await tell(news.filter(({ read }) => !read))
  })

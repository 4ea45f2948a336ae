// What the server has to remind of shows on this device: once, whatever is reloaded, and in whichever window is quicker.
import { announce, type NotificationItem, normalizeNotification, type ReminderKind } from '#core/notification'
import { mergeReminderConfig } from '#core/setting'
import { fieldsOf, type Id, isOk, lookUp, rowsOf, textOf, toNumber } from '#core/value'
import { NotificationApi } from '@/marlo/api/tallora/notification'
import { router } from '@/marlo/router'
import { isLocked } from '@/marlo/session/privacy-lock'
import { signedInUser } from '@/marlo/session/session'
import { useNotificationStore } from '@/marlo/store/notification'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { exclusive } from '@/phone/exclusive'
import type { Query } from '@/phone/nav'
import { notify } from '@/phone/notify'
import { ring } from '@/phone/tones'
import { chatPage, isBeingRead } from './customer-service'
import { hearNews } from './news'
import { fetchSetting, keepSetting, readProfileSettings } from './profile-settings'
import { shownKey } from './push'

const centre = '/pages/notification/index'

/** The page of what a notification is about. A reminder to write is about no entry yet. */
const targets: Record<ReminderKind, (id: Id) => string | false> = {
  TASK: id => id !== '' && `/pages/todo/detail?id=${id}`,
  DIARY: id => `/pages/tallora/diary-edit${id && `?id=${id}`}`,
  ANNIVERSARY: id => id !== '' && `/pages/countdown/detail?id=${id}`,
  GOAL: id => id !== '' && `/pages/goal/detail?id=${id}`,
  HABIT: id => id !== '' && `/pages/habit/detail?id=${id}`,
  FOCUS: () => '/pages/focus/timer',
  COURSE: () => '/pages/schedule/week',
  EXAM: () => '/pages/schedule/exam-list',
  PERIOD: () => '/pages/period/home',
  SERVICE: () => chatPage,
  SYSTEM: () => false,
}

type About = Pick<NotificationItem, 'type' | 'relatedId'>
const targetOf = ({ type, relatedId }: About) => lookUp(targets, type)?.(relatedId)

/** Answers whether there is something to open. */
export function openNotification(about: About) {
  const target = targetOf(about)
  if (target) router.go(target)
  return Boolean(target)
}

/** Marks as read what was tapped, and answers its page; several notices at once have none. */
function pageOf(about: unknown) {
  const { page } = fieldsOf(about)
  if (page) return textOf(page)
  const item = normalizeNotification(about)
  if (item.type && item.id) void useNotificationStore().markAsRead(item.id)
  return targetOf(item)
}
export const openTold = (about: unknown) => router.go(pageOf(about) || centre)

/** Tapped on the phone's own screen: the app's address says what to open, in place of the list. */
export function openFromAddress(query: Query) {
  const page = pageOf(query)
  if (page) router.redirect(page)
}

/** As far as the user wants to be told anything. */
export function show(items: readonly NotificationItem[]) {
  const config = mergeReminderConfig(readProfileSettings().reminderConfig)
  if (!config.globalEnabled || config.dndEnabled) return
  void notify(announce(items, config.showDetail && !isLocked()))
  ring(config.reminderSound)
}

async function tell(items: readonly NotificationItem[]) {
  if (!items.length) return
  // another device may have asked for silence since this one started
  const user = signedInUser()
  const setting = await fetchSetting()
  if (user !== signedInUser()) return
  if (setting) keepSetting(setting)
  show(items)
}

let isHeard = false
/** Whether the server tells this device of its reminders, be the app open or not. */
export const isListening = () => isHeard

/** Shows what has become due since this device last asked. What was there before its first question stays unsaid. */
export const tellDue = () =>
  exclusive('reminders', async () => {
    const user = signedInUser()
    const last = getStorageSync(shownKey)
    const reply = await NotificationApi.getNotificationList({ after: toNumber(last) }, { silent: true })
    if (!isOk(reply) || user !== signedInUser()) return
    hearNews(fieldsOf(reply).news) // there may be no socket
    const items = rowsOf(reply.data).map(normalizeNotification)
    setStorageSync(shownKey, Math.max(toNumber(last), ...items.map(({ id }) => toNumber(id))))
    const fresh = items.filter(({ id }) => last !== undefined && toNumber(id) > toNumber(last))
    isHeard = fieldsOf(reply).isListening === true
    if (!isHeard) await tell(fresh.filter(item => !item.read && !isBeingRead(item)))
  })

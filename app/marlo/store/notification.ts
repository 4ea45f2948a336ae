/*
 * Keeps the user's notifications, the unread ones among them and the counts of both in one object.
 * Questions to the server replace parts of it, and marking or deleting changes it only after the
 * server has agreed. The computed values read from that object, and `rememberList` ties the list
 * to a copy on the device. Creating and updating don't touch the lists themselves but go through
 * `refreshNotifications`.
 */
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { type NotificationItem, normalizeNotification } from '#core/notification'
import { type Envelope, type Fields, fieldsOf, type Id, isOk, rowsOf, sameId, toNumber } from '#core/value'
import { NotificationApi } from '@/marlo/api/tallora/notification'
import { remembered, rememberList } from '@/marlo/offline/copies'

/**
 * Both the first state and the one after a reset. It is shared, so it must never be written into;
 * `change` makes a new object each time.
 */
const nothing = {
  list: [] as readonly NotificationItem[],
  unreadList: [] as readonly NotificationItem[],
  totalCount: 0,
  unreadCount: 0,
}
const asRead = (item: NotificationItem): NotificationItem => ({ ...item, readStatus: 1, read: true })

export const useNotificationStore = defineStore('notification', () => {
  // A shallow ref notices only a new object: pushing into `list` or setting a count in place would
  // update no page.
  const notificationData = shallowRef(nothing)
  const lastUpdateTime = shallowRef(0)
  const change = (part: Partial<typeof nothing>) => {
    notificationData.value = { ...notificationData.value, ...part }
  }

  const notifications = computed(() => notificationData.value.list)
  rememberList('tallora-notification-cache', {
    list: notifications,
    // The copy holds only the rows, so their number serves as the total until the server tells
    // another. The unread part stays as it is.
    setRecords: kept => change({ list: kept.map(normalizeNotification), totalCount: kept.length }),
  })

  /** Of two questions the later one counts. */
  const turns = { list: 0, unread: 0 }
  // List and unread questions are counted apart. If the list is asked for twice, the calls hold
  // turns 1 and 2; when the first answer comes last, 1 is no longer the current turn. Its caller
  // still gets the data, but the store isn't changed by it.
  async function ask(what: keyof typeof turns, reply: Promise<Envelope | false>) {
    const turn = ++turns[what]
    const answer = await reply
    return isOk(answer) ? { data: answer.data, isLatest: turn === turns[what] } : undefined
  }
  async function getNotificationList(query: Fields = {}) {
    const answer = await ask('list', NotificationApi.getNotificationList(query, remembered))
    if (!answer) return
    const list = rowsOf(answer.data).map(normalizeNotification)
    // The server's total may be larger than the number of rows it sent; without a total the rows
    // are counted.
    if (answer.isLatest) change({ list, totalCount: toNumber(fieldsOf(answer.data).total, list.length) })
    return answer.data
  }
  async function getUnreadNotifications() {
    const answer = await ask('unread', NotificationApi.getUnreadNotifications(remembered))
    if (!answer) return
    const unreadList = rowsOf(answer.data).map(normalizeNotification)
    if (answer.isLatest) change({ unreadList, unreadCount: unreadList.length })
    return answer.data
  }
  async function getNotificationDetail(id: Id) {
    const reply = await NotificationApi.getNotificationDetail(id)
    return isOk(reply) ? reply.data : undefined
  }
  /** Not more than once in five seconds. */
  async function refreshNotifications() {
    if (Date.now() - lastUpdateTime.value < 5000) return
    // Set before the questions go out, so a second call during the first one returns too. After a
    // refresh at 10000 ms, a call at 14999 does nothing and one at 15000 asks again.
    lastUpdateTime.value = Date.now()
    await Promise.all([getNotificationList(), getUnreadNotifications()])
  }

  // Both lists must change together: a matching item stays in `list`, marked as read, but leaves
  // `unreadList`, whose new length becomes the count.
  function showRead(isRead: (item: NotificationItem) => boolean) {
    const { list, unreadList: unread } = notificationData.value
    const unreadList = unread.filter(item => !isRead(item))
    change({ list: list.map(item => (isRead(item) ? asRead(item) : item)), unreadList, unreadCount: unreadList.length })
  }
  const within = (ids: readonly Id[]) => (item: { id: Id }) => ids.some(id => sameId(id, item.id))
  async function markAsRead(id: Id) {
    const isDone = isOk(await NotificationApi.markAsRead(id))
    if (isDone) showRead(within([id]))
    return isDone
  }
  async function markAllAsRead() {
    const isDone = isOk(await NotificationApi.markAllAsRead())
    if (isDone) showRead(() => true)
    return isDone
  }
  /** Whether all of them could be marked. */
  async function batchMarkAsRead(ids: readonly Id[], options?: Parameters<typeof NotificationApi.batchMarkAsRead>[1]) {
    const replies = await NotificationApi.batchMarkAsRead(ids, options)
    // Replies belong to the ids by position, and a missing one counts as refused. With ids 4, 7
    // and 9 and the second refused, 4 and 9 are shown as read and the result is `false`.
    showRead(within(ids.filter((_id, i) => isOk(replies[i] ?? false))))
    return replies.every(isOk)
  }

  async function thenRefresh(write: Promise<Envelope | false>) {
    const isDone = isOk(await write)
    if (isDone) await refreshNotifications()
    return isDone
  }
  async function deleteNotification(id: Id) {
    if (!isOk(await NotificationApi.deleteNotification(id))) return false
    const isIt = within([id])
    // Read only after the server's answer, so that changes which came in while waiting aren't
    // overwritten with older lists.
    const { list, unreadList: unread, totalCount } = notificationData.value
    const unreadList = unread.filter(item => !isIt(item))
    // The total falls by one even if the item wasn't among the loaded rows, since it may count
    // more than those. It stops at zero.
    const rest = { list: list.filter(item => !isIt(item)), totalCount: Math.max(0, totalCount - 1) }
    change({ ...rest, unreadList, unreadCount: unreadList.length })
    return true
  }
  function resetNotificationData() {
    notificationData.value = nothing
    // With the time back at zero, the next refresh asks at once instead of waiting out the five
    // seconds.
    lastUpdateTime.value = 0
  }

  return {
    notificationData,
    lastUpdateTime,
    notifications,
    unreadNotifications: computed(() => notificationData.value.unreadList),
    unreadCount: computed(() => notificationData.value.unreadCount),
    totalCount: computed(() => notificationData.value.totalCount),
    hasUnread: computed(() => notificationData.value.unreadCount > 0),
    getNotificationList,
    getUnreadNotifications,
    getNotificationDetail,
    refreshNotifications,
    markAsRead,
    markAllAsRead,
    batchMarkAsRead,
    createNotification: (record: Fields) => thenRefresh(NotificationApi.createNotification(record)),
    updateNotification: (record: Fields) => thenRefresh(NotificationApi.updateNotification(record)),
    deleteNotification,
    resetNotificationData,
  }
})

export default useNotificationStore

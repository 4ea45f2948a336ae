// The shop answers in the chat, and a notification tells of it until the chat has been on screen.
import { useNotificationStore } from '@/marlo/store/notification'
import { useUserStore } from '@/marlo/store/user'
import { topPage } from '@/phone/open-pages'

export const chatPage = '/pages/chat/index'

const isAnswer = ({ type }: { type: string }) => type === 'SERVICE'
export const unreadAnswers = () => useNotificationStore().unreadNotifications.filter(isAnswer)

/** Answers whether the server told. */
export const lookForAnswers = async () =>
  !useUserStore().isLogin || (await useNotificationStore().getUnreadNotifications()) !== undefined

/** The user has them before him. */
export async function readAnswers() {
  await lookForAnswers()
  const ids = unreadAnswers().map(({ id }) => id)
  if (ids.length) await useNotificationStore().batchMarkAsRead(ids, { silent: true })
}

/** It needs no telling: he is reading it. */
export const isBeingRead = (item: { type: string }) => {
  const page = topPage()
  return isAnswer(item) && page?.shown === true && `/${page.route}` === chatPage
}

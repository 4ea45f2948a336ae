// No page shows this yet: who is on which page of a space, where he writes, and what he changes there. The line to the
// server isn't its own: whoever has one hands over how to send, and tells what comes. That line also connects again after a
// drop.
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import {
  type Fields,
  fieldsOf,
  type Id,
  idOf,
  isRecord,
  parseJson,
  sameId,
  textOf,
  toInteger,
  toNumber,
} from '#core/value'
import { useUserStore } from './user'

export const collabUserColors = [
  '#FF6B6B',
  '#4ECDC4',
  '#45B7D1',
  '#FFA07A',
  '#98D8C8',
  '#F7DC6F',
  '#BB8FCE',
  '#85C1E2',
  '#F8B739',
  '#52B788',
  '#FF6F61',
  '#6B5B95',
  '#88B04B',
  '#F7CAC9',
  '#92A8D1',
] as const
/**
 * The same id gives the same colour on every device, as long as the list keeps its order and
 * length. With 15 colours, 17 gives index 2 and -3 gives index 3; an id that is no number, such as
 * 'x', gets the first.
 */
export const getUserColor = (userId: unknown) =>
  collabUserColors[Math.abs(toInteger(userId)) % collabUserColors.length]!

interface Person {
  id: Id
  nickname: string
  avatar: string
  color: string
}
interface Cursor {
  blockId: Id
  position: number
  /** In milliseconds. */
  timestamp: number
}
/** What takes a message to the server, and answers whether it went out. */
type Send = (message: Fields) => boolean
type Handler = (payload: unknown) => void

/** Of each page, by the ids of the people on it. */
type OnPages<T> = Map<string, Map<string, T>>
/**
 * Ids become text on both sides, so page 5 and page '5' are the same one.
 */
const within = <T>(pages: OnPages<T>, pageId: unknown) => pages.get(String(pageId))
function put<T>(pages: OnPages<T>, pageId: unknown, userId: unknown, value: T) {
  const people = within(pages, pageId) ?? new Map<string, T>()
  // A user who joins again replaces his entry and isn't listed twice.
  pages.set(String(pageId), people.set(String(userId), value))
}

/**
 * Messages come in through receive, which picks a listener in hear; that one updates the maps of
 * people and cursors first and then emits an event, so handlers already find the new state.
 * Outgoing messages leave through send and change neither map.
 */
export const useWebsocketStore = defineStore('websocket', () => {
  const connectionStatus = ref<'disconnected' | 'connected'>('disconnected')
  const currentWorkspaceId = ref<Id | null>(null)
  const currentPageId = ref<Id | null>(null)
  // Deep refs, unlike shallow ones, notice what is set or deleted inside the inner maps; the
  // computed lists below rely on it.
  const onlineUsers = ref<OnPages<Person>>(new Map())
  const cursorPositions = ref<OnPages<Cursor>>(new Map())

  const handlers = new Map<string, Set<Handler>>()
  // Handlers sit in a Set: the same function registered twice for an event is called once, and off
  // needs that very function.
  const on = (event: string, handler: Handler) =>
    void handlers.set(event, (handlers.get(event) ?? new Set()).add(handler))
  const off = (event: string, handler: Handler) => void handlers.get(event)?.delete(handler)
  function emitEvent(event: string, payload: unknown = null) {
    for (const handler of handlers.get(event) ?? [])
      try {
        // Caught one by one, so a handler that throws stops neither the others nor the message
        // being handled.
        handler(payload)
      } catch (error) {
        console.error('[collaboration]', error)
      }
  }

  let line: Send | undefined
  function connect(send: Send) {
    // Signed out, the sender is not taken, and send goes on answering false.
    if (!useUserStore().isLogin) return
    line = send
    connectionStatus.value = 'connected'
    emitEvent('connected')
  }
  function disconnect() {
    // Without a line there is nothing to end, so a second call emits no second event.
    if (!line) return
    line = undefined
    connectionStatus.value = 'disconnected'
    emitEvent('disconnected')
  }
  // False without a line: the message is dropped, not queued. A type inside the payload would
  // override the first argument, since it is spread last.
  const send = (type: string, payload: Fields = {}) => line?.({ type, ...payload }) ?? false

  function sendPageChange(pageId: Id, workspaceId: Id) {
    // Set before sending and whatever the answer: the current page decides whose presence is shown
    // and is the default for block updates and cursor moves.
    currentWorkspaceId.value = workspaceId
    currentPageId.value = pageId
    return send('page_change', { pageId, workspaceId })
  }

  const hear: Record<string, (message: Fields) => unknown> = {
    block_update: ({ blockId, content, userId, pageId }) =>
      emitEvent('block-update', { blockId, content, userId, pageId }),
    cursor_move({ userId, blockId, position, pageId }) {
      if (!pageId) return
      // The time is this device's own at arrival. Id and position are converted for the store,
      // while the event passes them on as they came.
      const cursor = { blockId: idOf(blockId), position: toNumber(position), timestamp: Date.now() }
      put(cursorPositions.value, pageId, userId, cursor)
      emitEvent('cursor-move', { userId, blockId, position, pageId })
    },
    user_join({ userId, nickname, avatar, pageId, workspaceId }) {
      if (!pageId) return
      const about = { nickname: textOf(nickname) || '未知用户', avatar: textOf(avatar), color: getUserColor(userId) }
      put(onlineUsers.value, pageId, userId, { id: idOf(userId), ...about })
      emitEvent('user-join', { userId, nickname, avatar, pageId, workspaceId })
    },
    user_leave({ userId, pageId }) {
      // A page on which nobody was ever seen has no map, and leaving it emits nothing.
      if (!within(onlineUsers.value, pageId)) return
      // The cursor goes with the person, or it would stay on the page after him.
      for (const pages of [onlineUsers.value, cursorPositions.value])
        within<unknown>(pages, pageId)?.delete(String(userId))
      emitEvent('user-leave', { userId, pageId })
    },
    page_change: ({ userId, pageId, workspaceId }) => emitEvent('page-change', { userId, pageId, workspaceId }),
  }
  /** What came over the line: a message, or its text. */
  function receive(frame: unknown) {
    const message = typeof frame === 'string' ? parseJson(frame) : frame
    if (!isRecord(message)) return
    const kind = textOf(message.type || message.eventType)
    // Own keys only: a kind named 'constructor' would otherwise find an inherited function. Kinds
    // without a listener go out as 'message'.
    if (Object.hasOwn(hear, kind)) hear[kind]!(fieldsOf(message))
    else emitEvent('message', message)
  }

  function clearPageData(pageId: Id) {
    onlineUsers.value.delete(String(pageId))
    cursorPositions.value.delete(String(pageId))
  }
  function reset() {
    // Comes before the handlers are cleared, so that they still hear 'disconnected'.
    disconnect()
    for (const all of [onlineUsers.value, cursorPositions.value, handlers]) all.clear()
    currentWorkspaceId.value = currentPageId.value = null
  }

  // Map keys are text while the user's id may be a number, hence sameId and not ===.
  const isMe = (id: unknown) => sameId(id, useUserStore().userInfo.id)
  // Includes the user himself if the server announced him; only the count and the cursors leave
  // him out.
  const currentPageOnlineUsers = computed(() => [...(within(onlineUsers.value, currentPageId.value)?.values() ?? [])])
  return {
    connectionStatus,
    isConnected: computed(() => connectionStatus.value === 'connected'),
    currentWorkspaceId,
    currentPageId,
    onlineUsers,
    cursorPositions,
    currentPageOnlineUsers,
    onlineUsersCount: computed(() => currentPageOnlineUsers.value.filter(({ id }) => !isMe(id)).length),
    /** The others', by their ids. */
    currentPageCursorPositions: computed(() => {
      const cursors = within(cursorPositions.value, currentPageId.value) ?? new Map<string, Cursor>()
      return new Map([...cursors].filter(([id]) => !isMe(id)))
    }),
    connect,
    disconnect,
    receive,
    send,
    sendBlockUpdate: (blockId: Id, content: string, pageId = currentPageId.value) =>
      send('block_update', { blockId, content, pageId }),
    sendCursorMove: (blockId: Id, position: number, pageId = currentPageId.value) =>
      send('cursor_move', { blockId, position, pageId }),
    sendPageChange,
    getUserColor,
    on,
    off,
    emitEvent,
    clearPageData,
    reset,
  }
})

export default useWebsocketStore

/*
 * Keeps focus sessions as offline records in which a move, such as a start or a pause, is a change
 * of its own with its own time. A move goes out through its own server call and is applied to the
 * device's record by `moved`, under the rules of `#core/focus`. Starting one session ends the
 * others in the list. Lists and figures are computed from the sessions and `today`.
 */
import { defineStore } from 'pinia'
import { computed, type Ref } from 'vue'
import type { Layer } from '#core/change'
import { toDateTimeString } from '#core/date'
import {
  buildFocusPayload,
  canMove,
  endForNext,
  type FocusMove,
  type FocusSession,
  focusLeft,
  focusStatus,
  moveFocus,
  normalizeFocus,
  toldOfRest,
} from '#core/focus'
import { focusFigures } from '#core/focus-figures'
import { type Draft, type Fields, type Id, textOf, toNumber } from '#core/value'
import { FocusSessionApi } from '@/marlo/api/tallora/focus'
import { today } from '@/marlo/helper/today'
import { serverNow } from '@/marlo/offline/clock'
import { offlineRecords } from '@/marlo/offline/records'

export { normalizeFocus }

const moveCalls = {
  start: FocusSessionApi.startFocusSession,
  pause: FocusSessionApi.pauseFocusSession,
  resume: FocusSessionApi.resumeFocusSession,
  complete: FocusSessionApi.completeFocusSession,
  cancel: FocusSessionApi.cancelFocusSession,
}

const aboutMove = (mode: unknown, move: unknown) => ({
  isUncovered: true,
  says: toldOfRest(textOf(mode), move as FocusMove),
})

const clock = (at: number) => toDateTimeString(new Date(at))
function moved(record: Fields, { data }: Pick<Layer, 'data'>) {
  const session = normalizeFocus(record)
  const name = data.move as FocusMove
  // A move that the session's present state doesn't allow leaves the record as it was. The time
  // comes from the change itself, not from the moment it is applied.
  return name && canMove(session, name) ? { ...record, ...moveFocus(session, name, toNumber(data.at), clock) } : record
}

export const useFocusStore = defineStore('focus', () => {
  const sessions = offlineRecords<FocusSession>({
    dataType: 'focus',
    calls: {
      list: FocusSessionApi.getFocusSessionList,
      detail: FocusSessionApi.getFocusSessionDetail,
      // `move` and `at` are taken off before the call. With a move the session is created and
      // started in one request; `options` come last and win over `aboutMove`.
      create: ({ move, at: _at, ...session }, options) =>
        move
          ? FocusSessionApi.startNewFocusSession(session, { ...aboutMove(session.mode, 'start'), ...options })
          : FocusSessionApi.createFocusSession(session, options),
      // A move sends just the id to its call; other changes go as an ordinary update.
      update: (data, options) =>
        data.move
          ? moveCalls[data.move as FocusMove](data.id as Id, {
              ...aboutMove(modeOf(data.id as Id), data.move),
              ...options,
            })
          : FocusSessionApi.updateFocusSession(data, options),
      delete: FocusSessionApi.deleteFocusSession,
    },
    // `buildFocusPayload` gets the session without the move, which is then added again for
    // `create`, `update` and `follow` to read.
    payload: ({ move, at, ...session }) => ({ ...buildFocusPayload(session), ...(move ? { move, at } : {}) }),
    normalize: normalizeFocus,
    apply: moved,
    follow(after, before, layer, list) {
      // A new session has no earlier state, so its move is applied here; otherwise `after` is
      // taken as it comes. Both fields come off, so that they don't stay in the record.
      const { move, at, ...session } = before ? after : moved(after, layer)
      // The others end only if this session is running afterwards, and as of the moment of its
      // start.
      if (layer.data.move === 'start' && session.status === focusStatus.running)
        list.changeOthers(other => ({ ...other, ...endForNext(normalizeFocus(other), toNumber(layer.data.at), clock) }))
      return session
    },
  })
  const modeOf = (id: Id): string => sessions.find(id)?.mode ?? ''
  const focusSessionList = sessions.list

  /** The running session, or the paused one. */
  const activeSession = computed(() => focusSessionList.value.find(each => each.isActive || each.isPaused) ?? null)

  async function move(id: Id, name: FocusMove) {
    // The time is fixed now, so a move that is sent later still counts from this moment.
    const isDone = await sessions.happen(id, { move: name, at: serverNow() })
    return isDone ? (sessions.find(id) ?? null) : null
  }
  /** A new one that starts at once. */
  const startNewSession = (session: Draft<FocusSession>) =>
    sessions.create({ ...session, move: 'start', at: serverNow() } as Draft<FocusSession>)
  const completeFocusSession = (id: Id) => move(id, 'complete')

  /** What ran out while nobody looked is completed, as of then. */
  async function openFocusList() {
    const isOpen = await sessions.openList()
    const session = activeSession.value
    // Only a running session with no time left is completed; a paused one is left alone. The
    // answer doesn't wait for it.
    if (session?.isActive && !focusLeft(session, serverNow())) void completeFocusSession(session.id)
    return isOpen
  }

  // A session that runs past midnight belongs to the day on which it began.
  const todaySessions = computed(() => focusSessionList.value.filter(each => each.startTime.startsWith(today.value)))
  const completedSessions = computed(() => focusSessionList.value.filter(each => each.isCompleted))
  const todayStats = computed(() => focusFigures(todaySessions.value, today.value))
  const figures = computed(() => focusFigures(focusSessionList.value, today.value))
  const figure = (name: keyof ReturnType<typeof focusFigures>) => computed(() => figures.value[name])

  /** Asks for the sessions first. */
  const fresh =
    <Value>(value: Ref<Value>) =>
    async () => {
      await sessions.fetchList()
      return value.value
    }

  return {
    focusSessionList,
    currentSession: sessions.current,
    activeSession,
    loading: sessions.loading,
    failed: sessions.failed,
    findFocusSession: sessions.find,
    todayStats,
    todaySessions,
    completedSessions,
    totalFocusTime: figure('totalFocusTime'),
    todayFocusTime: figure('todayFocusTime'),
    sessionCount: figure('sessionCount'),
    averageSessionDuration: figure('averageSessionDuration'),
    setSessions: sessions.setRecords,
    fetchFocusSessionList: sessions.fetchList,
    openFocusList,
    fetchFocusSessionDetail: sessions.fetchDetail,
    createFocusSession: sessions.create,
    updateFocusSession: sessions.update,
    deleteFocusSession: sessions.remove,
    startNewSession,
    startFocusSession: (id: Id) => move(id, 'start'),
    pauseFocusSession: (id: Id) => move(id, 'pause'),
    resumeFocusSession: (id: Id) => move(id, 'resume'),
    completeFocusSession,
    cancelFocusSession: (id: Id) => move(id, 'cancel'),
    getActiveSession: fresh(activeSession),
    fetchTodaySessions: fresh(todaySessions),
    fetchCompletedSessions: fresh(completedSessions),
    fetchTodayStats: fresh(todayStats),
    fetchSessionStats: fresh(figures),
    resetState: sessions.reset,
  }
})

export default useFocusStore

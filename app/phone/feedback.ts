// What the phone says over all pages: toasts, the loading indicator, questions. Layers.vue draws it.
import { shallowReactive } from 'vue'
import { openPages } from './open-pages'
import { knownReason } from './reason'

interface Dialog {
  title?: string
  content?: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  /** The step can't be undone. */
  danger?: boolean
}
interface Ask {
  title: string
  placeholder?: string
  value?: string
  maxLength?: number
}
export type Question =
  | { id: number; kind: 'dialog'; options: Dialog; answer(isConfirmed: boolean): void }
  | { id: number; kind: 'ask'; options: Ask; answer(text?: string): void }
  | { id: number; kind: 'sheet'; title: string; items: readonly string[]; answer(index: number): void }

interface Toast {
  text: string
  icon: 'success' | 'none'
  mask: boolean
}
/** Told by the app itself: `about` is for whoever hears of a tap, and one with the same id takes its place. */
export interface Notice {
  title: string
  text: string
  /** `page`: what a tap opens, where that doesn't follow from the rest. */
  about: { id: string | number; page?: string }
  /** A button of its own. */
  offer?: { text: string; take: () => unknown }
}
interface Layers {
  toast: Toast | undefined
  /** `page`: the one that waits. Whoever has left it isn't held up. */
  loading: { title: string; mask: boolean; page: string } | undefined
  /** A page has been on its way for a while. */
  isOpening: boolean
  /** What is on screen isn't for whoever looks at it now. */
  isVeiled: boolean
  /** The first one is on screen, the others wait. */
  questions: Question[]
  notice: Notice | undefined
  /** Closes what covers the whole window, when there is something. */
  cover: (() => void) | undefined
}
export const layers = shallowReactive<Layers>({
  toast: undefined,
  loading: undefined,
  isOpening: false,
  isVeiled: false,
  questions: [],
  notice: undefined,
  cover: undefined,
})

let ending: ReturnType<typeof setTimeout> | undefined
/** A later toast takes the place of the earlier one. */
export function toast(text: string, options: { icon?: 'success' | 'none'; mask?: boolean; duration?: number } = {}) {
  const { icon = 'none', mask = false, duration = 1500 } = options
  clearTimeout(ending)
  layers.toast = text ? { text, icon, mask } : undefined
  ending = setTimeout(() => {
    layers.toast = undefined
  }, duration)
}

/** Somebody has just told something. */
export const isToastShown = () => layers.toast !== undefined
/**
 * The word on whatever didn't succeed. It failed only if it was refused: whoever refused it has said why, and that stands
 * (the news of an earlier success doesn't). Where nobody answered, that is told, whatever the caller calls it.
 */
export function complain(text = '', options?: { duration: number }) {
  if (layers.toast?.icon !== 'none') toast(knownReason() || text, options)
}

export const loading = {
  show(title = '', { mask = false }: { mask?: boolean } = {}) {
    layers.loading = { title, mask, page: openPages.top.value }
  },
  hide() {
    layers.loading = undefined
  },
}

let asked = 0
function put<Answer>(question: (id: number, answer: (value: Answer) => void) => Question) {
  return new Promise<Answer>(resolve => {
    const id = ++asked
    const answer = (value: Answer) => {
      layers.questions = layers.questions.filter(other => other.id !== id)
      resolve(value)
    }
    layers.questions = [...layers.questions, question(id, answer)]
  })
}

/** Only its buttons answer it. */
export const dialog = (options: Dialog) => put<boolean>((id, answer) => ({ id, kind: 'dialog', options, answer }))

/** The text written, or nothing when the question was cancelled. */
export const ask = (options: Ask) => put<string | undefined>((id, answer) => ({ id, kind: 'ask', options, answer }))

/** The place of the chosen item; -1 when none was. */
export const actionSheet = (items: readonly string[], { title = '' }: { title?: string } = {}) =>
  put<number>((id, answer) => ({ id, kind: 'sheet', title, items, answer }))

/** Clears the screen of what only the person who was here before may see and answer; answers how to bring that back. */
export function setAside() {
  const aside = layers.questions
  layers.questions = []
  layers.notice = undefined
  layers.cover?.()
  return () => {
    layers.questions = [...aside, ...layers.questions]
  }
}

/** Milliseconds, in turn on and off. */
export function vibrate(pattern: number | number[] = 15) {
  if (typeof navigator !== 'undefined') navigator.vibrate?.(pattern)
}

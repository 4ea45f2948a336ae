// What is written in open forms, and left on the device as a draft: what was saved is one no more.
import { toRaw } from 'vue'
import type { Change } from '#core/change'
import { type Fields, fieldsOf, isEqual } from '#core/value'
import { userChanged } from '@/marlo/seams'
import type { Entry } from '@/phone/kept'

export interface OpenForm {
  /** Where its draft stands; '' as long as it keeps none. */
  key(): string
  /** What is written now may be what stands in it. */
  isSaving(): boolean
  /** The user goes on there with what he had left. */
  isResumed(): boolean
  /** What was changed in it. */
  entered(): Fields
  /** It is being saved, and keeps no draft until more is written. Answers the draft: a refusal brings it back. */
  handOver(): unknown
  /** It was sent as it stands, and nobody knows whether it arrived; or somebody has answered after all. */
  sent(isUnanswered: boolean): void
  /** The server has taken what was `entered` then. The page may have been left before it answered. */
  saved(entered: Fields): void
}
export const openForms = new Set<OpenForm>()

/** The fields of forms that are being saved. */
const beingSaved = new Set<object>()
export const isBeingSaved = (fields: object) => beingSaved.has(toRaw(fields))
/** Who saves a form says so: what else is written meanwhile, a focus session that ends say, leaves its draft alone. */
export async function saveForm<Result>(fields: object, save: () => Result): Promise<Awaited<Result>> {
  const form = toRaw(fields)
  beingSaved.add(form)
  try {
    return await save()
  } finally {
    beingSaved.delete(form)
  }
}

function* textsIn(value: unknown): Iterable<string> {
  if (typeof value === 'string') yield value.trim()
  else if (typeof value === 'object' && value) for (const inner of Object.values(value)) yield* textsIn(inner)
}
/** Whether data contain the texts that were written in a form or, where none were, what was chosen there. */
function says(data: unknown, entered: Fields, how: 'some' | 'every') {
  const saved = JSON.stringify(data) ?? ''
  const texts = [...textsIn(entered)].filter(Boolean)
  const isChosen = ([name, value]: [string, unknown]) => isEqual(fieldsOf(data)[name], value)
  const isThere = (text: string) => saved.includes(JSON.stringify(text).slice(1, -1))
  return texts.length ? texts[how](isThere) : Object.entries(entered)[how](isChosen)
}
export const saysSomeOf = (data: unknown, entered: Fields) => says(data, entered, 'some')
/** Whether all of a form was saved: another record may hold one of its words by chance. */
export const saysAllOf = (data: unknown, entered: Fields) => says(data, entered, 'every')
/** The forms that are saved by this. */
export const formsOf = (data: unknown) =>
  [...openForms].filter(form => form.key() && form.isSaving() && saysSomeOf(data, form.entered()))

/** Drafts of what is being saved, by the change that took them along. */
const handedOver = new Map<string, Entry[]>()
userChanged.join(() => handedOver.clear())
/** What the device's database forgets in the step that brings a change into the queue. */
export function takeDrafts({ id, data }: Change & { id: string }): Entry[] {
  const drafts = formsOf(data).map((form): Entry => [form.key(), form.handOver()])
  if (drafts.length) handedOver.set(id, drafts)
  return drafts.map(([key]) => [key, undefined])
}
/** It was refused: what was written is a draft again. */
export function draftsBack(id: string): Entry[] {
  const drafts = handedOver.get(id) ?? []
  handedOver.delete(id)
  return drafts
}

// What is written in a form and not saved yet. It stays on the device until it is saved or thrown away, whatever ends the
// app meanwhile, and the form offers it when it is opened again.
import { computed, type InjectionKey, inject, onScopeDispose, type Ref, shallowRef, watch } from 'vue'
import { changedFields, fieldsOf, isRecord } from '#core/value'
import { keep, ownKey } from '@/marlo/offline/keep'
import { signedInUser } from '@/marlo/session/session'
import { dialog } from '@/phone/feedback'
import { onAppHide, usePage } from '@/phone/hooks'
import { kept } from '@/phone/kept'

/** Milliseconds from one writing to the next: no key that is pressed waits for it. */
const pause = 500

const wantsBack = () =>
  dialog({
    title: '提示',
    content: '上次写的内容还没有保存，要继续编辑吗？',
    confirmText: '继续编辑',
    cancelText: '放弃',
  })

export const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value))

const placeOf = (route: string, name = '', id: unknown = '') => ownKey(`form:${route}:${name}:${id}`)
/** Whether a new record was begun on the page and left. */
export const isNewLeft = (route: string) =>
  kept.get(placeOf(route)).then(
    left => left !== undefined,
    () => false,
  )

/** `form` answers the reactive object that the fields write to; `name` tells the forms of a page apart. */
export function useUnsaved<Form extends object>(form: () => Form, name = '') {
  const { route } = usePage()
  const opened = shallowRef(copyOf(form()))
  const changes = computed(() => changedFields(opened.value, form()))
  const isTouched = computed(() => Object.keys(changes.value).length > 0)

  /** Where it is kept, as soon as the user has been asked for what is there. */
  let key = ''
  let isNew = false
  let timer: ReturnType<typeof setTimeout> | undefined
  function write() {
    clearTimeout(timer)
    timer = undefined
    // a new record is more than what was typed: its day was the one on screen
    const written = isNew ? form() : changes.value
    const before = changedFields(form(), opened.value)
    if (key) keep([[key, isTouched.value ? { ...written, before } : undefined]]).catch(() => {})
  }
  watch(changes, () => {
    timer ??= setTimeout(write, pause)
  })
  onScopeDispose(onAppHide(() => timer && write()))
  onScopeDispose(() => clearTimeout(timer))

  /** It is saved, or thrown away. */
  function forget() {
    if (key) kept.write([[key, undefined]]).catch(() => {})
    key = ''
  }
  /**
   * The form shows this record, or a new one. A record goes by its first name, under which it may still wait. Where the user
   * goes on with what he had left, it answers what he wrote that over: another device may have changed it since.
   */
  async function begin(record?: unknown): Promise<object | undefined> {
    forget()
    opened.value = copyOf(form())
    if (signedInUser() === undefined) return undefined // samples are kept nowhere, and nobody sees what another one left
    const { id = '', tempId } = fieldsOf(record)
    isNew = id === ''
    const place = placeOf(route, name, tempId || id)
    const left = await kept.get(place).catch(() => {})
    const { before, ...written } = isRecord(left) && (await wantsBack()) ? left : {}
    if (isRecord(before)) opened.value = { ...opened.value, ...before }
    Object.assign(form(), written)
    key = place
    if (left) write()
    return isRecord(before) ? before : undefined
  }
  return { changes, isTouched, begin, forget }
}

/** Whether the popup is open in which a component stands. */
export const popupKey: InjectionKey<Readonly<Ref<boolean>>> = Symbol('popup')

interface Sheet {
  isOpen?: Readonly<Ref<boolean>>
  /** Which record it shows, of a form that doesn't say so by itself. */
  record?: () => object | undefined
  name?: string
  /** The user goes on with what he had left; this stood there when he wrote it. */
  resumed?: (former: object) => void
}
/** The same for the form of a popup: it is saved or thrown away when that closes. */
export function useUnsavedSheet<Form extends object>(
  form: () => Form,
  { isOpen = inject(popupKey)!, record = () => undefined, name, resumed = () => {} }: Sheet = {},
) {
  const { begin, forget } = useUnsaved(form, name)
  const start = async () => {
    const former = await begin(record() ?? form())
    if (former) resumed(former)
  }
  watch(isOpen, open => open && start(), { immediate: true })
  watch(isOpen, open => open || forget(), { flush: 'sync' }) // what stands in the popup is about to go
}

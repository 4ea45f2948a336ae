// What is written in a form and not saved yet. It stays on the device until it is saved or thrown away, whatever ends the
// app meanwhile, and the form offers it when it is opened again.
import { computed, type InjectionKey, inject, onScopeDispose, type Ref, shallowRef, watch } from 'vue'
import { changedFields, type Fields, fieldsOf, isEqual, isRecord } from '#core/value'
import { isBeingSaved, type OpenForm, openForms } from '@/marlo/offline/forms'
import { keep, ownKey } from '@/marlo/offline/keep'
import { isNoted } from '@/marlo/request/unanswered'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { isAway } from '@/marlo/store/user'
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

/** What was sent and had no answer may have arrived: then it is no draft. */
async function leftAt(place: string) {
  const left = await kept.get(place).catch(() => {})
  if (!left || !(await isNoted(place))) return left
  await import('@/marlo/service/outcomes').then(({ findOut }) => findOut(place)).catch(() => {})
  return kept.get(place).catch(() => {})
}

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
  function stop() {
    clearTimeout(timer)
    timer = undefined
  }
  function draft() {
    if (!isTouched.value) return undefined
    // a new record is more than what was typed: its day was the one on screen
    const entered = isNew ? form() : changes.value
    return copyOf({ ...entered, before: changedFields(form(), opened.value) })
  }
  function write() {
    stop()
    if (key) keep([[key, draft()]]).catch(() => {})
  }
  /** What was sent, and nobody answered: what becomes of it is found out without the form. */
  const sentAs = shallowRef<object>()
  /** Still as it stands: a page that loads again writes the same into it. */
  const isSent = computed(() => sentAs.value !== undefined && isEqual(sentAs.value, changes.value))
  watch(changes, () => {
    timer ??= setTimeout(write, pause)
  })
  let isResumed = false
  /** What the server has taken of it: nothing since then means that there is no draft. */
  let savedAs: object | undefined
  const close = () => (changes.value === savedAs ? forget() : timer && write())
  const self: OpenForm = {
    isSaving: () => isBeingSaved(form()),
    isResumed: () => isResumed,
    key: () => key,
    entered: () => changes.value,
    handOver() {
      stop()
      return draft()
    },
    sent(isUnanswered) {
      sentAs.value = isUnanswered ? copyOf(changes.value) : undefined
    },
    saved(entered) {
      savedAs = entered
      if (!openForms.has(self)) return close()
      if (!key || changes.value !== entered) return
      // the page may still wait for a list before it closes, and the app end meanwhile
      stop()
      kept.write([[key, undefined]]).catch(() => {})
    },
  }
  openForms.add(self)
  // whose session has run out finds it again; who signs out leaves nothing here, nor in a form that is still open
  const leave = userChanged.join(() => {
    stop()
    key = ''
  })
  onScopeDispose(leave)
  onScopeDispose(() => openForms.delete(self))
  onScopeDispose(onAppHide(() => timer && write()))
  onScopeDispose(close)

  /** It is saved, or thrown away. */
  function forget() {
    stop()
    if (key && !isSent.value) kept.write([[key, undefined]]).catch(() => {})
    key = ''
  }
  /**
   * The form shows this record, or a new one. A record goes by its first name, under which it may still wait. Where the user
   * goes on with what he had left, it answers what he wrote that over: another device may have changed it since.
   */
  async function begin(record?: unknown): Promise<Fields | undefined> {
    forget()
    sentAs.value = undefined
    opened.value = copyOf(form())
    const isSignedIn = signedInUser() !== undefined
    if (!isSignedIn && !isAway()) return undefined // samples are kept nowhere
    const { id = '', tempId } = fieldsOf(record)
    isNew = id === ''
    const place = placeOf(route, name, tempId || id)
    const left = await leftAt(place)
    if (left && !isSignedIn) return undefined // it waits for him: somebody else may hold the phone
    isResumed = isRecord(left) && (await wantsBack())
    const { before, ...entered } = isResumed ? fieldsOf(left) : {}
    if (isRecord(before)) opened.value = { ...opened.value, ...before }
    Object.assign(form(), entered)
    key = place
    if (left || isTouched.value) write() // he may have begun before the device had told what is there
    return isRecord(before) ? before : undefined
  }
  /** Whoever leaves gives something up. */
  const isAtRisk = computed(() => isTouched.value && !isSent.value)
  return { changes, isTouched, isAtRisk, begin, forget }
}

/** The popup in which a component stands. */
export const popupKey: InjectionKey<{
  isOpen: Readonly<Ref<boolean>>
  /** Asks first, where something was typed in it. */
  close(): Promise<unknown>
}> = Symbol('popup')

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
  { isOpen = inject(popupKey)!.isOpen, record = () => undefined, name, resumed = () => {} }: Sheet = {},
) {
  const { begin, forget } = useUnsaved(form, name)
  const start = async () => {
    const former = await begin(record() ?? form())
    if (former) resumed(former)
  }
  watch(isOpen, open => open && start(), { immediate: true })
  watch(isOpen, open => open || forget(), { flush: 'sync' }) // what stands in the popup is about to go
}

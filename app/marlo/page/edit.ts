import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { DataType } from '#core/change'
import { isOwn } from '#core/rights'
import { type Fields, fieldsOf, type Id } from '#core/value'
import { kinds } from '@/marlo/offline/kinds'
import { kindOfRecord } from '@/marlo/store/kind-of-record'
import { OneWrite } from '@/marlo/store/one-write'
import { complain, isToastShown, loading, toast } from '@/phone/feedback'
import { onLoad, usePage } from '@/phone/hooks'
import { useSave } from './busy'
import type { PageState } from './guarded'
import { leavePage, redirectToPage, useFarewell } from './leave'
import { useLeaving } from './touched'
import { copyOf, useUnsaved } from './unsaved'

interface EditPage<Form extends object> {
  /** The form of a new record. */
  blank: Form
  /** Of a page without an id: that of a record which is there already and is changed all the same. */
  existing?(): Promise<Id | undefined>
  /** What is still wrong with the form, told instead of saving; '' where the user has said himself that it isn't to be. */
  problem?(form: Form): string | undefined | Promise<string | undefined>
  /**
   * Both answer what was saved; nothing, when it wasn't. An update gets only what was changed. What is created online
   * goes by `write`, and counts once though its answer got lost.
   */
  create(form: Form & Fields, write: OneWrite): unknown
  update(changes: Partial<Form> & { id: Id } & Fields): unknown
  /** The page to go to afterwards; the one before, unless told otherwise. */
  next?: string
  saving?: string
  saved?: string
  failed?: string
  /** Milliseconds between the good news and leaving. */
  pause?: number
}

/** A record as it was when its user wrote over it. The form may call a text by another name than the server does. */
function asItWas(record: Fields, former: Fields | undefined) {
  const kind = kinds.get(kindOfRecord(record) as DataType)
  return { ...record, ...former, ...(former && kind?.changedIn(record, former).differing) }
}

type Loaded<Item> = Promise<Item | null | undefined> | Item | null | undefined
/** `load` fetches the record with this id, and answers nothing when there is none. `form` is what the form shows of it. */
type Source<Form, Item> =
  { load(id: string): Loaded<Form>; form?: undefined } | { load(id: string): Loaded<Item>; form(record: Item): Form }

/**
 * A page that makes a record, or changes the one whose id its address names; <m-edit-page :page="page"> draws it. A
 * record that hasn't come can't be overwritten, one save runs at a time, what was typed isn't thrown away unasked, and
 * what an end of the app left is offered.
 */
export function useEditPage<Form extends object, Item = Form>(options: EditPage<Form> & Source<Form, Item>) {
  const { blank, existing, problem, create, update, next, pause = 500, ...texts } = options
  const id = ref('')
  const state = ref<PageState>('ready')
  const form = ref(copyOf(blank))
  const { changes, isTouched, isAtRisk, begin, forget } = useUnsaved(() => form.value)
  const sayGoodbye = useFarewell()

  const loaded = shallowRef<object>()
  /** What the user wrote over, where he goes on with what he had left. */
  let former: Fields | undefined
  const isOwnRecord = computed(() => isOwn(loaded.value))
  interface Found {
    record?: object
    shown: Form
  }
  async function load(id: string): Promise<Found | undefined> {
    if (!options.form) {
      const shown = await options.load(id)
      return shown ? { record: shown, shown } : undefined
    }
    const record = await options.load(id)
    return record ? { record: fieldsOf(record), shown: options.form(record) } : undefined
  }
  async function show({ record, shown }: Found) {
    loaded.value = record
    form.value = copyOf(shown)
    state.value = 'ready'
    former = await begin(record)
  }
  async function reload() {
    state.value = 'loading'
    try {
      id.value ||= String((await existing?.()) ?? '')
      const found = id.value ? await load(id.value) : { shown: blank }
      if (found) return await show(found)
    } catch (error) {
      console.error('[page]', error)
    }
    state.value = 'error'
  }
  // in its history, say, the user has brought an earlier text back
  const page = usePage()
  watch(
    () => page.shown,
    async shown => {
      const isUntouched = () => state.value === 'ready' && !isTouched.value
      if (!shown || !id.value || !isUntouched()) return
      const found = await load(id.value).catch(() => undefined)
      if (found && isUntouched()) await show(found)
    },
  )
  onLoad(query => {
    id.value = query.id ?? ''
    return id.value || existing ? reload() : begin()
  })

  const { leave, uncover } = useLeaving(isAtRisk, () => {
    forget()
    return leavePage(next)
  })

  const write = new OneWrite()
  const save = () => {
    if (!id.value) return create({ ...(copyOf(form.value) as Form & Fields), tempId: write.tempId }, write)
    const changed: Partial<Form> & Fields = copyOf(changes.value)
    // another device may have changed the record since it was loaded
    const before = asItWas(fieldsOf(loaded.value), former)
    const isRefused = before.syncState === 'refused'
    return isTouched.value || isRefused ? update({ ...changed, id: id.value, before }) : true
  }
  const [submit, isSaving] = useSave(form, async () => {
    const { saving = '保存中...', saved = id.value ? '更新成功' : '创建成功', failed = '保存失败，请重试' } = texts
    if (state.value !== 'ready') return toast(state.value === 'loading' ? '正在加载，请稍候' : '加载失败')
    const wrong = isOwnRecord.value ? await problem?.(form.value as Form) : '没有权限'
    if (wrong !== undefined) return toast(wrong)
    toast('')
    loading.show(saving, { mask: true })
    try {
      if (!(await save())) return complain(failed, { duration: 2000 })
    } catch (error) {
      console.error('[page]', error)
      return toast((error instanceof Error && error.message) || failed, { duration: 3000 })
    } finally {
      loading.hide()
    }
    forget()
    uncover()
    // one message for one deed: the call may have told it
    await sayGoodbye(isToastShown() ? '' : saved, () => (next ? redirectToPage(next) : leavePage()), pause)
  })

  return reactive({
    id,
    state,
    form,
    record: loaded,
    isTouched,
    isSaving,
    isOwn: isOwnRecord,
    reload,
    submit,
    leave,
  })
}

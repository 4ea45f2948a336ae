import { onScopeDispose, ref } from 'vue'
import { loading, toast } from '@/phone/feedback'
import { onLoad } from '@/phone/hooks'
import { useBusy } from './busy'
import type { PageState } from './guarded'
import { leavePage } from './leave'

interface EditPage {
  /** Fetches the record and fills the form with it; answers nothing when there is none. */
  load: (id: string) => unknown
  /** What is still wrong with the form, told instead of saving. */
  problem?: () => string | undefined
  /** Answers what was saved; nothing, when it wasn't. */
  save: (id: string) => unknown
  /** Where to go afterwards; back, unless told otherwise. */
  leave?: () => unknown
  saving?: string
  saved?: string
  failed?: string
  /** Milliseconds between the good news and leaving. */
  pause?: number
}

/**
 * A page that makes a record, or changes the one whose id its address names: the form is filled first, a record that
 * hasn't come can't be overwritten, and one save runs at a time. `id` is '' for a new record.
 */
export function useEditPage({ load, problem, save, leave = leavePage, pause = 500, ...texts }: EditPage) {
  const id = ref('')
  const state = ref<PageState>('ready')
  let isOpen = true
  onScopeDispose(() => {
    isOpen = false
  })

  async function reload() {
    state.value = 'loading'
    try {
      state.value = (await load(id.value)) ? 'ready' : 'error'
    } catch (error) {
      console.error('[page]', error)
      state.value = 'error'
    }
  }
  onLoad(query => {
    id.value = query.id ?? ''
    if (id.value) return reload()
  })

  const [submit, isSaving] = useBusy(async () => {
    const { saving = '保存中...', saved = id.value ? '更新成功' : '创建成功', failed = '保存失败，请重试' } = texts
    const wrong = { loading: '正在加载，请稍候', error: '加载失败', ready: problem?.() }[state.value]
    if (wrong) return toast(wrong)
    loading.show(saving, { mask: true })
    try {
      if (!(await save(id.value))) return toast(failed, { duration: 2000 })
    } catch (error) {
      console.error('[page]', error)
      return toast((error instanceof Error && error.message) || failed, { duration: 3000 })
    } finally {
      loading.hide()
    }
    toast(saved, { icon: 'success' })
    await new Promise(done => setTimeout(done, pause))
    if (isOpen) await leave()
  })

  return { id, state, reload, submit, isSaving }
}

import { reactive, ref, shallowRef } from 'vue'
import { changedFields, type Id } from '#core/value'
import { useSave } from '@/marlo/page/busy'
import { useUnsavedSheet } from '@/marlo/page/unsaved'
import { complain, toast } from '@/phone/feedback'

interface SheetForm<Form extends object> {
  blank: Form
  /** What is still wrong with the form, told instead of saving. */
  problem?(form: Form): string | undefined
  /** Both answer what was saved; nothing, when it wasn't. */
  create?(form: Form): Promise<unknown>
  update(changes: Partial<Form> & { id: Id; before: object }): Promise<unknown>
  /** Told after a change; '' where the page shows it anyway. */
  saved?: string
}

/** A small form in a sheet, for a new record or one that is there. What was typed stays until it is saved. */
export function useSheetForm<Form extends object>({
  blank,
  problem,
  create,
  update,
  saved: told = '保存成功',
}: SheetForm<Form>) {
  const names = Object.keys(blank) as (keyof Form)[]
  const isOpen = ref(false)
  const id = ref<Id>('')
  const form = ref<Form>(blank)
  let opened = blank
  const changed = shallowRef<object>()
  // a page and a block on it may have the same number
  useUnsavedSheet(() => form.value as Form, {
    isOpen,
    record: () => changed.value,
    name: names.join(' '),
    resumed: former => (opened = { ...opened, ...former }),
  })

  function open(record?: Form & { id: Id }) {
    changed.value = record
    opened = record ? (Object.fromEntries(names.map(name => [name, record[name]])) as Form) : blank
    form.value = { ...opened }
    id.value = record?.id ?? ''
    isOpen.value = true
  }
  const [save, isSaving] = useSave(form, async () => {
    const filled = { ...form.value } as Form
    const wrong = problem?.(filled)
    if (wrong) return toast(wrong)
    const isNew = !id.value
    // the record may know by now what another device wrote: only what was changed here goes over it
    const changes = { ...changedFields(opened, filled), id: id.value, before: opened }
    const saved = await (isNew ? create?.(filled) : update(changes))
    if (!saved) return complain(isNew ? '创建失败' : '保存失败')
    toast(isNew ? '创建成功' : told, { icon: 'success' })
    isOpen.value = false
  })
  return reactive({ isOpen, id, record: changed, form, open, save, isSaving })
}

import { reactive, ref, shallowRef, toRefs } from 'vue'
import type { CustomDashboard } from '#core/dashboard'
import type { Id } from '#core/value'
import { saveForm } from '@/marlo/offline/forms'
import { copyOf, useUnsaved } from '@/marlo/page/unsaved'
import { useDashboardStore } from '@/marlo/store/dashboard'

type Form = Pick<CustomDashboard, 'name' | 'widgets'>

/** The dashboard on screen: a new one, until it is first saved, or the one that the page's address names. */
export function useDashboardForm(address: Id) {
  const id = ref(address)
  const saved = shallowRef<Form>({ name: '我的仪表板', widgets: [] })
  const form = reactive(copyOf(saved.value))
  const { changes, isTouched, begin, forget } = useUnsaved(() => form)
  /** What the user wrote over, where he goes on with what he had left. */
  let former: object | undefined
  async function beginWith(record: Form) {
    former = undefined
    former = await begin(record)
  }
  if (!address) void begin()

  const reset = () => Object.assign(form, copyOf({ name: saved.value.name, widgets: saved.value.widgets }))

  async function load() {
    if (!id.value || isTouched.value) return true
    const { find, fetchDetail } = useDashboardStore()
    const found = find(id.value) ?? (await fetchDetail(id.value))
    if (!found) return false
    saved.value = found
    reset()
    void beginWith(found) // it asks over the page
    return true
  }
  /** Whether it was. */
  async function save() {
    const { create, update } = useDashboardStore()
    const record = await saveForm(form, () =>
      id.value
        ? update({ ...copyOf(changes.value), id: id.value, before: { ...saved.value, ...former } })
        : create(copyOf(form)),
    )
    if (!record) return false
    id.value = record.id
    saved.value = record
    void beginWith(record)
    return true
  }
  return { ...toRefs(form), saved, isTouched, load, save, reset, forget }
}

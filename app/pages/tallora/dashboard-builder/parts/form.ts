import { computed, ref, shallowRef } from 'vue'
import type { CustomDashboard, DashboardWidget } from '#core/dashboard'
import { changedFields, type Id } from '#core/value'
import { useDashboardStore } from '@/marlo/store/dashboard'

type Form = Pick<CustomDashboard, 'name' | 'widgets'>

/** The dashboard on screen: a new one, until it is first saved, or the one that the page's address names. */
export function useDashboardForm(address: Id) {
  const id = ref(address)
  const name = ref('')
  const widgets = shallowRef<readonly DashboardWidget[]>([])
  const saved = shallowRef<Form>({ name: '我的仪表板', widgets: [] })

  function reset() {
    name.value = saved.value.name
    widgets.value = saved.value.widgets
  }
  reset()

  const changes = computed(() => changedFields(saved.value, { name: name.value, widgets: [...widgets.value] }))
  const isTouched = computed(() => Object.keys(changes.value).length > 0)

  async function load() {
    if (!id.value || isTouched.value) return true
    const { find, fetchDetail } = useDashboardStore()
    const found = find(id.value) ?? (await fetchDetail(id.value))
    if (!found) return false
    saved.value = { name: found.name, widgets: found.widgets }
    reset()
    return true
  }
  /** Whether it was. What is changed meanwhile waits for the next time. */
  async function save() {
    const form = { name: name.value, widgets: [...widgets.value] }
    const { create, update } = useDashboardStore()
    const record = id.value ? await update({ ...changes.value, id: id.value, before: saved.value }) : await create(form)
    if (!record) return false
    id.value = record.id
    saved.value = form
    return true
  }
  return { name, widgets, isTouched, load, save, reset }
}

/*
 * Keeps the task templates and the one last opened, and changes both only after the server has
 * agreed. Lists are replaced, never changed in place, so that the shallow refs notice. Tasks made
 * from a template are handed to `learn`, which lets the owner of the task list take them in.
 */
import { shallowRef } from 'vue'
import { createdId, type Fields, fieldsOf, type Id, isOk, sameId } from '#core/value'
import { TaskTemplateApi } from '@/marlo/api/tallora/taskTemplate'
import { dataFrom, recordFrom, rowsFrom } from './answers'

/** What tasks can be made from; `learn` hears of those that were. */
export function taskTemplates(learn: (task: Fields) => unknown) {
  const templates = shallowRef<Fields[]>([])
  const currentTemplate = shallowRef<Fields | null>(null)

  async function fetchTemplates(query: Fields = {}) {
    const rows = await rowsFrom(TaskTemplateApi.getTemplates(query))
    if (rows) templates.value = rows.map(fieldsOf)
    return rows ? templates.value : []
  }
  async function fetchTemplateDetail(id: Id) {
    const template = await recordFrom(TaskTemplateApi.getTemplate(id))
    if (template) currentTemplate.value = template
    return template
  }
  async function createTemplate(record: Fields) {
    const made = await dataFrom(TaskTemplateApi.createTemplate(record))
    if (!made) return null
    const id = createdId(made)
    // The detail is read again to get the template as the server has it; if that fails, the sent
    // fields with the new id stand in. A successful read also makes it the current template.
    const template = (await fetchTemplateDetail(id)) ?? { ...record, id }
    templates.value = [template, ...templates.value]
    return template
  }
  async function updateTemplate(record: Fields) {
    if (!isOk(await TaskTemplateApi.updateTemplate(record))) return false
    // Only the fields in `record` are overwritten, and the rest of the template stays. The same
    // change goes to the current template if it is the one meant; `&&=` leaves null as it is.
    const changed = (template: Fields) => (sameId(template.id, record.id) ? { ...template, ...record } : template)
    templates.value = templates.value.map(changed)
    currentTemplate.value &&= changed(currentTemplate.value)
    return true
  }
  async function deleteTemplate(id: Id) {
    if (!isOk(await TaskTemplateApi.deleteTemplate(id))) return false
    templates.value = templates.value.filter(template => !sameId(template.id, id))
    if (sameId(currentTemplate.value?.id, id)) currentTemplate.value = null
    return true
  }
  async function applyTemplate(templateId: Id, data: Fields = {}) {
    const made = await dataFrom(TaskTemplateApi.applyTemplate(templateId, data))
    // The reply may be one task or several; either way each is learnt, and the caller gets the
    // reply as it came.
    const tasks = Array.isArray(made) ? made : made ? [made] : []
    tasks.map(fieldsOf).forEach(learn)
    return made
  }

  return {
    templates,
    currentTemplate,
    fetchTemplates,
    fetchTemplateDetail,
    createTemplate,
    updateTemplate,
    deleteTemplate,
    applyTemplate,
  }
}

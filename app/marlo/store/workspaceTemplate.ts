// No page shows this yet: kinds of space that several people share. They live on this device alone.
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { type Envelope, type Fields, type Id, isOk, rowsOf, sameId } from '#core/value'
import { normalizeWorkspaceTemplate, type WorkspaceTemplate } from '#core/workspaceTemplate'
import { WorkspaceTemplateApi } from '@/marlo/api/tallora/workspaceTemplate'
import { dataFrom } from './answers'

type Query = Parameters<typeof WorkspaceTemplateApi.getTemplateList>[0]
type Category = Awaited<ReturnType<typeof WorkspaceTemplateApi.getTemplateCategories>>['data'][number]

export const useWorkspaceTemplateStore = defineStore('workspaceTemplate', () => {
  // Shallow, so it is replaced as a whole and not changed in place.
  const templateList = shallowRef<readonly WorkspaceTemplate[]>([])
  const categoryList = shallowRef<readonly Category[]>([])
  const find = (id: Id) => templateList.value.find(template => sameId(template.id, id))
  // The comparison with `false` is deliberate: an unknown template gives `undefined` and so can't
  // be edited, which a plain `!` would turn round.
  const canEditTemplate = (id: Id) => find(id)?.isSystem === false

  // The query of the latest fetch, kept so that writes can read the same selection again.
  let asked: Query = {}
  async function fetchTemplateList(query: Query = {}) {
    asked = query
    const templates = rowsOf(await dataFrom(WorkspaceTemplateApi.getTemplateList(query)))
    // A reply is stored only while its own query object is still the latest. A call that was
    // overtaken returns the list as it stands, not the one it had asked for.
    if (asked === query) templateList.value = templates.map(normalizeWorkspaceTemplate)
    return templateList.value
  }
  async function fetchTemplateCategories() {
    // A fetch that brings nothing empties the categories and does not leave the old ones.
    categoryList.value = (await dataFrom(WorkspaceTemplateApi.getTemplateCategories())) ?? []
    return categoryList.value
  }
  // Goes to the caller only, and the entry in templateList stays as it is.
  async function fetchTemplateDetail(id: Id) {
    const template = await dataFrom(WorkspaceTemplateApi.getTemplateDetail(id))
    return template && normalizeWorkspaceTemplate(template)
  }
  // Asks without a query, so a narrower selection is given up, and later writes read the full list
  // too. Both requests run side by side.
  async function refreshTemplateList() {
    await Promise.all([fetchTemplateList(), fetchTemplateCategories()])
    return templateList.value
  }
  /** What it made or changed; null, where it was refused. */
  async function refreshAfter(reply: Promise<Envelope<Fields | null>>) {
    const record = await dataFrom(reply)
    // Read with the latest query, and waited for, so that the list is up to date when the caller
    // gets the record.
    if (record) await fetchTemplateList(asked)
    return record
  }
  // Shapes the reply itself, so the caller gets the template even if the current query leaves it
  // out of the list. A refusal stays `null`.
  async function saved(reply: Promise<Envelope<Fields | null>>) {
    const template = await refreshAfter(reply)
    return template && normalizeWorkspaceTemplate(template)
  }
  async function deleteCustomTemplate(id: Id) {
    // Judged by whether the reply is a success and not by its data, so a deletion needs no record
    // in the answer.
    const isDone = isOk(await WorkspaceTemplateApi.deleteCustomTemplate(id))
    if (isDone) await fetchTemplateList(asked)
    return isDone
  }

  return {
    templateList,
    categoryList,
    systemTemplates: computed(() => templateList.value.filter(({ isSystem }) => isSystem)),
    customTemplates: computed(() => templateList.value.filter(({ isSystem }) => !isSystem)),
    popularTemplates: computed(() => [...templateList.value].sort((a, b) => b.usageCount - a.usageCount).slice(0, 5)),
    // Turns a missing template into `null`, while `find` itself gives `undefined`.
    getTemplateById: (id: Id) => find(id) ?? null,
    getTemplatesByCategory: (name: string) => templateList.value.filter(({ category }) => category === name),
    canEditTemplate,
    canDeleteTemplate: canEditTemplate,
    fetchTemplateList,
    fetchTemplateCategories,
    fetchTemplateDetail,
    refreshTemplateList,
    // Passed on as it came, with nothing stored, so each call asks anew.
    fetchTemplateStats: (id: Id) => dataFrom(WorkspaceTemplateApi.getTemplateStats(id)),
    createCustomTemplate: (template: Fields) => saved(WorkspaceTemplateApi.createCustomTemplate(template)),
    updateCustomTemplate: (template: Fields) => saved(WorkspaceTemplateApi.updateCustomTemplate(template)),
    // Without a name the API chooses one. The copy then appears in the list through the same
    // refresh as a new template.
    duplicateTemplate: (id: Id, name?: string) => saved(WorkspaceTemplateApi.duplicateTemplate(id, name)),
    deleteCustomTemplate,
    // Uses refreshAfter and not `saved`, because the record is a space and must not be shaped as a
    // template. The list is still read again, since the use has changed the template's count and
    // with it the order of popularTemplates.
    createWorkspaceFromTemplate: (id: Id, workspace: Fields) =>
      refreshAfter(WorkspaceTemplateApi.createWorkspaceFromTemplate(id, workspace)),
  }
})

export default useWorkspaceTemplateStore

/*
 * Keeps the smart templates, filters and ranks them, and makes records out of them. Unlike stores
 * built on `offlineRecords`, it writes through `onlineRecords`, so a change needs an answer from
 * the server. A copy of the list is set going when the store is made, and a detail waits for it.
 * Applying a template writes records of other kinds, which are then refreshed through `kinds`.
 * Searches, recommendations and pages are returned to the caller and leave the store's own list
 * alone.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { isOwn } from '#core/rights'
import {
  buildSmartTemplatePayload,
  findTemplates,
  type LessonTime,
  normalizeSmartTemplate,
  type SmartTemplate,
  type TemplateOrder,
  templateStats,
  templateTypes,
} from '#core/smartTemplate'
import { type Fields, fieldsOf, type Id, idOf, isOk, toNumber } from '#core/value'
import { SmartTemplateApi } from '@/marlo/api/tallora/smartTemplate'
import { rememberList } from '@/marlo/offline/copies'
import { kinds } from '@/marlo/offline/kinds'
import { dataFrom, rowsFrom } from './answers'
import { ofKind } from './kind-of-record'
import { onlineRecords } from './records'

/** Those with most of a figure, ten at most. */
const best = (templates: readonly SmartTemplate[], figure: 'usageCount' | 'averageRating') =>
  [...templates].sort((a, b) => b[figure] - a[figure]).slice(0, 10)

/** The user's own templates, those that came with the server, and what others made public. */
export const useSmartTemplateStore = defineStore('smartTemplate', () => {
  const all = onlineRecords<SmartTemplate>({
    dataType: 'smartTemplate',
    calls: SmartTemplateApi,
    payload: buildSmartTemplatePayload,
    normalize: record => ofKind('smartTemplate', normalizeSmartTemplate(record)),
  })
  const templates = all.list
  // A promise, started once with the store; `loadFromCache` hands out the same one and reads
  // nothing a second time.
  const copy = rememberList('tallora-smart-template-cache', all)
  /** Where its page is opened by its address, the server may answer before the copy is read. */
  async function fetchTemplateDetail(id: Id) {
    // Waiting keeps a late copy from being laid over the newer answer. A copy that can't be read
    // counts as none and doesn't stop the fetch.
    await copy.catch(() => false)
    return all.fetchDetail(id)
  }

  const filter = ref('all')
  const sortBy = ref<TemplateOrder>('createTime')
  const searchKeyword = ref('')
  // Worked out anew when the templates, the filter, the order or the keyword change; no call is
  // made for it.
  const filteredTemplates = computed(() =>
    findTemplates(templates.value, {
      category: filter.value,
      sortBy: sortBy.value,
      keyword: searchKeyword.value,
      withTags: true,
    }),
  )

  /** Makes a record of it; null, where the server didn't. */
  async function applyTemplate(id: Id, values: Record<string, string>, lesson?: LessonTime) {
    // Without a lesson both are undefined and go to the server as empty strings.
    const { weekDay, startTime } = lesson ?? {}
    const reply = await SmartTemplateApi.applyTemplate(id, weekDay ?? '', startTime ?? '', values)
    const made = isOk(reply) ? fieldsOf(reply.data) : {}
    const type = templateTypes.find(({ value }) => value === made.type)
    // A reply that is accepted but names an unknown type or no id also ends here, before anything
    // is refreshed.
    if (!type || !made.id) return null
    // the rules that it set off may have written anything
    const changed = made.rulesRun ? [...kinds.values()] : [kinds.get(type.kind)]
    // Without rules only the kind of the new record is refreshed, otherwise each registered one.
    // Nobody waits for it, so the new record may not be in its store yet when this returns. A kind
    // that isn't registered is passed over.
    for (const kind of changed) void kind?.refresh()
    // The template is read again as well, silently and without delaying the answer.
    void all.fetchDetail(id, { silent: true })
    return { id: idOf(made.id), type: type.value }
  }
  async function rateTemplate(id: Id, rating: number) {
    const isDone = isOk(await SmartTemplateApi.rateTemplate(id, rating))
    // The rating isn't reckoned here: the template is read back, and the caller hears of success
    // only after that. If the reading fails, the rating still counts as done.
    if (isDone) await all.fetchDetail(id, { silent: true })
    return isDone
  }

  // No rows at all become an empty list, so callers can't tell a failed question from one that
  // found nothing.
  const listed = async (answer: Parameters<typeof rowsFrom>[0]) =>
    ((await rowsFrom(answer)) ?? []).map(normalizeSmartTemplate)
  async function fetchTemplatePage(query: Fields) {
    const page = await dataFrom(SmartTemplateApi.getTemplatePage(query))
    // `readAll` expects a whole reply, so the page's data is wrapped in a successful one. It only
    // cleans the rows; `templates` stays as it was.
    return { list: all.readAll({ code: 0, msg: '', data: page }), total: toNumber(fieldsOf(page).total) }
  }

  return {
    templates,
    selectedTemplate: all.current,
    loading: all.loading,
    findTemplate: all.find,
    filter,
    sortBy,
    searchKeyword,
    filteredTemplates,
    systemTemplates: computed(() => templates.value.filter(({ isSystem }) => isSystem)),
    userTemplates: computed(() => templates.value.filter(isOwn)),
    // A function, as it needs an argument: it searches at each call, where the computed lists
    // beside it are kept until the templates change.
    templatesByCategory: (category: string) => findTemplates(templates.value, { category }),
    templatesByType: (type: string) => findTemplates(templates.value, { type }),
    popularTemplates: computed(() => best(templates.value, 'usageCount')),
    topRatedTemplates: computed(() =>
      best(
        templates.value.filter(({ ratingCount }) => ratingCount),
        'averageRating',
      ),
    ),
    templateStats: computed(() => templateStats(templates.value)),

    loadFromCache: () => copy,
    fetchTemplates: all.fetchList,
    openTemplates: all.openList,
    fetchTemplateDetail,
    createTemplate: all.create,
    updateTemplate: all.update,
    deleteTemplate: all.remove,
    applyTemplate,
    rateTemplate,

    fetchTemplatePage,
    fetchTemplatesByType: (type: string) => listed(SmartTemplateApi.getTemplatesByType(type)),
    fetchTemplatesByCategory: (category: string) => listed(SmartTemplateApi.getTemplatesByCategory(category)),
    fetchPublicTemplates: () => listed(SmartTemplateApi.getPublicTemplates()),
    fetchPublicTemplatesByCategory: (category: string) =>
      listed(SmartTemplateApi.getPublicTemplatesByCategory(category)),
    fetchSystemTemplates: () => listed(SmartTemplateApi.getSystemTemplates()),
    searchTemplates: (keyword: string) => listed(SmartTemplateApi.searchTemplates(keyword)),
    searchPublicTemplates: (keyword: string) => listed(SmartTemplateApi.searchPublicTemplates(keyword)),
    fetchRecommendations: () => listed(SmartTemplateApi.getRecommendations()),
    fetchRecommendationsByType: (type: string) => listed(SmartTemplateApi.getRecommendationsByType(type)),
    fetchRecommendationsByCategory: (category: string) =>
      listed(SmartTemplateApi.getRecommendationsByCategory(category)),
    // The server picks these from all it has, whereas `popularTemplates` ranks only what is loaded
    // here.
    fetchPopularTemplates: (limit = 10) => listed(SmartTemplateApi.getPopularTemplates(limit)),
    fetchStarterTemplates: () => listed(SmartTemplateApi.getStarterTemplates()),
  }
})

export default useSmartTemplateStore

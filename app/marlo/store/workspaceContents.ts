/*
 * Builds the state and calls for databases, their properties and views, content templates and the
 * log of activities, and returns them as one flat object to be spread into a store. The first four
 * are sets of online records that share one pattern, and lookups by parent filter their loaded
 * lists. The activities are kept by hand in a single list for all spaces, which is changed only
 * after the server has agreed. Each call makes new state, so two callers would not share their
 * lists.
 */
import { computed, shallowRef } from 'vue'
import { createdId, type Fields, type Id, isOk, rowsOf, sameId } from '#core/value'
import {
  type ContentTemplate,
  type DatabaseProperty,
  type DatabaseView,
  normalizeContentTemplate,
  normalizeDatabaseProperty,
  normalizeDatabaseView,
  normalizeWorkspaceActivity,
  normalizeWorkspaceDatabase,
  type WorkspaceActivity,
  type WorkspaceDatabase,
} from '#core/workspaceContents'
import { ActivityApi, ContentTemplateApi, DatabaseApi, PropertyApi, ViewApi } from '@/marlo/api/tallora/workspace'
import { rowsFrom } from './answers'
import { onlineRecords } from './records'

/**
 * These records are sent just as they are, while `normalize` shapes what comes back.
 */
const payload = (record: Fields) => record

/** What spaces hold beside pages and blocks: written online, and shown by no page yet. */
export function workspaceContents() {
  const databases = onlineRecords<WorkspaceDatabase>({
    dataType: 'pageDatabase',
    calls: DatabaseApi,
    payload,
    normalize: normalizeWorkspaceDatabase,
  })
  const properties = onlineRecords<DatabaseProperty>({
    dataType: 'databaseProperty',
    calls: PropertyApi,
    payload,
    normalize: normalizeDatabaseProperty,
  })
  const views = onlineRecords<DatabaseView>({
    dataType: 'databaseView',
    calls: ViewApi,
    payload,
    normalize: normalizeDatabaseView,
  })
  const templates = onlineRecords<ContentTemplate>({
    dataType: 'contentTemplate',
    calls: ContentTemplateApi,
    payload,
    normalize: normalizeContentTemplate,
  })

  const viewsByDatabase = (id: Id) => views.list.value.filter(({ databaseId }) => sameId(databaseId, id))
  /** A database has one. */
  async function setDefaultView(id: Id) {
    // The view must be in the loaded list, since its database is read from there. An unknown view
    // answers `false` and sends nothing.
    const databaseId = views.find(id)?.databaseId
    if (databaseId === undefined || !isOk(await ViewApi.setDefault(id))) return false
    // Goes through the known views of that database so that the old default loses its mark. With
    // views 1, 2 and 3 and 1 as the default, choosing 2 leaves 1 and 3 unmarked.
    for (const view of viewsByDatabase(databaseId)) views.amend(view.id, { isDefault: sameId(view.id, id) })
    return true
  }

  // The templates go to the caller and not into templateList, so templatesByCategory and
  // publicTemplates don't see them. A reply without rows gives an empty list.
  const templatesFrom = async (reply: ReturnType<typeof ContentTemplateApi.system>) =>
    ((await rowsFrom(reply)) ?? []).map(normalizeContentTemplate)
  /** How often it was used, and how it is rated, only the server knows. */
  async function told(id: Id, reply: ReturnType<typeof ContentTemplateApi.system>) {
    const isDone = isOk(await reply)
    // Waits for the new detail before it answers. The answer itself tells only whether the use or
    // the rating was accepted.
    if (isDone) await templates.fetchDetail(id)
    return isDone
  }

  const activityList = shallowRef<readonly WorkspaceActivity[]>([])
  // What stays when one space is read anew or cleared. It makes a new array, as the shallow ref
  // needs one to notice the change.
  const withoutSpace = (id: Id) => activityList.value.filter(({ workspaceId }) => !sameId(workspaceId, id))
  // Replaces the entries of one space and keeps those of the others. With A1 of space 1 and B1 of
  // space 2 in the list, reading space 1 as A2, A1 gives A2, A1, B1.
  async function fetchActivityList(workspaceId: Id) {
    const reply = await ActivityApi.list(workspaceId)
    // A failure looks like an empty space to the caller, but the entries already in the list stay.
    if (!isOk(reply)) return []
    const activities = rowsOf(reply.data).map(normalizeWorkspaceActivity)
    activityList.value = [...activities, ...withoutSpace(workspaceId)]
    return activities
  }
  async function addActivity(activity: Fields) {
    const reply = await ActivityApi.create(activity)
    if (!isOk(reply)) return null
    const createTime = new Date().toISOString()
    // The order of the parts matters: a time in `activity` replaces the one set here, while the id
    // from the server replaces any in `activity`.
    const added = normalizeWorkspaceActivity({ createTime, ...activity, id: createdId(reply.data) })
    activityList.value = [added, ...activityList.value]
    return added
  }
  async function clearActivities(workspaceId: Id) {
    const isDone = isOk(await ActivityApi.clear(workspaceId))
    // Filtered after the reply, so entries of other spaces added in the meantime are kept.
    if (isDone) activityList.value = withoutSpace(workspaceId)
    return isDone
  }

  return {
    databaseList: databases.list,
    currentDatabase: databases.current,
    // Covers only the databases already loaded: fetchDatabaseListByPage has to bring them first.
    databasesByPage: (id: Id) => databases.list.value.filter(({ pageId }) => sameId(pageId, id)),
    fetchDatabaseListByPage: (pageId: Id) => databases.fetchList({ pageId }),
    fetchDatabaseDetail: databases.fetchDetail,
    createDatabase: databases.create,
    updateDatabase: databases.update,
    deleteDatabase: databases.remove,

    propertyList: properties.list,
    propertiesByDatabase: (id: Id) => properties.list.value.filter(({ databaseId }) => sameId(databaseId, id)),
    fetchPropertyListByDatabase: (databaseId: Id) => properties.fetchList({ databaseId }),
    fetchPropertyDetail: properties.fetchDetail,
    createProperty: properties.create,
    updateProperty: properties.update,
    deleteProperty: properties.remove,

    viewList: views.list,
    currentView: views.current,
    viewsByDatabase,
    // Gives `undefined` while the views aren't loaded or none is marked.
    defaultView: (id: Id) => viewsByDatabase(id).find(({ isDefault }) => isDefault),
    fetchViewListByDatabase: (databaseId: Id) => views.fetchList({ databaseId }),
    fetchViewDetail: views.fetchDetail,
    createView: views.create,
    updateView: views.update,
    deleteView: views.remove,
    setDefaultView,

    templateList: templates.list,
    templatesByCategory: (name: string) => templates.list.value.filter(({ category }) => category === name),
    publicTemplates: computed(() => templates.list.value.filter(({ isPublic }) => isPublic)),
    // Wrapped so that an argument from the caller, such as a click event, isn't taken for a
    // filter.
    fetchUserTemplateList: () => templates.fetchList(),
    fetchSystemTemplateList: () => templatesFrom(ContentTemplateApi.system()),
    fetchPublicTemplateList: () => templatesFrom(ContentTemplateApi.public()),
    fetchTemplateListByCategory: (category: string) => templatesFrom(ContentTemplateApi.byCategory(category)),
    fetchTemplateDetail: templates.fetchDetail,
    createTemplate: templates.create,
    updateTemplate: templates.update,
    deleteTemplate: templates.remove,
    // The request starts before `told` runs, which only waits for its reply. The same goes for the
    // rating.
    incrementTemplateUsage: (id: Id) => told(id, ContentTemplateApi.use(id)),
    rateTemplate: (id: Id, rating: number) => told(id, ContentTemplateApi.rate(id, rating)),

    activityList,
    activitiesByWorkspace: (id: Id) => activityList.value.filter(({ workspaceId }) => sameId(workspaceId, id)),
    // Takes the front of the list and does not sort by time. Entries just added stand first, then
    // those of the space read last.
    recentActivities: (limit = 20) => activityList.value.slice(0, limit),
    activitiesByType: (type: string) => activityList.value.filter(({ actionType }) => actionType === type),
    // Type and id must both match, as records of different types may have the same id.
    activitiesByTarget: (type: string, id: Id) =>
      activityList.value.filter(({ targetType, targetId }) => targetType === type && sameId(targetId, id)),
    fetchActivityList,
    addActivity,
    clearActivities,
  }
}

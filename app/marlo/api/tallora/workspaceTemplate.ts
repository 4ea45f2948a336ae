// No page uses these calls yet.
import type { Fields, Id } from '#core/value'
import { sameId, toNumber } from '#core/value'
import { answer, deviceList, refuse, timeId } from '../device'

/**
 * `features`, `permissions` and `maxMembers` are copied into a workspace made from a template.
 * `isSystem` is what keeps these entries from being edited or deleted.
 */
export const systemWorkspaceTemplates = [
  {
    id: 'couple',
    name: '情侣模板',
    description: '适合情侣共享任务和日历',
    icon: '❤️',
    category: 'couple',
    features: ['共享任务', '共享日历', '纪念日提醒'],
    permissions: ['owner', 'member'],
    maxMembers: 2,
    isSystem: true,
  },
  {
    id: 'family',
    name: '家庭模板',
    description: '适合家庭成员共享生活管理',
    icon: '👨‍👩‍👧‍👦',
    category: 'family',
    features: ['共享任务', '共享日历', '记账', '目标追踪'],
    permissions: ['owner', 'admin', 'member', 'viewer'],
    maxMembers: 20,
    isSystem: true,
  },
  {
    id: 'study',
    name: '学习小组模板',
    description: '适合学习小组共享学习计划',
    icon: '📚',
    category: 'study',
    features: ['共享任务', '共享日历', '目标追踪'],
    permissions: ['owner', 'admin', 'member'],
    maxMembers: 10,
    isSystem: true,
  },
  {
    id: 'team',
    name: '团队模板',
    description: '适合小团队协作办公',
    icon: '👥',
    category: 'team',
    features: ['共享任务', '共享日历', '项目追踪', '活动记录'],
    permissions: ['owner', 'admin', 'member', 'viewer'],
    maxMembers: 50,
    isSystem: true,
  },
]

const templates = deviceList('tallora_workspace_templates', '保存工作空间模板数据失败', systemWorkspaceTemplates)

const find = (list: Fields[], id: unknown) => list.find(template => sameId(template.id, id))
const absent = () => refuse('模板不存在')

/**
 * The prefix keeps new ids apart from the plain words of the built-in templates. `isSystem: false`
 * after the spread lets even a copy of a built-in template be edited.
 */
function add(fields: Fields) {
  const now = new Date().toISOString()
  const template = { ...fields, id: `custom_${timeId()}`, isSystem: false, createTime: now, updateTime: now }
  return templates.keep([...templates.read(), template], template, 200)
}

/** The kinds of shared space that a workspace can start from. */
export const WorkspaceTemplateApi = {
  // Leaving out `isSystem` lists both kinds, while `false` asks for the custom ones alone. An
  // empty category sets no limit.
  getTemplateList: ({ isSystem, category }: { isSystem?: boolean | undefined; category?: string | undefined } = {}) =>
    answer(
      templates
        .read()
        .filter(
          template =>
            (isSystem === undefined || template.isSystem === isSystem) && (!category || template.category === category),
        ),
      100,
    ),
  getTemplateDetail: (id: Id) => answer(find(templates.read(), id) ?? null, 100),
  // What is written is the template list, with the raised usage count; the new workspace is only
  // handed back. The template's rules come after the spread, so they win over those in
  // `workspace`. Built-in templates are counted too, though they can't be edited.
  createWorkspaceFromTemplate(templateId: Id, workspace: Fields) {
    const list = templates.read()
    const template = find(list, templateId)
    if (!template) return absent()
    const { id, name, category, features, permissions, maxMembers } = template
    const now = new Date().toISOString()
    Object.assign(template, { usageCount: toNumber(template.usageCount) + 1, lastUsed: now })
    const made = {
      ...workspace,
      id: timeId(),
      templateId: id,
      templateName: name,
      category,
      features,
      permissions,
      maxMembers,
      ownerId: workspace.ownerId || 1,
      memberCount: 1,
      status: 1,
      createTime: now,
      updateTime: now,
    }
    return templates.keep(list, made, 200)
  },
  createCustomTemplate: add,
  // Merges only the keys given. The last object holds the id and the custom mark fixed, whatever
  // `fields` says.
  updateCustomTemplate(fields: Fields) {
    const list = templates.read()
    const template = find(list, fields.id)
    if (!template) return absent()
    if (template.isSystem) return refuse('系统模板不能修改')
    Object.assign(template, fields, { id: template.id, isSystem: false, updateTime: new Date().toISOString() })
    return templates.keep(list, template)
  },
  deleteCustomTemplate(id: Id) {
    const list = templates.read()
    const template = find(list, id)
    if (!template) return absent()
    if (template.isSystem) return refuse('系统模板不能删除')
    return templates.keep(
      list.filter(each => each !== template),
      null,
    )
  },
  // Reads the built-in constant and not the stored list, so categories of custom templates don't
  // show up. The label loses its ending: `情侣模板` becomes `情侣`.
  getTemplateCategories: () =>
    answer(
      systemWorkspaceTemplates.map(({ category, name, icon }) => ({
        value: category,
        label: name.replace(/模板$/, ''),
        icon,
      })),
      100,
    ),
  // `add` gives the copy its own id and times, but the usage would come along with the spread, so
  // it is reset here. Without a name, `家庭模板` becomes `家庭模板 (副本)`.
  duplicateTemplate(id: Id, name?: string) {
    const template = find(templates.read(), id)
    return template
      ? add({ ...template, name: name || `${template.name} (副本)`, usageCount: 0, lastUsed: null })
      : absent()
  },
  // An unknown id isn't refused: the empty object stands in, and `lastUsed` is `null`, just as for
  // a template never used.
  getTemplateStats(templateId: Id) {
    const { usageCount, lastUsed = null } = find(templates.read(), templateId) ?? {}
    return answer({ templateId, usageCount: toNumber(usageCount), lastUsed }, 100)
  },
}

export default WorkspaceTemplateApi

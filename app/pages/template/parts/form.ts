// What the form of a template shows, and the template that it makes.
import {
  contentOf,
  type SmartTemplate,
  type TemplateType,
  targetOf,
  templateTypes,
  variablesIn,
  variablesOf,
} from '#core/smartTemplate'
import { type Fields, lookUp, parseJson, textOf, toInteger } from '#core/value'

interface ContentField {
  name: 'title' | 'description' | 'content' | 'location'
  label: string
  hint: string
  /** Characters of a long one. */
  max?: number
}
/** The texts of each type, as they are asked for. */
const texts: Record<TemplateType, ContentField[]> = {
  TASK: [
    { name: 'title', label: '任务标题', hint: '任务标题，如：完成{{project_name}}的{{task_type}}' },
    { name: 'description', label: '任务描述', hint: '任务描述，可使用变量', max: 500 },
  ],
  GOAL: [
    { name: 'title', label: '目标名称', hint: '目标名称，如：{{goal_name}}' },
    { name: 'description', label: '目标描述', hint: '目标描述，可使用变量', max: 500 },
  ],
  DIARY: [
    {
      name: 'content',
      label: '日记模板',
      hint: '日记内容模板，可使用变量\n例如：今天是{{date}}，我的心情是{{mood}}。',
      max: 5000,
    },
  ],
  SCHEDULE: [
    { name: 'title', label: '日程标题', hint: '日程标题，如：{{course_name}}' },
    { name: 'location', label: '地点', hint: '地点，如：{{location}}' },
    { name: 'description', label: '备注', hint: '备注，可使用变量', max: 500 },
  ],
  MEMO: [
    { name: 'title', label: '备忘标题', hint: '备忘标题' },
    { name: 'content', label: '备忘内容', hint: '备忘内容，可使用变量', max: 1000 },
  ],
}
/** None for a type that a newer app has made: its content is edited as it stands. */
export const textsOf = (type: string) => lookUp<ContentField[]>(texts, type)

export const signs = [...'📋🎯📔📅📝💼🏠💰🏃📚🎨🔧']
export const types = templateTypes.map(({ value, text, icon }) => ({ value: value as string, text, icon }))

export function formOf(template: SmartTemplate) {
  const { name, description, templateType, category, isPublic, icon, templateData } = template
  const { title, description: about, content, location, targetCount, priority } = contentOf(template)
  return {
    name,
    description,
    templateType,
    category,
    isPublic,
    icon,
    content: {
      title: textOf(title),
      description: textOf(about),
      content: textOf(content),
      location: textOf(location),
      targetCount: textOf(targetCount) || '30',
      priority: toInteger(priority) || 1,
      raw: templateData,
    },
    variables: [...variablesOf(template)].map(([name, defaultValue]) => ({ name, defaultValue })),
  }
}
export type TemplateForm = ReturnType<typeof formOf>

function recordOf({ templateType: type, content }: Pick<TemplateForm, 'templateType' | 'content'>): Fields {
  const said = Object.fromEntries((textsOf(type) ?? []).map(({ name }) => [name, content[name]]))
  if (type === 'TASK') return { ...said, priority: content.priority }
  return type === 'GOAL' ? { ...said, targetCount: targetOf(content.targetCount) } : said
}
export const dataOf = (form: Pick<TemplateForm, 'templateType' | 'content'>) =>
  textsOf(form.templateType) ? JSON.stringify(recordOf(form)) : form.content.raw

/** Of two rows with the same name the later one counts. */
export const variablesText = ({ variables }: Pick<TemplateForm, 'variables'>) =>
  JSON.stringify(
    Object.fromEntries(
      variables.filter(({ name }) => name.trim()).map(({ name, defaultValue }) => [name.trim(), defaultValue]),
    ),
  )

/** The template that was written over. Whoever goes on with what he had left had some of it before him as the form has it. */
export function formerOf(before: unknown): Fields {
  const { content, variables, ...record } = before as Fields & TemplateForm
  return {
    ...record,
    ...(content && { templateData: dataOf({ ...record, content }) }),
    variables: Array.isArray(variables) ? variablesText({ variables }) : variables,
  }
}

export const namesIn = (form: TemplateForm) => variablesIn(recordOf(form))

/** Each name in the texts has a row, which goes when its name does, unless something was written in it. */
export function rowsOf({ variables }: TemplateForm, names: readonly string[], before: readonly string[]) {
  const isOver = ({ name, defaultValue }: TemplateForm['variables'][number]) =>
    before.includes(name) && !defaultValue && !names.includes(name)
  const rows = variables.filter(row => !isOver(row))
  const added = names.filter(name => !rows.some(row => row.name.trim() === name))
  return [...rows, ...added.map(name => ({ name, defaultValue: '' }))]
}

export function problemOf(form: TemplateForm) {
  if (!form.name.trim()) return '请输入模板名称'
  return parseJson(dataOf(form)) ? undefined : '模板数据格式错误'
}

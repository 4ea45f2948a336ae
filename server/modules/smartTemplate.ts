/*
 * Keeps templates for tasks, goals, diary entries, schedules and memos, and makes records from
 * them. The server's own templates belong to the house, people's belong to their makers, and
 * public ones can be read by others. Applying one fills its placeholders, stores the record
 * through its kind's own field checks, counts the use and then runs the automation rules. Uses and
 * ratings are kept as one value per person and template, from which the lists get their figures
 * and `favourites` its order.
 */
import {
  type LessonTime,
  longestValue,
  recordFrom,
  templateCategories,
  templateTexts,
  templateTypes,
} from '#core/smartTemplate'
import { type Fields, isRecord, parseJson } from '#core/value'
import { sql } from '../database'
import { Field, flag, id, limited, list, oneOf, text, time, whole, within } from '../fields'
import { kinds } from '../kinds'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { everybody, votes } from '../sharing'
import { runRules } from './automationRule'

/** A record or, where that will do, a list. */
const json = (limit: Parameters<typeof limited>[0], mayBeList = false) =>
  new Field<string>(
    'TEXT',
    (value, zone) => {
      // The text is kept just as it was sent and parsed only to see its shape; `undefined` says
      // that the shape is wrong.
      const sent = limited(limit).read(value, zone)
      const said = parseJson(sent)
      return isRecord(said) || (mayBeList && Array.isArray(said)) ? sent : undefined
    },
    '{}',
  ).named(limit.name).json.byHand

/** They were written on this day: what people make stands before them. */
const createTime = '2027-01-01T00:00:00'
/**
 * `content` is stored as `templateData` and a missing `variables` as '{}'. Changes here reach only
 * houses that have no templates yet, since `makeFirst` does nothing for the others.
 */
const system = [
  {
    name: '项目任务',
    description: '给项目加一个任务',
    templateType: 'TASK',
    category: 'PROJECT',
    icon: '💼',
    content: { title: '{{项目名}}：{{任务}}', description: '{{notes}}', priority: 2 },
    tags: ['工作'],
  },
  {
    name: '每周回顾',
    description: '提醒自己回顾这一周',
    templateType: 'TASK',
    category: 'WEEKLY',
    icon: '📋',
    content: { title: '{{year}}年{{week}}回顾', description: '完成了什么？下周先做什么？', priority: 2 },
    tags: ['回顾'],
  },
  {
    name: '坚持30天',
    description: '把想养成的事坚持30天',
    templateType: 'GOAL',
    category: 'HEALTH',
    icon: '🏃',
    content: { title: '{{想坚持的事}} 30天', description: '从 {{date}} 开始，每天一次。', targetCount: 30 },
    variables: { 想坚持的事: '运动' },
    tags: ['健康'],
  },
  {
    name: '每日小结',
    description: '用三句话记下今天',
    templateType: 'DIARY',
    category: 'DAILY',
    icon: '📔',
    content: { content: '今天最开心的事：{{开心的事}}\n\n今天学到的：{{学到的}}\n\n明天想做的：{{明天的事}}' },
    tags: ['日记'],
  },
  {
    name: '每周会议',
    description: '把会议放进日程',
    templateType: 'SCHEDULE',
    category: 'WORK',
    icon: '📅',
    content: { title: '{{会议主题}}', location: '{{location}}', description: '' },
    variables: { 会议主题: '周会', location: '会议室' },
    tags: ['工作'],
  },
  {
    name: '购物清单',
    description: '出门前列好要买的东西',
    templateType: 'MEMO',
    category: 'PERSONAL',
    icon: '📝',
    content: { title: '{{date}} 购物清单', content: '要买：{{要买的东西}}\n预算：{{预算}} 元' },
    variables: { 预算: '200' },
    tags: ['生活'],
  },
] as const

/**
 * `part` fixes `isPublic` and `isSystem` for some routes, so both have to stay among the filters.
 */
const templates = records(
  'smartTemplate',
  {
    name: limited(templateTexts.name).required,
    description: limited(templateTexts.description),
    templateType: oneOf(...templateTypes.map(({ value }) => value)).named('模板类型'),
    category: oneOf(...templateCategories.map(({ value }) => value)).named('模板分类'),
    templateData: json(templateTexts.templateData),
    variables: json(templateTexts.variables, true),
    isPublic: flag,
    icon: text(50).named('图标'),
    /** It came with the server. */
    isSystem: flag.locked,
    tags: list(text(20), 10).locked,
  },
  {
    backup: '智能模板',
    most: 500,
    filters: ['templateType', 'category', 'isPublic', 'isSystem'],
    search: { keyword: ['name', 'description', 'tags'] },
    shared: {
      with: everybody('isPublic'),
      maker: ['name', 'description', 'templateType', 'category', 'templateData', 'variables', 'isPublic', 'icon'],
      details: ['templateData', 'variables'],
      // `ratings` and `uses` are set further down, so this must not be called while the module is
      // still loading.
      tells: (reader, template) => figuresOf(reader, template),
    },
    // Fills a house that has no template at all. The list is gone through backwards, so its first
    // entry is created last and stands before the others wherever the newest id comes first.
    makeFirst(user) {
      const house = houseOf(user)
      if (templates.first(house)) return
      for (const { content, tags, ...template } of [...system].reverse())
        templates.create(house, {
          ...template,
          createTime,
          templateData: JSON.stringify(content),
          variables: JSON.stringify('variables' in template ? template.variables : {}),
          isSystem: true,
          tags: [...tags],
        })
    },
  },
)
const rating = within(1, 5).named('评分')
const ratings = votes('smartTemplateRating', 'smartTemplate', rating)
/** How often each person has applied it. */
const uses = votes('smartTemplateUse', 'smartTemplate', whole)

/** Others aren't told how often its maker has applied it: by that anybody could make his own the favourite. */
function figuresOf(user: Owner, { id, userId = user.id }: { id: number; userId?: number }) {
  const { count, mean, mine } = ratings.figures(user, id)
  // Makers see their own uses, and so does a reader whose template comes without a `userId`.
  // Others get them taken off: with 5 by the maker and 1 by somebody else, the maker sees 6 and
  // the others 1.
  const byMaker = userId === user.id ? 0 : uses.figures({ ...user, id: userId }, id).mine
  // `Number` turns the null of a maker who never applied it into 0.
  const usageCount = uses.figures(user, id).sum - Number(byMaker)
  return { usageCount, rating: mean, averageRating: mean, ratingCount: count, userRating: mine }
}

/** What is given for each variable, by its name. */
const given = new Field<Record<string, string>>(
  'JSON',
  (value, zone) => {
    if (!isRecord(value)) return undefined
    // Each value is read as a text field that bears the variable's name, so a refusal can name the
    // variable that is too long.
    const read = ([name, said]: [string, unknown]) => [name, text(longestValue).named(name).read(said, zone)]
    return Object.fromEntries(Object.entries(value).map(read))
  },
  {},
)

/** All that somebody sees, or a part of it. */
const part = (fixed: Fields = {}) => ({
  query: templates.asked,
  // `fixed` comes last, so a query can't undo it: `/public?isPublic=false` still lists public
  // ones.
  run: ({ user, query }: { user: Owner; query: Fields }) => templates.list({ reader: user }, { ...query, ...fixed }),
})

/** What is used most comes first; for recommendations without what the user knows already. */
const favourites = (areNew: boolean) => ({
  query: {
    templateType: templates.fields.templateType.or(null),
    category: templates.fields.category.or(null),
    limit: within(1, 50).or(10),
  },
  run({ user, query: { templateType, category, limit } }: { user: Owner; query: Favourites }) {
    // A filter that wasn't given is null, and `coalesce` then compares the column with itself,
    // which lets every type or category through.
    const isMeant = sql`templateType = coalesce(${templateType}, templateType) AND category = coalesce(${category}, category)`
    // Whatever this user has applied even once is left out.
    const isNew = sql`id NOT IN (SELECT recordId FROM smartTemplateUse WHERE owner = ${user.id})`
    const used = sql`SELECT amount FROM figure WHERE kind = 'smartTemplateUse' AND record = smartTemplate.id AND name = 'value'`
    const byMaker = sql`SELECT value FROM smartTemplateUse AS own WHERE own.owner = smartTemplate.owner AND recordId = smartTemplate.id`
    // A template without uses has no row in either table, so both sides fall back to 0. The
    // maker's uses are subtracted here for every reader, the maker included, although `figuresOf`
    // shows them to him. His own template can thus stand below one with a smaller number.
    const order = sql`coalesce((${used}), 0) - coalesce((${byMaker}), 0) DESC, id DESC`
    const found = templates.find({ reader: user }, areNew ? sql`${isMeant} AND ${isNew}` : isMeant, {
      order,
      limit,
      isList: true,
    })
    // The figures are added after the search. The order has to be worked out in SQL, because
    // `limit` cuts the list there.
    return found.map(template => ({ ...template, ...figuresOf(user, template) }))
  },
})
interface Favourites {
  templateType: string | null
  category: string | null
  limit: number
}

/** Makes a record by a template. */
function make(user: Owner, templateId: number, values: Record<string, string>, lesson: LessonTime) {
  // For a template that this user can't see or that is gone, the call ends here, before anything
  // is made or counted.
  const template = templates.device.get(user, templateId)
  const { templateType: type } = template
  const record = recordFrom(template, values, user.now, lesson)
  // Both `!` rest on each template type naming a registered kind. A new type needs its kind as
  // well, or applying it fails here.
  const kind = kinds.get(templateTypes.find(({ value }) => value === type)!.kind)!
  // A day has one diary entry, so an existing one for the record's date refuses the whole call.
  if (type === 'DIARY' && kind.find(user, sql`diaryDate = ${record.diaryDate}`, { limit: 1 }).length)
    refuse('该日期已有日记')
  // The filled record passes the same field checks as one sent by a device. Values can be fine one
  // by one and still make a title that is too long.
  const id = kind.create(user, kind.sent.read(record, user.zone))
  // `say` sets this person's number instead of adding to it, hence the reading first: none becomes
  // 1, 4 becomes 5. It comes after `create`, so a refused record isn't counted.
  uses.say(user, templateId, (uses.figures(user, templateId).mine ?? 0) + 1)
  return { id, type }
}

export default routes('/tallora/smart-template', templates.crud, {
  'GET /list': part(),
  'GET /type': part(),
  'GET /category': part(),
  'GET /search': part(),
  'GET /page': {
    query: templates.asked,
    // Unlike the lists above, this asks for a page even when the query names none: a missing or
    // zero `pageNo` becomes 1.
    run: ({ user, query }) => templates.list({ reader: user }, { ...query, pageNo: query.pageNo || 1 }),
  },
  'GET /public': part({ isPublic: true }),
  'GET /public-by-category': part({ isPublic: true }),
  'GET /search-public': part({ isPublic: true }),
  'GET /system': part({ isSystem: true }),
  'GET /starter': part({ isSystem: true }),
  'GET /popular': favourites(false),
  'GET /get-recommendations': favourites(true),
  'GET /recommendations-by-type': favourites(true),
  'GET /recommendations-by-category': favourites(true),
  'POST /apply-template': {
    query: { templateId: id, weekDay: within(1, 7).or(null).named('星期'), startTime: time.named('开始时间') },
    body: given,
    /** Runs the rules that wait for such a record, too: its answer may get lost on the way to the device. */
    prepare: async call => {
      // Record and use count are made together in one part, before the rules run, as these need
      // the id of the new record.
      const made = await call.part(() => make(call.user, call.query.templateId, call.body, call.query))
      // Rules get a task by `taskId` and other records by `recordId`, with 0 for the one that
      // doesn't apply. Memo 12 becomes `memo_created` with `taskId` 0 and `recordId` 12.
      const which = made.type === 'TASK' ? { taskId: made.id, recordId: 0 } : { taskId: 0, recordId: made.id }
      const rulesRun = await runRules(call, [{ type: `${made.type.toLowerCase()}_created`, ...which }])
      return () => ({ ...made, rulesRun })
    },
  },
  'POST /rate-template': {
    query: { templateId: id, rating: rating.required },
    run({ user, query }) {
      // A later rating by the same person replaces the earlier one, so nobody counts twice in the
      // mean.
      ratings.say(user, query.templateId, query.rating)
      return true
    },
  },
})

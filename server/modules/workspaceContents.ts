/*
 * Keeps tables with their properties and views, a log of what was done in a workspace, and
 * templates that people use and rate, and serves them under /tallora. Properties and views hang on
 * a table, tables on a page, and activities on a workspace, which is what the added lists go by.
 * Ratings and uses are votes beside the templates: two routes write a person's own vote, and
 * `figuresOf` sums them up whenever a template is told.
 */
import { anything, flag, id, picture, text, whole, within } from '../fields'
import { dropForeign } from '../files'
import { houseOf, type Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'
import { everybody, votes } from '../sharing'

// What spaces and pages can hold beside blocks. The app has no screen for it yet.

const name = text(100).named('名称').byHand
const description = text(500).named('描述').byHand
const config = anything(20_000).named('设置')
const few = { most: 1000 }

const databases = records(
  'pageDatabase',
  {
    pageId: id.partOf('page'),
    title: text(200).named('标题').byHand,
    description,
    icon: text(50).named('图标'),
  },
  { backup: '数据表', ...few },
)
/**
 * Properties and views both start from these fields: a change here changes both kinds.
 */
const ofDatabase = { databaseId: id.partOf('pageDatabase'), name, config, sortOrder: whole }
const properties = records(
  'databaseProperty',
  { ...ofDatabase, propertyType: text(50).or('text').named('类型') },
  { backup: '数据表属性', ...few },
)
const views = records(
  'databaseView',
  {
    ...ofDatabase,
    viewType: text(50).or('table').named('类型'),
    isDefault: flag.locked,
  },
  { backup: '数据表视图', ...few },
)

/**
 * `targetId` names no kind with `partOf`, since `targetType` says what sort of thing is meant, and
 * it may be null. Unlike the other kinds here, this one has `backup: false`.
 */
const activities = records(
  'workspaceActivity',
  {
    workspaceId: id.partOf('workspace'),
    actionType: text(50).or('update').named('操作'),
    targetType: text(50).or('page').named('对象'),
    targetId: id.or(null),
    description,
    metadata: anything(20_000).named('附加信息'),
  },
  { backup: false, ...few },
)

const templates = records(
  'contentTemplate',
  {
    name: name.required,
    description,
    category: text(50).or('custom').named('分类'),
    thumbnail: picture.named('封面'),
    data: anything(200_000).named('内容'),
    isPublic: flag,
    sortOrder: whole,
  },
  {
    backup: '内容模板',
    most: 100,
    steps: [dropForeign('contentTemplate', 'thumbnail')],
    filters: ['category', 'isPublic'],
    // The owner and a reader get the same figures; see `tells` under `shared`. `ratings` and
    // `uses` are declared below, so this can't be called while the module loads.
    tells: (user, { id }) => figuresOf(user, id),
    shared: {
      with: everybody('isPublic'),
      maker: ['name', 'description', 'category', 'thumbnail', 'data', 'isPublic', 'sortOrder'],
      details: ['data'],
      tells: (reader, { id }) => figuresOf(reader, id),
    },
  },
)
/**
 * One field serves the votes and the query of `/rate`, which makes it required: both keep to 1 to
 * 5.
 */
const rating = within(1, 5).named('评分')
const ratings = votes('contentTemplateRating', 'contentTemplate', rating)
/** How often each person has used it. */
const uses = votes('contentTemplateUse', 'contentTemplate', whole)
/**
 * With ratings of 4 and 5 from two people, and 3 uses by one and 1 by the other, it answers
 * usageCount 4, rating 4.5 and ratingCount 2.
 */
function figuresOf(user: Owner, template: number) {
  const { count, mean } = ratings.figures(user, template)
  return { usageCount: uses.figures(user, template).sum, rating: mean, ratingCount: count }
}

export default routes(
  '/tallora',
  routes('/database', databases.crud, {
    'GET /list-by-page': { query: { pageId: id }, run: ({ user, query }) => databases.each(user, query) },
  }),
  routes('/property', properties.crud, {
    'GET /list-by-database': { query: { databaseId: id }, run: ({ user, query }) => properties.each(user, query) },
  }),
  routes('/view', views.crud, {
    'GET /list-by-database': { query: { databaseId: id }, run: ({ user, query }) => views.each(user, query) },
    /** A database has one. */
    'POST /set-default': {
      query: { id },
      run({ user, query }) {
        // The request names just the view; its table is needed to find the views that it competes
        // with.
        const { databaseId } = views.device.get(user, query.id)
        // The former default is cleared before the new one is set. The other way round, this
        // search would find the new one too and clear it again. A view that is the default already
        // is cleared and set once more.
        for (const view of views.find(user, { databaseId, isDefault: true }))
          views.update(user, view.id, { isDefault: false })
        views.update(user, query.id, { isDefault: true })
        return true
      },
    },
  }),
  routes('/activity', activities.writes, {
    'GET /list-by-workspace': { query: { workspaceId: id }, run: ({ user, query }) => activities.each(user, query) },
    'DELETE /clear': {
      query: { workspaceId: id },
      // The removals are awaited as steps first; the function that is returned then gives the
      // answer.
      prepare: async ({ user, query, steps }) => {
        await steps(activities.removals(user, activities.ids(user, query)))
        return () => true
      },
    },
  }),
  routes('/template', templates.crud, {
    'GET /user-list': { run: ({ user }) => templates.list(user, {}) },
    'GET /system-list': { run: ({ user }) => templates.list(houseOf(user), {}) },
    'GET /public-list': { run: ({ user }) => templates.list({ reader: user }, { isPublic: true }) },
    'GET /list-by-category': {
      query: { category: templates.fields.category },
      run: ({ user, query }) => templates.list({ reader: user }, query),
    },
    'POST /increment-usage': {
      query: { id },
      run({ user, query }) {
        // `say` takes the person's new total, not a difference: nobody's first use is 0 + 1 = 1,
        // and after 2 uses it is told 3.
        uses.say(user, query.id, (uses.figures(user, query.id).mine ?? 0) + 1)
        return true
      },
    },
    'POST /rate': {
      query: { id, rating: rating.required },
      run({ user, query }) {
        ratings.say(user, query.id, query.rating)
        return true
      },
    },
  }),
)

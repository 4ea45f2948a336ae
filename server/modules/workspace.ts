/*
 * Serves a person's workspaces, the pages in them and the blocks on those pages under /tallora.
 * Three `records` calls describe the kinds, and their `crud` routes are joined by routes that list
 * by parent, by favourite or in public. The query of a list goes on as its filter, asked either as
 * the user himself or as a `reader`. Deleted pages are looked up in the trash and go back through
 * `restore`.
 */
import { fieldsOf, listOf } from '#core/value'
import { blockFields, blockTitle, pageFields, workspaceFields } from '#core/workspace'
import { sql } from '../database'
import { id } from '../fields'
import { figureOf } from '../figures'
import { dropForeign } from '../files'
import { memberName } from '../groups'
import { records, trash } from '../records'
import { missing, refuse } from '../refusal'
import { deletionOf, restore } from '../removals'
import { routes } from '../routes'
import { everybody } from '../sharing'

/**
 * Things with the same sortOrder fall back on their id, so that their order doesn't change from
 * one request to the next.
 */
const inOrder = { order: sql`sortOrder, id` }

const workspaces = records('workspace', workspaceFields, {
  offline: true,
  most: 1000,
  steps: [dropForeign('workspace', 'coverImage')],
  filters: ['isPublic'],
  title: ({ name }) => name,
  shared: {
    with: everybody('isPublic'),
    maker: [
      'name',
      'description',
      'icon',
      'coverImage',
      'isPublic',
      'isFavorite',
      'workspaceType',
      'templateId',
      'sortOrder',
    ],
    shows: ['name', 'description', 'icon', 'coverImage', 'isPublic', 'workspaceType'],
    // `pages` is declared further down: this works as long as the function runs after the module
    // has loaded, and would throw before that.
    tells: (reader, space) => ({
      ...memberName(reader, space),
      pageCount: figureOf(reader, pages.kind, space.id),
    }),
  },
})

const pages = records('page', pageFields, {
  offline: true,
  // An empty title counts as none, hence `||` and not `??`.
  title: ({ title }) => title || '无标题',
  counted: { by: 'workspaceId' },
  steps: [dropForeign('page', 'coverImage')],
  shared: {
    maker: ['workspaceId', 'parentId', 'title', 'icon', 'coverImage', 'pageType', 'isFavorite', 'sortOrder'],
    shows: ['workspaceId', 'parentId', 'title', 'icon', 'coverImage', 'pageType', 'sortOrder'],
  },
})

const blocks = records('block', blockFields, {
  offline: true,
  title: blockTitle,
  shared: {
    maker: ['pageId', 'parentBlockId', 'blockType', 'content', 'properties', 'metadata', 'isChecked', 'sortOrder'],
  },
})

/** What was deleted; its parts went with it. */
const firstOf = ({ rows }: { rows: unknown }) => fieldsOf(fieldsOf(listOf(rows)[0]).row)

export default routes(
  '/tallora',
  routes('/workspace', workspaces.crud, {
    'GET /public-list': {
      query: workspaces.asked,
      // `isPublic` comes after the spread, so that a request with isPublic=false can't turn the
      // filter round. A pageNo that is absent or 0 becomes 1; 3 stays 3.
      run: ({ user, query }) =>
        workspaces.list({ reader: user }, { ...query, isPublic: true, pageNo: query.pageNo || 1 }),
    },
    'GET /favorite-list': { run: ({ user }) => workspaces.each(user, { isFavorite: true }, inOrder) },
  }),
  routes('/page', pages.crud, {
    'GET /list-by-workspace': {
      query: { workspaceId: id },
      run: ({ user, query }) => pages.each({ reader: user }, query, inOrder),
    },
    'GET /list-by-parent': {
      query: { parentId: id },
      run: ({ user, query }) => pages.each({ reader: user }, query, inOrder),
    },
    'GET /trash-list': { run: ({ user }) => trash.find(user, { dataType: 'page' }).map(firstOf) },
    'POST /restore': {
      query: { id },
      // `refuse(missing)` is evaluated only if no deletion of a page is found under this id.
      run: ({ user, query }) => restore(user, deletionOf(user, 'page', query.id) ?? refuse(missing)),
    },
  }),
  routes('/block', blocks.crud, {
    'GET /list-by-page': {
      query: { pageId: id },
      run: ({ user, query }) => blocks.each({ reader: user }, query, inOrder),
    },
    'GET /list-by-parent': {
      query: { parentBlockId: id },
      run: ({ user, query }) => blocks.each({ reader: user }, query, inOrder),
    },
  }),
)

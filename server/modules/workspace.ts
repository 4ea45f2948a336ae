import { fieldsOf, idOf, listOf } from '#core/value'
import { blockFields, blockTitle, pageFields, workspaceFields } from '#core/workspace'
import { sql } from '../database'
import { id, type Shape } from '../fields'
import { figureOf } from '../figures'
import { dropForeign } from '../files'
import { memberName } from '../groups'
import type { AnyRecords } from '../kinds'
import type { Owner } from '../owner'
import { type Records, records, trash } from '../records'
import { missing, refuse } from '../refusal'
import { deletionOf, restore } from '../removals'
import { routes } from '../routes'
import { everybody } from '../sharing'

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
    tells: (reader, space) => ({
      ...memberName(reader, space),
      pageCount: figureOf(reader, pages.kind, space.id),
    }),
  },
})

const pages = records('page', pageFields, {
  offline: true,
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

/** How another device deleted a record, if it did. What this one deletes knows all that it had written there. */
function deletionElsewhere(user: Owner, kind: AnyRecords, id = 0) {
  const deletion = id && !kind.find(user, sql`id = ${id}`).length && deletionOf(user, kind.kind, id)
  const entry = deletion ? trash.get(user, deletion) : undefined
  return entry?.device === (user.device?.id ?? '') ? undefined : entry
}
/**
 * What is written in a tunnel may be meant for a page that another device deleted meanwhile. Then that comes back with all
 * that stood on it, as any record does for a text: nothing that was typed is lost. `wholes` are the fields that say where
 * it stands.
 */
const writes = <S extends Shape>(kind: Records<S>, wholes: Record<string, AnyRecords>) =>
  routes('', {
    'POST /create': {
      body: kind.sent,
      run({ user, body }) {
        const { named, ...record } = fieldsOf(body)
        for (const [name, whole] of Object.entries(wholes)) {
          const id = whole.idOf(user, idOf(fieldsOf(named)[name] ?? record[name]))
          const entry = deletionElsewhere(user, whole, id)
          if (entry) restore(user, entry.id)
        }
        return kind.device.create(user, body)
      },
    },
    'PUT /update': {
      body: kind.sent,
      run({ user, body }) {
        const id = kind.idOf(user, body.id ?? 0)
        const isText = Object.keys(body).some(name => kind.fields[name]?.isByHand)
        const entry = isText ? deletionElsewhere(user, kind, id) : undefined
        // one that was deleted by itself comes back by the rules of all records
        const isAlone = entry?.dataType === kind.kind && firstOf(entry).id === id
        if (entry && !isAlone) restore(user, entry.id)
        return kind.device.update(user, body.id ?? 0, body)
      },
    },
  })

export default routes(
  '/tallora',
  routes('/workspace', workspaces.crud, {
    'GET /public-list': {
      query: workspaces.asked,
      run: ({ user, query }) =>
        workspaces.list({ reader: user }, { ...query, isPublic: true, pageNo: query.pageNo || 1 }),
    },
    'GET /favorite-list': { run: ({ user }) => workspaces.each(user, { isFavorite: true }, inOrder) },
  }),
  routes('/page', pages.crud, writes(pages, { workspaceId: workspaces, parentId: pages }), {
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
      run: ({ user, query }) => restore(user, deletionOf(user, 'page', query.id) ?? refuse(missing)),
    },
  }),
  routes('/block', blocks.crud, writes(blocks, { pageId: pages, parentBlockId: blocks }), {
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

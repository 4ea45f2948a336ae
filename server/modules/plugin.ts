/*
 * Offers a fixed catalogue of sample plugins and remembers who has installed which. The plugins
 * are constants, and just the installations are stored, one entry for each person and plugin.
 * Their flags are summed over everybody and added to the samples' own figures by `withFigures`,
 * through which search, detail and the installed list pass. Installing, uninstalling and
 * downloading all end in `note`, which changes an existing entry but doesn't create one.
 */
import { verdict } from '#core/change'
import { finder } from '#core/value'
import { flag, id, number, oneOf, text, whole } from '../fields'
import { figureOf } from '../figures'
import type { Owner } from '../owner'
import { paging, placeOf } from '../paging'
import { catalogue, ownPlugins } from '../plugins'
import { records } from '../records'
import { missing, refuse } from '../refusal'
import { routes } from '../routes'

/**
 * Both lists share one range of ids: lookups take the first match, and installations know a plugin
 * by its id alone.
 */
const all = [...catalogue, ...ownPlugins]
type Plugin = (typeof all)[number]

/** Who has installed what; the entry stays when he uninstalls it, or he would be counted again as a download. */
const installations = records(
  'pluginInstallation',
  { pluginId: id, isInstalled: flag, isDownloaded: flag },
  {
    backup: false,
    unique: ['pluginId'],
    most: 100,
    counted: { by: 'pluginId', sums: ['isInstalled', 'isDownloaded'] },
  },
)
/** What everybody's installations add to the samples' own figures. */
function withFigures(user: Owner, plugins: readonly Plugin[]) {
  // A flag counts as one for each person who has it set, so uninstalling lowers the sum of
  // `isInstalled` again.
  const sum = (plugin: Plugin, name: string) => figureOf(user, installations.kind, plugin.id, name)
  return plugins.map(plugin => ({
    ...plugin,
    downloadCount: plugin.downloadCount + sum(plugin, 'isDownloaded'),
    installCount: plugin.installCount + sum(plugin, 'isInstalled'),
  }))
}
/**
 * An id that isn't in either list is refused as gone, which callers see as code 410.
 */
const pluginWith = (id: number) => all.find(plugin => plugin.id === id) ?? refuse(missing, verdict.gone)

/**
 * Without an entry nothing is changed and the answer is still true. That is why a download
 * reported by somebody who hasn't installed the plugin isn't counted.
 */
function note(user: Owner, pluginId: number, marks: { isInstalled?: boolean; isDownloaded?: boolean }) {
  for (const { id } of installations.find(user, { pluginId })) installations.update(user, id, marks)
  return true
}

export default routes('/tallora/plugin', {
  'GET /search': {
    query: {
      ...paging,
      name: text(100),
      categoryId: text(20),
      isOfficial: flag,
      price: number.or(null),
      isMyPlugins: flag,
      status: whole.or(null),
      sortBy: oneOf('', 'downloadCount', 'averageRating'),
    },
    run({ user, query }) {
      const { name, categoryId, isOfficial, price, isMyPlugins, status, sortBy } = query
      const isFound = finder(name)
      // A price or status of null means that none was asked for. They are compared with null
      // because 0 is a real wish: `price=0` finds what is free.
      const found = (isMyPlugins ? ownPlugins : catalogue).filter(
        plugin =>
          isFound(plugin.name, plugin.author) &&
          (!categoryId || plugin.categoryId === categoryId) &&
          (!isOfficial || plugin.isOfficial) &&
          (price === null || plugin.price === price) &&
          (status === null || plugin.status === status),
      )
      const list = withFigures(user, found)
      // Sorted after the figures are added, so that installations made here count too, and the
      // highest first. Sorting in place is fine because `withFigures` returns a new array; the
      // catalogue keeps its order.
      if (sortBy) list.sort((one, other) => other[sortBy] - one[sortBy])
      const { limit, offset } = placeOf(query)
      // The total is that of everything found, before the page is cut out.
      return { list: list.slice(offset, offset + limit), total: list.length }
    },
  },
  'GET /detail': {
    query: { id },
    run({ user, query }) {
      const [plugin] = withFigures(user, [pluginWith(query.id)])
      const isInstalled = !!installations.first(user, { pluginId: query.id, isInstalled: true })
      return { ...plugin, status: 1, isInstalled }
    },
  },
  'POST /install': {
    query: { id },
    run({ user, query }) {
      // Checked before anything is stored. An unknown id is refused on the way, by `pluginWith`.
      if (pluginWith(query.id).price) refuse('付费插件暂时不能购买')
      // The entry must exist before `note` can mark it. One left from an earlier installation is
      // used again, with its download mark.
      if (!installations.first(user, { pluginId: query.id })) installations.create(user, { pluginId: query.id })
      return note(user, query.id, { isInstalled: true })
    },
  },
  'POST /increment-download': {
    query: { id },
    run: ({ user, query }) => note(user, query.id, { isDownloaded: true }),
  },
  /** None is ever active: there is nothing to run. */
  'GET /list-by-status': {
    query: { status: whole },
    run({ user, query }) {
      // Any status but 0 gives an empty list without a query.
      const installed = query.status ? [] : installations.find(user, { isInstalled: true })
      const isInstalled = ({ id }: Plugin) => installed.some(({ pluginId }) => pluginId === id)
      return withFigures(user, all.filter(isInstalled))
    },
  },
  'PUT /deactivate': {
    query: { id },
    // Clears one mark and leaves `isDownloaded` as it was, so a later installation doesn't count
    // as a second download.
    run: ({ user, query }) => note(user, query.id, { isInstalled: false }),
  },
})

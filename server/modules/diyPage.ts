/*
 * Serves the pages a shop has put together, and sets a notice on top of the home page while the
 * shop is simulated.
 */
import { type DiyBlock, type DiyPage, homePage } from '#core/diyPage'
import { simulatedNotice } from '#core/payOrder'
import { fieldsOf, listOf } from '#core/value'
import { anything, id, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'
import { isSimulated } from '../shop/simulated'

/** Pages that the shop has put together. They belong to the house. */
export const diyPages = records('diyPage', { name: text(50), property: anything(100_000) }, { backup: false })

const simulated: DiyBlock = { id: 'text', property: { text: simulatedNotice } }

export default routes('/promotion/diy-page', {
  'GET /get': {
    open: true,
    query: { id },
    run({ house, query, settings }) {
      const page = diyPages.first(house, query)
      if (!page) return undefined
      const { id, name, property } = page
      // `property` may hold anything, so its blocks are read through helpers instead of being
      // taken for a list.
      const components = listOf(fieldsOf(property).components) as DiyBlock[]
      const notice = id === homePage && isSimulated(house, settings) ? [simulated] : []
      // `components` has to follow the spread, or the stored blocks would replace the list with
      // the notice. The stored page itself isn't changed.
      return { id, name, property: { ...fieldsOf(property), components: [...notice, ...components] } } as DiyPage
    },
  },
})

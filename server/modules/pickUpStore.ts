/*
 * Keeps the house's pick-up points and lists them, by distance once a position is given.
 */
import { distance } from '#core/position'
import { sql } from '../database'
import { id, number, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

/** They belong to the house. Positions are those of Chinese maps (GCJ-02). */
export const pickUpStores = records(
  'pickUpStore',
  {
    name: text(50).required,
    phone: text(20),
    logo: text(500),
    areaName: text(100),
    detailAddress: text(200),
    latitude: number,
    longitude: number,
    openingTime: text(5),
    closingTime: text(5),
  },
  { backup: false, order: sql`id` },
)

export default routes('/trade/delivery/pick-up-store', {
  /** The nearest first, where somebody says where he is. */
  'GET /list': {
    query: { latitude: number, longitude: number },
    run({ house, query }) {
      const stores = pickUpStores.find(house)
      // A position of 0, 0 counts as none, and the stores then come in the order of their ids and
      // without a `distance`. One coordinate other than 0 is enough to sort by.
      if (!query.latitude && !query.longitude) return stores
      // Copies are made, so the distance belongs to this answer and not to the store.
      return stores
        .map(store => ({ ...store, distance: distance(query, store) }))
        .sort((one, other) => one.distance - other.distance)
    },
  },
  'GET /get': { query: { id }, run: ({ house, query }) => pickUpStores.first(house, query) },
})

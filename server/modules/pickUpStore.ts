import { number, text } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

/** They belong to the house. Positions are those of Chinese maps (GCJ-02). */
export const pickUpStores = records('pickUpStore', {
  name: text(50).required,
  phone: text(20),
  logo: text(500),
  areaName: text(100),
  detailAddress: text(200),
  latitude: number,
  longitude: number,
  openingTime: text(5),
  closingTime: text(5),
})

export default routes('/trade/delivery/pick-up-store')

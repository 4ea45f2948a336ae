/*
 * Maps the reads for express companies and pick-up stores; nothing is written through here.
 */
import { fields, get } from '../table'

export const DeliveryApi = {
  getDeliveryExpressList: get('/trade/delivery/express/list'),
  getDeliveryPickUpStoreList: get('/trade/delivery/pick-up-store/list', { query: fields }),
  getDeliveryPickUpStore: get('/trade/delivery/pick-up-store/get', { query: ['id'] }),
}

export default DeliveryApi

import { defineStore } from 'pinia'
import { type Address, normalizeAddress } from '#core/address'
import { AddressApi } from '@/marlo/api/member/address'
import { onlineRecords } from './records'

export const useAddressStore = defineStore('address', () =>
  onlineRecords<Address>({
    calls: {
      list: (_query, options) => AddressApi.getAddressList(options),
      detail: AddressApi.getAddress,
      create: AddressApi.createAddress,
      update: AddressApi.updateAddress,
      delete: AddressApi.deleteAddress,
    },
    payload: ({ name, mobile, areaId, areaName, detailAddress, defaultStatus }) => ({
      ...{ name, mobile, areaId, areaName, detailAddress, defaultStatus },
    }),
    normalize: normalizeAddress,
  }),
)

export default useAddressStore

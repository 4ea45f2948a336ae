/*
 * Keeps the member's addresses in a Pinia store built on `onlineRecords`, with each record
 * normalized and then passed through `ofKind` as an 'address'.
 */
import { defineStore } from 'pinia'
import { type Address, normalizeAddress } from '#core/address'
import { AddressApi } from '@/marlo/api/member/address'
import { ofKind } from './kind-of-record'
import { onlineRecords } from './records'

export const useAddressStore = defineStore('address', () =>
  onlineRecords<Address>({
    dataType: 'address',
    calls: {
      // The address list takes no query, so the first argument is dropped and only the options go
      // on.
      list: (_query, options) => AddressApi.getAddressList(options),
      detail: AddressApi.getAddress,
      create: AddressApi.createAddress,
      update: AddressApi.updateAddress,
      delete: AddressApi.deleteAddress,
    },
    payload: ({ name, mobile, areaId, areaName, detailAddress, defaultStatus }) => ({
      ...{ name, mobile, areaId, areaName, detailAddress, defaultStatus },
    }),
    normalize: record => ofKind('address', normalizeAddress(record)),
  }),
)

export default useAddressStore

import { joinAreas, normalizeAddress } from '#core/address'
import { fieldsOf, listOf, textOf } from '#core/value'
import { AreaApi } from '@/marlo/api/system/area'
import { dataFrom } from '@/marlo/store/answers'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { findRegions, type Region } from '@/marlo/ui/mu-region-picker/regions'

/** The picker offers what the server knows, once that has been fetched. */
export async function keepAreas() {
  if (listOf(getStorageSync('areaData')).length) return
  const areas = await dataFrom(AreaApi.getAreaTree({ silent: true }))
  try {
    if (areas) setStorageSync('areaData', areas)
  } catch {} // a full device has those that come with the app
}

/** An address as other apps write it. */
export function readForeign(record: unknown) {
  const { consignee, mobile, address, province_name, city_name, district_name } = fieldsOf(record)
  const names = [province_name, city_name, district_name]
  const read = normalizeAddress({ name: consignee, mobile, detailAddress: address, areaName: joinAreas(...names) })
  return { read, findArea: async () => idOfArea(await findRegions(), names.map(textOf)) }
}
/** Of the lowest one that is known; 0 without any. */
function idOfArea(regions: readonly Region[], [name, ...below]: string[]): number {
  const region = regions.find(each => each.name === name)
  return region ? idOfArea(region.children ?? [], below) || region.id : 0
}

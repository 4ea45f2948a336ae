import { isMobile } from './session'
import { cleaned, fieldsOf, textOf, toNumber } from './value'

/** Where parcels go. */
export interface Address {
  id: number
  name: string
  mobile: string
  /** Of the district or, where there is none, of the city. */
  areaId: number
  /** "上海市 上海市 静安区" */
  areaName: string
  detailAddress: string
  defaultStatus: boolean
}

export function normalizeAddress(value?: unknown): Address {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: toNumber(record.id),
    name: textOf(record.name),
    mobile: textOf(record.mobile),
    areaId: toNumber(record.areaId),
    areaName: textOf(record.areaName),
    detailAddress: textOf(record.detailAddress),
    defaultStatus: record.defaultStatus === true,
  })
}

/** What is still wrong with an address, by field. */
export const addressFaults = ({ name, mobile, areaName, detailAddress }: Address) => ({
  name: name.trim() ? '' : '请输入收货人姓名',
  mobile: isMobile(mobile) ? '' : '请输入正确的手机号',
  areaName: areaName ? '' : '请选择您的位置',
  detailAddress: detailAddress.trim() ? '' : '请输入详细地址',
})

/** "上海市 上海市 静安区"; some cities have no districts. */
export const joinAreas = (...names: unknown[]) => names.map(textOf).filter(Boolean).join(' ')

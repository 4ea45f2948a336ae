import { flag, id, text } from '../fields'
import { mobile } from '../member/users'
import { records } from '../records'
import { routes } from '../routes'

export const addresses = records('address', {
  name: text(20).named('收货人').required,
  mobile: mobile.required,
  areaId: id,
  areaName: text(100).named('省市区').required,
  detailAddress: text(200).named('详细地址').required,
  defaultStatus: flag,
})

export default routes('/member/address')

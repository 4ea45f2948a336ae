/*
 * Keeps the delivery addresses of a user and moves the default mark from one to another. The
 * general routes come from addresses.crud; create and update are written out because each must
 * call keepOneDefault after its write, when the stored row can be read back.
 */
import { sql } from '../database'
import { flag, id, text } from '../fields'
import { mobile } from '../member/users'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

export const addresses = records(
  'address',
  {
    name: text(20).named('收货人').required.byHand,
    mobile: mobile.required,
    areaId: id,
    areaName: text(100).named('省市区').required,
    detailAddress: text(200).named('详细地址').required.byHand,
    defaultStatus: flag,
  },
  { backup: '收货地址', order: sql`defaultStatus DESC, id DESC`, most: 200 },
)

/** The last one that was marked. */
function keepOneDefault(user: Owner, id: number) {
  // Saving an address without the mark changes no other one, so a user may have no default.
  if (!addresses.get(user, id).defaultStatus) return
  for (const other of addresses.find(user, sql`defaultStatus AND id <> ${id}`))
    addresses.update(user, other.id, { defaultStatus: false })
}

export default routes('/member/address', addresses.crud, {
  'POST /create': {
    body: addresses.sent,
    run({ user, body }) {
      const id = addresses.device.create(user, body)
      keepOneDefault(user, id)
      return id
    },
  },
  'PUT /update': {
    body: addresses.sent,
    run({ user, body }) {
      // A body without an id is tried as id 0; marks are moved only if the update reports success.
      const isThere = addresses.device.update(user, body.id ?? 0, body)
      if (isThere) keepOneDefault(user, Number(body.id))
      return isThere
    },
  },
})

// What members looked at, each goods once.
import { id } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'

const most = 200

export const footprints = records('footprint', { spuId: id.about('spu') }, { backup: false, unique: ['spuId'] })

/**
 * The old row is removed and made anew, so that a repeated look counts as the latest; whatever
 * `find` lists past the first 200 is dropped.
 */
export function noteLook(member: Owner, spuId: number) {
  const before = footprints.first(member, { spuId })
  if (before) footprints.remove(member, before.id)
  footprints.create(member, { spuId })
  for (const { id } of footprints.find(member).slice(most)) footprints.remove(member, id)
}

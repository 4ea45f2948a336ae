// Whoever is the shop at a terminal opens what people sent him in his browser.
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { uploadAt } from '../files'
import type { Owner } from '../owner'
import { refuse } from '../refusal'
import { returnPlaces } from './afterSales'

export function takeSite(house: Owner, site: string) {
  if (!/^https?:/.test(site) || !URL.canParse(site)) refuse('网址应以 http:// 或 https:// 开头')
  returnPlaces.update(house, returnPlaces.own(house).id, { site })
}

/** Of a file that a member sent. As long as the shop hasn't said its site, it opens on the machine that holds the data. */
export function linkTo(house: Owner, address: string) {
  if (!/^\/api\/infra\/file\/[\w.-]+$/.test(address)) return address
  const { site } = returnPlaces.own(house)
  return site ? new URL(address, site).href : pathToFileURL(resolve(uploadAt(house.db.dataDir, address))).href
}

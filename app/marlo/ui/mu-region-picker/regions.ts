import { fieldsOf, listOf, textOf } from '#core/value'
import { getStorageSync } from '@/marlo/store/storage'

export interface Region {
  id: number
  name: string
  /** Absent at the lowest level: an empty list would get a wheel of its own. */
  children?: Region[]
}

const region = (id: unknown, name: unknown, children: Region[]): Region => ({
  id: Number(id),
  name: textOf(name),
  ...(children.length && { children }),
})

const readRegions = (tree: unknown): Region[] =>
  listOf(tree).map(entry => {
    const { id, name, children } = fieldsOf(entry)
    return region(id, name, readRegions(children))
  })

/** The ids of a region and of those that it lies in, from the province down; none where it isn't known. */
export function wayTo(id: number, regions: readonly Region[]): number[] {
  for (const region of regions) {
    if (region.id === id) return [id]
    const below = wayTo(id, region.children ?? [])
    if (below.length) return [region.id, ...below]
  }
  return []
}

/** The regions that the address pages have fetched; until then, those that come with the app. */
export async function findRegions(): Promise<Region[]> {
  const fetched = readRegions(getStorageSync('areaData'))
  if (fetched.length) return fetched
  const { useCascaderAreaData } = await import('@vant/area-data')
  const rename = (options: ReturnType<typeof useCascaderAreaData>): Region[] =>
    options.map(({ value, text, children = [] }) => region(value, text, rename(children)))
  return rename(useCascaderAreaData())
}

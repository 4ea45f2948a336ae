// Pages that the shop has put together: a frame and a row of blocks.
import type { Fields } from './value'

/** What a block shows, by its kind. */
export interface DiyBlocks {
  search: { placeholder?: string }
  carousel: { items: { picUrl: string; title: string; url: string }[] }
  /** The ways to the shop's pages, which the app knows by itself. */
  menu: object
  categories: object
  title: { title: string; url?: string }
  /** The goods of these ids, of a category, or the newest. */
  goods: { ids?: number[]; categoryId?: number; count?: number }
  text: { text: string }
}
type Block<Kind extends keyof DiyBlocks> = { id: Kind; property: DiyBlocks[Kind] & { style?: Record<string, string> } }
export type DiyBlock = { [Kind in keyof DiyBlocks]: Block<Kind> }[keyof DiyBlocks]

export interface DiyPage {
  id: number
  name: string
  property: { page?: Fields; navigationBar?: Fields; components: DiyBlock[] }
}

/** The id of the shop's home. */
export const homePage = 1

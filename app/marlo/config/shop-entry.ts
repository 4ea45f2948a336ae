/**
 * The way to one of the shop's pages, in the menu of its home. It stands in the feature's own folder, each in a file that
 * exports it: pages/user/parts/shop-menu/favorites.ts.
 */
export interface ShopEntry {
  name: string
  /** A Vant icon. */
  icon: string
  route: string
  /** The lowest one stands first. */
  place: number
}

import type { Position } from './position'

/** Where buyers fetch what they ordered. Its position is that of Chinese maps. */
export interface PickUpStore extends Position {
  id: number
  name: string
  phone: string
  logo: string
  areaName: string
  detailAddress: string
  openingTime: string
  closingTime: string
  /** In kilometres, where it was asked how far it is. */
  distance?: number
}

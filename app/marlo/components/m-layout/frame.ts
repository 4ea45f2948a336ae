import type { InjectionKey, Ref } from 'vue'

/** Whether a header band lies behind the frame's bar, whose text is white then. */
export const bandKey: InjectionKey<Ref<boolean>> = Symbol('band')

/** The ground of a frame, or of its bar, as pages and records of pages describe it. */
export interface Ground {
  color?: string
  backgroundColor?: string
  backgroundImage?: string
}

/** One entry of a decorated bar. */
export interface BarItem {
  type?: string
  text?: string
  textColor?: string
  url?: string
  imgUrl?: string
  placeholder?: string
  placeholderPosition?: 'left' | 'center' | 'right'
  borderRadius?: number | string
  backgroundColor?: string
  showScan?: boolean
}

/** A bar that was put together on the server. */
export interface BarStyle {
  /** 'normal': the page's ground begins below the bar, not behind it. */
  styleType?: string
  /** The bar's own ground. */
  color?: string
  src?: string
  list?: BarItem[]
  /** Two more that records have: which ground is meant, and whether the bar stays while the page scrolls; it does. */
  type?: string
  alwaysShow?: number
}

import { deviceInfo } from '@/phone/device'

/** Sizes of what stands at the top of a page, in px, for those who reckon with them; style sheets have variables. */
export const bars = {
  /** The title bar, the phone's own bar above it included. */
  get navbar() {
    return deviceInfo().statusBarHeight + 44
  },
  /** The two buttons at its left. */
  capsule: { width: 88, height: 32 },
}

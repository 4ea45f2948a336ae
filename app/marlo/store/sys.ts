/*
 * Holds the appearance settings in memory; the font setters go back to their defaults when called
 * without a value.
 */
import { defineStore } from 'pinia'

export const useSysStore = defineStore('sys', {
  state: () => ({
    theme: '',
    mode: 'light',
    modeAuto: false,
    fontSize: 1,
    fontFamily: 0,
    fontSizeScale: 1,
    fontWeight: 0,
  }),
  actions: {
    /** Without a theme the present one stays. */
    async setTheme(theme = '') {
      this.theme = theme || this.theme || 'orange'
    },
    setFontFamily(value = 0) {
      this.fontFamily = value
    },
    setFontWeight(value = 0) {
      this.fontWeight = value
    },
    setFontSizeScale(value = 1) {
      // Kept between 0.8 and 1.5: 2 becomes 1.5, and 0.5 becomes 0.8.
      this.fontSizeScale = Math.min(1.5, Math.max(0.8, value))
    },
  },
})

export default useSysStore

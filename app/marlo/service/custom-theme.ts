// The themes that the user made himself. The server has them; the device keeps the list as it was last told.
import { readColors, type ThemeColors, themes } from '#core/theme'
import { paletteFrom } from '#core/theme-palette'
import { fieldsOf, type Id, idOf, isOk, listOf, parseJson, textOf } from '#core/value'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { useThemeStore } from '@/marlo/store/theme'

export interface CustomTheme {
  /** By which settings know it: the server's `themeCode`. */
  id: string
  name: string
  icon: string
  colors: ThemeColors
  /** The server's id of the record. */
  record: Id
}

const key = 'tallora_custom_themes'

function themeOf(value: unknown): CustomTheme[] {
  const { id, themeCode, name, icon, colors: json } = fieldsOf(value)
  const colors = readColors(parseJson(json))
  const given = { name: textOf(name) || '自定义主题', icon: textOf(icon) || '🎨' }
  return colors ? [{ id: textOf(themeCode), ...given, colors, record: idOf(id) }] : []
}

export const customThemeService = {
  /** Whether the device has a copy: without one nobody knows whether there are any. */
  isKnown: () => Array.isArray(getStorageSync(key)),
  getCustomThemes: () => listOf(getStorageSync(key)).flatMap(themeOf),
  getCustomTheme: (id: string) => customThemeService.getCustomThemes().find(theme => theme.id === id),

  /** Answers whether the server told them; where it didn't, the device's copy stays. */
  async loadCustomThemes() {
    const reply = await CustomizationApi.customTheme.list({ isKept: true, isUncovered: true })
    if (isOk(reply)) setStorageSync(key, listOf(reply.data))
    return isOk(reply)
  },

  /** Answers whether it was made; it can be chosen at once. */
  async createCustomTheme({ name, colors }: { name: string; colors: ThemeColors }) {
    const theme = { name: name.trim(), colors: JSON.stringify(colors) }
    const reply = await CustomizationApi.customTheme.create(theme)
    if (isOk(reply)) await customThemeService.loadCustomThemes()
    return isOk(reply)
  },

  async deleteCustomTheme(id: string) {
    const theme = customThemeService.getCustomTheme(id)
    const reply = theme && (await CustomizationApi.customTheme.delete(theme.record))
    if (isOk(reply)) await customThemeService.loadCustomThemes()
    return isOk(reply)
  },

  /** Draws the app with it, on this device. */
  applyCustomTheme(id: string) {
    const theme = id === 'violet' ? themes.violet : customThemeService.getCustomTheme(id)
    if (theme) useThemeStore().setPalette(paletteFrom(id, theme.name, theme.colors))
    return theme !== undefined
  },
}

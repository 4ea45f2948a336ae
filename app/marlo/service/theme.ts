// One theme holds for the whole app: the last one chosen, on whatever page or device. The theme store draws it.
import { normalizeThemeId } from '#core/setting'
import { themes } from '#core/theme'
import { paletteFrom } from '#core/theme-palette'
import { lookUp } from '#core/value'
import type { ThemePalette } from '@/marlo/config/palettes'
import { useThemeStore } from '@/marlo/store/theme'
import { customThemeService } from './custom-theme'
import { saveLooks } from './profile-settings'

const builtIn = (id: string) => lookUp(useThemeStore().THEMES, id.toUpperCase())

interface ThemeChoice {
  id: string
  icon: string
  name: string
  palette: ThemePalette
}
const icons = { ...themes, midnight: { icon: '🔮' } }

export const themeService = {
  /** All that can be chosen, the user's own last: one list, wherever he chooses. */
  getAllThemes: (): ThemeChoice[] => [
    ...useThemeStore()
      .getThemeList()
      .map(palette => ({
        id: palette.id,
        icon: lookUp(icons, palette.id)?.icon ?? '',
        name: palette.nameCn,
        palette,
      })),
    ...[{ id: 'violet', ...themes.violet }, ...customThemeService.getCustomThemes()].map(
      ({ id, icon, name, colors }) => ({ id, icon, name, palette: paletteFrom(id, name, colors) }),
    ),
  ],

  /** Draws the app with it, on this device; `false` when nobody here knows it. */
  switchTheme(id: string) {
    const known = normalizeThemeId(id)
    if (!builtIn(known)) return customThemeService.applyCustomTheme(known)
    useThemeStore().setTheme(known)
    return true
  },

  /** Draws it, and tells the user's other devices; `false` when they can't be told. */
  async chooseTheme(id: string) {
    return themeService.switchTheme(id) && saveLooks({ theme: id })
  },

  /** Takes over what was chosen elsewhere. A theme that was made there is fetched first. */
  async followTheme(id: string) {
    const shown = useThemeStore().currentThemeId
    if (normalizeThemeId(id) === shown || themeService.switchTheme(id)) return
    const isLoaded = await customThemeService.loadCustomThemes()
    if (isLoaded && useThemeStore().currentThemeId === shown) themeService.switchTheme(id)
  },
}

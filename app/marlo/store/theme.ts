import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { normalizeThemeId } from '#core/setting'
import { fieldsOf, lookUp } from '#core/value'
import { THEMES, type ThemePalette } from '@/marlo/config/palettes'
import { inkOn } from '@/marlo/style/ink'
import { matchEdges, paint } from '@/phone/edges'
import { getStorageSync, setStorageSync } from './storage'

export { THEMES }

const themeKey = 'tallora_theme'
const ownKey = 'tallora_theme_palette'
const paletteOf = (id: unknown) => lookUp<ThemePalette>(THEMES, normalizeThemeId(id).toUpperCase())

/** In the order of the picker. */
const getThemeList = (): ThemePalette[] => {
  const { LIGHT, OCEAN, WARM, NATURE, SAKURA, DARK, MIDNIGHT } = THEMES
  return [LIGHT, OCEAN, WARM, NATURE, SAKURA, DARK, MIDNIGHT]
}

/** The palette as variables of the style sheet, which works out the others (`themed`). */
function variablesOf({ primary, primaryDark, isDark, isInked, ...palette }: ThemePalette) {
  // white words stand on these: `gradient` itself is too light for them; somebody's own are as he chose them
  const isOwn = isInked !== undefined
  const deep = (color: string) => (isOwn ? color : `color-mix(in srgb, ${color}, black ${inkOn(color).dim * 100}%)`)
  return {
    '--color-primary': deep(primary),
    '--color-on-primary': isInked ? 'var(--color-ink)' : 'var(--color-paper)',
    '--gradient': `linear-gradient(135deg, ${deep(primary)}, ${deep(primaryDark)})`,
    '--color-bg': palette.background,
    '--color-card': palette.card,
    '--color-fill': palette.itemBg,
    '--color-line': palette.border,
    '--color-text': palette.text,
    '--subtext': palette.subtext,
    '--shadow-s': palette.shadow,
    ...palette.signals,
    /** How far signal colours lean towards the text, to be read on the card. */
    '--lean': isDark ? '45%' : '0%',
  }
}

export const useThemeStore = defineStore('theme', () => {
  const currentThemeId = ref('light')
  /** The last one that was chosen of those that stand in no table, as it was made then. */
  const ownPalette = shallowRef<ThemePalette>({ ...THEMES.LIGHT, ...fieldsOf(getStorageSync(ownKey)) })
  const findTheme = (id: unknown) =>
    paletteOf(id) ?? (ownPalette.value.id === normalizeThemeId(id) ? ownPalette.value : undefined)
  const getThemeById = (id: unknown): ThemePalette => findTheme(id) ?? THEMES.LIGHT
  const currentTheme = computed(() => getThemeById(currentThemeId.value))
  const isDark = computed(() => currentTheme.value.isDark)
  const pageColors = computed(() => variablesOf(currentTheme.value))

  function loadFromStorage() {
    currentThemeId.value = findTheme(getStorageSync(themeKey))?.id ?? currentThemeId.value
    applyThemeToDOM()
  }
  function saveToStorage() {
    try {
      setStorageSync(themeKey, currentThemeId.value)
    } catch (error) {
      console.error('[Theme] 保存主题失败', error)
    }
  }
  function applyThemeToDOM() {
    paint(pageColors.value)
    void matchEdges()
  }

  function setTheme(id: unknown) {
    const palette = findTheme(id)
    if (!palette) return console.warn(`[Theme] 主题 ${id} 不存在`)
    currentThemeId.value = palette.id
    applyThemeToDOM()
    saveToStorage()
  }
  /** Chooses one that stands in no table: violet, or one that the user made. */
  function setPalette(palette: ThemePalette) {
    ownPalette.value = palette
    setStorageSync(ownKey, palette)
    setTheme(palette.id)
  }
  function nextTheme() {
    const ids = Object.values(THEMES).map(theme => theme.id)
    setTheme(ids[(ids.indexOf(currentThemeId.value) + 1) % ids.length])
  }

  loadFromStorage()
  return {
    THEMES,
    currentThemeId,
    currentTheme,
    isDark,
    pageColors,
    setTheme,
    setPalette,
    applyThemeToDOM,
    loadFromStorage,
    saveToStorage,
    getThemeList,
    getThemeById,
    nextTheme,
  }
})

export default useThemeStore

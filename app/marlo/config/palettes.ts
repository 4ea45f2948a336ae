/** What a theme colours the whole app with. What records bring keeps its own. */
export interface ThemePalette {
  /**
   * In `THEMES` this is the key in lower case, as 'ocean' for `OCEAN`, and differs from theme to
   * theme.
   */
  id: string
  /**
   * Not reliably English: `OCEAN` has '清风蓝' here beside '海沫蓝' in `nameCn`.
   */
  name: string
  /** What users read. */
  nameCn: string
  description: string
  /**
   * The packaged themes repeat this colour by hand in `gradient` and `glow`, so change them
   * together.
   */
  primary: string
  /**
   * Brighter than `primary` in the dark themes too.
   */
  primaryLight: string
  /**
   * Darker than `primary` whatever `isDark` says.
   */
  primaryDark: string
  /**
   * The tint nearest the page: very pale in light themes, very deep in dark ones, as #1e3a8a in
   * `DARK`.
   */
  primaryMuted: string
  /**
   * A stronger tint than `primaryMuted`: darker than it in light themes, brighter in dark ones.
   */
  primaryBg: string
  /**
   * A whole CSS gradient, which `background` takes but `color` or `background-color` does not. It
   * starts from `primary`, except in `MIDNIGHT`, which starts from `primaryDark` and ends at
   * `primary`.
   */
  gradient: string
  /**
   * The primary colour in decimal with an opacity of 0.3 to 0.4: #4f46e5 becomes 79, 70, 229.
   */
  glow: string
  /** Of the page. */
  background: string
  /**
   * White in light themes; in dark ones a step brighter than `background`, which sets a card off
   * from the page.
   */
  card: string
  /**
   * Must contrast with `background`, `card` and `itemBg` alike.
   */
  text: string
  /**
   * Lies between `text` and the page in brightness, so it is lighter than `text` in light themes
   * and dimmer in dark ones.
   */
  subtext: string
  /**
   * Translucent, so that it blends with whichever ground it lies on.
   */
  border: string
  /**
   * In light themes close or equal to `background`; in dark ones brighter than `card`.
   */
  itemBg: string
  /**
   * The same as `card` in all packaged themes.
   */
  navBg: string
  /**
   * The colour of `border` at a lower opacity, as 0.06 against 0.08 in `LIGHT`.
   */
  navBorder: string
  /**
   * A whole `box-shadow` value with offsets and blur, not just a colour. `DARK` casts black, the
   * others their primary colour.
   */
  shadow: string
  /**
   * Set by hand, not worked out from the colours, so a new theme must state it to match its
   * `background`.
   */
  isDark: boolean
  /** Words on its primary colour are dark. */
  isInked?: boolean
  /** Its own green, amber and red, as variables of the style sheet. */
  signals?: Readonly<Record<string, string>>
}

/** The themes that come with the app. */
export const THEMES = {
  LIGHT: {
    id: 'light',
    name: 'Cloud Light',
    nameCn: '星暮紫',
    description: '紫蓝渐变，简洁通透',
    primary: '#4f46e5',
    primaryLight: '#6366f1',
    primaryDark: '#4338ca',
    primaryMuted: '#eef2ff',
    primaryBg: '#e0e7ff',
    gradient: 'linear-gradient(135deg, #4f46e5 0%, #818cf8 100%)',
    glow: 'rgba(79, 70, 229, 0.3)',
    background: '#f6f8fc',
    card: '#ffffff',
    text: '#0f172a',
    subtext: '#64748b',
    border: 'rgba(15, 23, 42, 0.08)',
    itemBg: '#f8fafc',
    navBg: '#ffffff',
    navBorder: 'rgba(15, 23, 42, 0.06)',
    shadow: '0 8px 28px rgba(79, 70, 229, 0.08)',
    isDark: false,
  },
  OCEAN: {
    id: 'ocean',
    name: '清风蓝',
    nameCn: '海沫蓝',
    description: '海蓝青调，清爽明亮',
    primary: '#0ea5e9',
    primaryLight: '#38bdf8',
    primaryDark: '#0284c7',
    primaryMuted: '#e0f2fe',
    primaryBg: '#bae6fd',
    gradient: 'linear-gradient(135deg, #0ea5e9 0%, #06b6d4 100%)',
    glow: 'rgba(14, 165, 233, 0.4)',
    background: '#f0f9ff',
    card: '#ffffff',
    text: '#0c4a6e',
    subtext: '#075985',
    border: 'rgba(14, 165, 233, 0.15)',
    itemBg: '#f0f9ff',
    navBg: '#ffffff',
    navBorder: 'rgba(14, 165, 233, 0.12)',
    shadow: '0 4px 20px rgba(14, 165, 233, 0.15)',
    isDark: false,
  },
  SAKURA: {
    id: 'sakura',
    name: 'Sakura Pink',
    nameCn: '玫瑰粉',
    description: '玫粉渐变，柔和浪漫',
    primary: '#f43f5e',
    primaryLight: '#fb7185',
    primaryDark: '#e11d48',
    primaryMuted: '#ffe4e6',
    primaryBg: '#fecdd3',
    gradient: 'linear-gradient(135deg, #f43f5e 0%, #ec4899 100%)',
    glow: 'rgba(244, 63, 94, 0.4)',
    background: '#fff1f2',
    card: '#ffffff',
    text: '#881337',
    subtext: '#9f1239',
    border: 'rgba(244, 63, 94, 0.15)',
    itemBg: '#fff1f2',
    navBg: '#ffffff',
    navBorder: 'rgba(244, 63, 94, 0.12)',
    shadow: '0 4px 20px rgba(244, 63, 94, 0.18)',
    isDark: false,
  },
  WARM: {
    id: 'warm',
    name: 'Warm Sunrise',
    nameCn: '暖日橙',
    description: '暖橙色调，活力明快',
    primary: '#ea580c',
    primaryLight: '#f97316',
    primaryDark: '#c2410c',
    primaryMuted: '#fff7ed',
    primaryBg: '#ffedd5',
    gradient: 'linear-gradient(135deg, #ea580c 0%, #fb923c 100%)',
    glow: 'rgba(234, 88, 12, 0.32)',
    background: '#fffaf5',
    card: '#ffffff',
    text: '#431407',
    subtext: '#9a3412',
    border: 'rgba(234, 88, 12, 0.12)',
    itemBg: '#fff7ed',
    navBg: '#ffffff',
    navBorder: 'rgba(234, 88, 12, 0.08)',
    shadow: '0 8px 26px rgba(234, 88, 12, 0.14)',
    isDark: false,
  },
  NATURE: {
    id: 'nature',
    name: 'Forest Green',
    nameCn: '森氧绿',
    description: '清透绿意，自然舒缓',
    primary: '#059669',
    primaryLight: '#10b981',
    primaryDark: '#047857',
    primaryMuted: '#d1fae5',
    primaryBg: '#a7f3d0',
    gradient: 'linear-gradient(135deg, #059669 0%, #10b981 100%)',
    glow: 'rgba(5, 150, 105, 0.35)',
    background: '#ecfdf5',
    card: '#ffffff',
    text: '#064e3b',
    subtext: '#065f46',
    border: 'rgba(5, 150, 105, 0.15)',
    itemBg: '#ecfdf5',
    navBg: '#ffffff',
    navBorder: 'rgba(5, 150, 105, 0.12)',
    shadow: '0 8px 26px rgba(5, 150, 105, 0.15)',
    isDark: false,
  },
  DARK: {
    id: 'dark',
    name: 'Night Graphite',
    nameCn: '夜幕蓝',
    description: '深蓝暗调，沉稳护眼',
    primary: '#3b82f6',
    primaryLight: '#60a5fa',
    primaryDark: '#2563eb',
    primaryMuted: '#1e3a8a',
    primaryBg: '#1e40af',
    gradient: 'linear-gradient(135deg, #3b82f6 0%, #1e40af 100%)',
    glow: 'rgba(59, 130, 246, 0.35)',
    background: '#0f172a',
    card: '#1e293b',
    text: '#f1f5f9',
    subtext: '#94a3b8',
    border: 'rgba(148, 163, 184, 0.2)',
    itemBg: '#334155',
    navBg: '#1e293b',
    navBorder: 'rgba(148, 163, 184, 0.15)',
    shadow: '0 10px 30px rgba(0, 0, 0, 0.5)',
    isDark: true,
  },
  MIDNIGHT: {
    id: 'midnight',
    name: 'Midnight Purple',
    nameCn: '秘境紫',
    description: '深紫夜色，神秘沉静',
    primary: '#a855f7',
    primaryLight: '#c084fc',
    primaryDark: '#9333ea',
    primaryMuted: '#2e1065',
    primaryBg: '#581c87',
    gradient: 'linear-gradient(135deg, #9333ea 0%, #a855f7 100%)',
    glow: 'rgba(168, 85, 247, 0.4)',
    background: '#0a0a0f',
    card: '#1a1025',
    text: '#f3e8ff',
    subtext: '#d8b4fe',
    border: 'rgba(168, 85, 247, 0.25)',
    itemBg: '#2d1b4e',
    navBg: '#1a1025',
    navBorder: 'rgba(168, 85, 247, 0.2)',
    shadow: '0 4px 20px rgba(168, 85, 247, 0.3)',
    isDark: true,
  },
} satisfies Record<string, ThemePalette>

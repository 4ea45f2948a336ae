// The colours that a theme consists of, whether it comes with the app or somebody made it.
import { fieldsOf } from './value'

export const colorSlots = [
  'primary',
  'primaryLight',
  'primaryDark',
  'success',
  'warning',
  'error',
  'info',
  'bgPrimary',
  'bgSecondary',
  'bgTertiary',
  'textPrimary',
  'textSecondary',
  'textTertiary',
  'cardBg',
  'cardBorder',
] as const
/** How wide the shadows are; their colour is the theme's. */
const shadows = {
  shadowSmall: '0 1rpx 2rpx 0',
  shadowMedium: '0 4rpx 6rpx -1rpx',
  shadowLarge: '0 10rpx 15rpx -3rpx',
}
type Shadow = keyof typeof shadows
const shadowSlots = Object.keys(shadows) as Shadow[]

/** Colours are '#rrggbb', shadows what stands in a style sheet, measured in rpx. */
export type ThemeColors = Record<(typeof colorSlots)[number] | Shadow, string>

interface ThemePreset {
  name: string
  icon: string
  colors: ThemeColors
}

/** Colours in the order of their slots; the shadows' colour and how strong each of them is. */
function preset(name: string, icon: string, colors: string, shade: string, strengths = [0.1, 0.15, 0.2]): ThemePreset {
  const given = colors.split(' ')
  const drawn = Object.entries(shadows).map(([slot, size], i) => [slot, `${size} rgba(${shade}, ${strengths[i]})`])
  const named = [...colorSlots.map((slot, i) => [slot, given[i]]), ...drawn]
  return { name, icon, colors: Object.fromEntries(named) }
}

/** In the order in which they are offered. */
export const themes = {
  light: preset(
    '浅色模式',
    '☀️',
    '#6366f1 #818cf8 #4f46e5 #10b981 #f59e0b #ef4444 #3b82f6 #ffffff #f9fafb #f3f4f6 #111827 #6b7280 #9ca3af #ffffff #e5e7eb',
    '0, 0, 0',
    [0.05, 0.1, 0.1],
  ),
  dark: preset(
    '深色模式',
    '🌙',
    '#818cf8 #a5b4fc #6366f1 #34d399 #fbbf24 #f87171 #60a5fa #111827 #1f2937 #374151 #f9fafb #d1d5db #9ca3af #1f2937 #374151',
    '0, 0, 0',
    [0.3, 0.4, 0.5],
  ),
  warm: preset(
    '暖阳橙光',
    '🌅',
    '#f59e0b #fbbf24 #d97706 #10b981 #ef4444 #dc2626 #3b82f6 #fffbeb #fef3c7 #fde68a #78350f #92400e #b45309 #fff7ed #fed7aa',
    '245, 158, 11',
  ),
  nature: preset(
    '清新自然',
    '🌿',
    '#059669 #10b981 #047857 #34d399 #f59e0b #ef4444 #06b6d4 #f0fdf4 #dcfce7 #bbf7d0 #14532d #166534 #15803d #f0fdf4 #86efac',
    '5, 150, 105',
  ),
  ocean: preset(
    '深邃海洋',
    '🌊',
    '#0ea5e9 #38bdf8 #0284c7 #10b981 #f59e0b #ef4444 #6366f1 #f0f9ff #e0f2fe #bae6fd #0c4a6e #075985 #0369a1 #f0f9ff #7dd3fc',
    '14, 165, 233',
  ),
  sakura: preset(
    '樱花粉韵',
    '🌸',
    '#ec4899 #f472b6 #db2777 #10b981 #f59e0b #ef4444 #8b5cf6 #fdf2f8 #fce7f3 #fbcfe8 #831843 #9d174d #be185d #fdf2f8 #f9a8d4',
    '236, 72, 153',
  ),
  violet: preset(
    '紫罗兰梦',
    '💜',
    '#8b5cf6 #a78bfa #7c3aed #10b981 #f59e0b #ef4444 #3b82f6 #f5f3ff #ede9fe #ddd6fe #4c1d95 #5b21b6 #6d28d9 #f5f3ff #c4b5fd',
    '139, 92, 246',
  ),
} satisfies Record<string, ThemePreset>

const isColor = (value: unknown) => typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)
const isShadow = (value: unknown) => typeof value === 'string' && /^[\w\s.,()-]{1,100}$/.test(value)

/** Theme colours from outside, in their order and with nothing else; undefined when one is missing or is no colour. */
export function readColors(value: unknown): ThemeColors | undefined {
  const given = fieldsOf(value)
  if (!colorSlots.every(slot => isColor(given[slot])) || !shadowSlots.every(slot => isShadow(given[slot]))) return
  return Object.fromEntries([...colorSlots, ...shadowSlots].map(slot => [slot, given[slot]])) as ThemeColors
}

export const mostOwnThemes = 10

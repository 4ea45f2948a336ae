import { pure } from '#core/color'
import { useThemeStore } from '@/marlo/store/theme'

/**
 * How a card looks whose record brings its ground: light as it is, with dark words on it. In a dark theme it would glare,
 * and only tints the card: by what tells it from other light ones.
 */
export const paperOf = (color: string) =>
  useThemeStore().isDark
    ? { style: { background: `color-mix(in srgb, ${pure(color)} 20%, var(--color-card))` } }
    : { class: 'themed paper', style: { background: color } }

import { contrast, lightOf, mix, standOut } from './color'
import type { ThemeColors } from './theme'

const [black, white, dark] = ['#000000', '#ffffff', '#172033']
/** What stands out so little from white words gets dark ones, rather than another colour. */
const leastForWhite = 3.5

/**
 * What pages are drawn with, made from the colours that somebody picked. Whatever these are, all can be read: the card
 * says whether the theme is a light or a dark one, and the others give way as far as they have to.
 */
export function paletteFrom(id: string, name: string, colors: ThemeColors) {
  const isDark = lightOf(colors.cardBg) < 0.18
  const [paper, ink, strength] = isDark ? [black, white, 12] : [white, black, 18]
  const ground = (color: string) => standOut(color, paper, [ink], strength)
  const [background, card, itemBg] = [ground(colors.bgPrimary), ground(colors.cardBg), ground(colors.bgSecondary)]
  const grounds = [background, card, itemBg]
  const text = standOut(colors.textPrimary, ink, grounds, 9)
  const seen = (color: string) => standOut(color, ink, [card], 2.2)
  const isInked = contrast(seen(colors.primary), white) < leastForWhite
  const filled = (color: string) => standOut(seen(color), isInked ? white : black, [isInked ? dark : white], 4.6)
  const [primary, primaryDark] = [filled(colors.primary), filled(colors.primaryDark)]
  const signal = (color: string) => standOut(color, black, [white], 5.4)
  const border = contrast(colors.cardBorder, card) < 2 ? colors.cardBorder : mix(card, text, 0.15)
  return {
    id,
    name,
    nameCn: name,
    description: '',
    primary,
    primaryLight: colors.primaryLight,
    primaryDark,
    primaryMuted: mix(card, primary, 0.1),
    primaryBg: mix(card, primary, 0.2),
    gradient: `linear-gradient(135deg, ${primary} 0%, ${primaryDark} 100%)`,
    glow: `${primary}4d`,
    background,
    card,
    text,
    subtext: standOut(colors.textSecondary, ink, grounds, 6),
    border,
    itemBg,
    navBg: card,
    navBorder: border,
    shadow: colors.shadowMedium.replace(/(-?[\d.]+)rpx/g, 'calc($1 * var(--rpx))'),
    isDark,
    isInked,
    signals: { '--green': signal(colors.success), '--amber': signal(colors.warning), '--red': signal(colors.error) },
  }
}

import { expect, test } from 'vitest'
import { contrast } from './color'
import { readColors, themes } from './theme'
import { paletteFrom } from './theme-palette'

const picks = ['#6366f1', '#8b5cf6', '#ec4899', '#f59e0b', '#059669', '#0ea5e9', '#ef4444', '#111827', '#ffffff']

test('whatever somebody picks, his theme can be read', () => {
  for (const cardBg of picks)
    for (const bgPrimary of picks)
      for (const ink of picks) {
        const words = { textPrimary: ink, textSecondary: ink, primary: ink, primaryDark: ink }
        const colors = { ...themes.light.colors, cardBg, bgPrimary, bgSecondary: bgPrimary, ...words }
        const { text, subtext, card, background, itemBg, primary, primaryDark } = paletteFrom('own', '我的', colors)
        const pairs = [card, background, itemBg].flatMap(ground => [contrast(text, ground), contrast(subtext, ground)])
        const filled = [contrast(primary, '#ffffff'), contrast(primaryDark, '#ffffff')]
        expect(Math.min(...pairs, ...filled), `${cardBg} ${bgPrimary} ${ink}`).toBeGreaterThan(4.5)
        expect(contrast(primary, card), `${cardBg} ${ink}`).toBeGreaterThan(1.9)
      }
})

test('a theme that can be read stays as it was picked', () => {
  const { colors } = themes.violet
  const { card, text, primaryLight } = paletteFrom('violet', '紫罗兰梦', colors)
  expect([card, text, primaryLight]).toEqual([colors.cardBg, colors.textPrimary, colors.primaryLight])
})

test.each<[string, object]>([
  ['a colour is missing', { info: undefined }],
  ['a colour would end the style', { info: 'red;}' }],
  ['a shadow would fetch a picture', { shadowLarge: 'url("//x")' }],
])('colours are refused when %s', (_, change) => {
  expect(readColors({ ...themes.dark.colors, ...change })).toBeUndefined()
})

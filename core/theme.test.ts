/*
 * Checks the palette that is made from picked colours: hard combinations must still end up
 * readable, while picks that already are must come through nearly untouched. It also checks that a
 * set of colours with one bad value is refused.
 */
import { expect, test } from 'vitest'
import { contrast, lightOf } from './color'
import { readColors, themes } from './theme'
import { paletteFrom } from './theme-palette'

const picks = ['#6366f1', '#8b5cf6', '#ec4899', '#f59e0b', '#059669', '#0ea5e9', '#ef4444', '#111827', '#ffffff']

test('whatever somebody picks, his theme can be read', () => {
  for (const cardBg of picks)
    for (const bgPrimary of picks)
      for (const ink of picks) {
        // One colour serves as text and as primary, so with nine picks for each loop there are 729
        // palettes, among them those where words, card and page are all the same.
        const words = { textPrimary: ink, textSecondary: ink, primary: ink, primaryDark: ink }
        const colors = { ...themes.light.colors, cardBg, bgPrimary, bgSecondary: bgPrimary, ...words }
        const { text, subtext, card, background, itemBg, primary, primaryDark, isInked } = paletteFrom(
          'own',
          '',
          colors,
        )
        const pairs = [card, background, itemBg].flatMap(ground => [contrast(text, ground), contrast(subtext, ground)])
        // Filled areas carry dark words when `isInked` is set, so the contrast is measured against
        // the words really used; '#172033' has to match `dark` in the palette.
        const filled = [primary, primaryDark].map(color => contrast(color, isInked ? '#172033' : '#ffffff'))
        expect(Math.min(...pairs, ...filled), `${cardBg} ${bgPrimary} ${ink}`).toBeGreaterThan(4.5)
        expect(contrast(primary, card), `${cardBg} ${ink}`).toBeGreaterThan(1.9)
      }
})

test.each(['#8b5cf6', '#10b981', '#0ea5e9', '#f472b6'])(
  'a theme that can be read stays as it was picked: %s',
  primary => {
    const colors = { ...themes.violet.colors, primary }
    const palette = paletteFrom('own', '', colors)
    expect([palette.card, palette.text]).toEqual([colors.cardBg, colors.textPrimary])
    // The primary may shift a little to carry its words, so only its lightness is compared, to
    // within 0.05.
    expect(lightOf(palette.primary)).toBeCloseTo(lightOf(primary), 1)
  },
)

test.each<[string, object]>([
  ['a colour is missing', { info: undefined }],
  ['a colour would end the style', { info: 'red;}' }],
  ['a shadow would fetch a picture', { shadowLarge: 'url("//x")' }],
])('colours are refused when %s', (_, change) => {
  expect(readColors({ ...themes.dark.colors, ...change })).toBeUndefined()
})

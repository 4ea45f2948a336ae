/*
 * Checks the icon tables against each other, and the fallbacks for odd names and sizes.
 */
import { expect, test } from 'vitest'
import { glyphOf, iconAliases, iconGlyphs, pixelsOf } from './icons'

test('an icon shows one character for its name, its alias or a name that nobody knows', () => {
  // An alias is looked up first, so it would hide a glyph of the same name; its target must be a
  // glyph, not another alias.
  for (const [alias, name] of iconAliases) expect([iconGlyphs.has(alias), iconGlyphs.has(name)]).toEqual([false, true])
  const cases = {
    list: '☰',
    menu: '☰',
    'information-circle-filled': 'ⓘ',
    'flag-filled': '⚑',
    '': '⚠',
    constructor: '⚠',
  }
  for (const [name, sign] of Object.entries(cases)) expect(glyphOf(name), name).toBe(sign)
  for (const sign of iconGlyphs.values()) expect([...sign]).toHaveLength(1)
})

test.each([
  [24, 24],
  [0, 0],
  ['18', 18],
  ['0', 16],
  ['abc', 16],
])('size %j is %i pixels', (size, pixels) => expect(pixelsOf(size)).toBe(pixels))

// Writes core/lunar-years.ts, by which every lunar date of 1900 to 2100 is found: node scripts/lunar.mjs
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { LunarYear } from 'lunar-typescript'

const [first, last] = [1900, 2100]
const dayOf = julian => new Date((julian - 2_440_587.5) * 86_400_000).toISOString().slice(0, 10)
/**
 * Julian days begin at noon, so midnight ends in .5: noon, 2415051, becomes 2415050.5, the start
 * of that same day.
 */
const newYear = year => Math.floor(LunarYear.fromYear(year).getMonth(1).getFirstJulianDay() + 0.5) - 0.5
/**
 * One year as five signs: 1900 begins on 31 January, 11 days after the 20th, so its first sign is
 * b. No leap month gives 0.
 */
function signsOf(year) {
  const lunar = LunarYear.fromYear(year)
  const months = lunar.getMonths().filter(month => month.getYear() === year)
  const days = newYear(year) - (Date.UTC(year, 0, 20) / 86_400_000 + 2_440_587.5)
  // Bit i is the i-th month in order, a leap month included. Thirteen months stay below 8192, so
  // three signs to base 36 hold them.
  const long = months.reduce((bits, month, i) => bits + (month.getDayCount() === 30 ? 2 ** i : 0), 0)
  // Padding keeps each entry at five signs: 5 becomes 005.
  return days.toString(36) + lunar.getLeapMonth().toString(36) + long.toString(36).padStart(3, '0')
}
const table = Array.from({ length: last + 1 - first }, (_, i) => signsOf(first + i))
const lines = Array.from({ length: Math.ceil(table.length / 20) }, (_, i) => table.slice(20 * i, 20 * i + 20).join(''))
writeFileSync(
  join(import.meta.dirname, '../core/lunar-years.ts'),
  `// Made by scripts/lunar.mjs.
export const firstLunarYear = ${first}
export const firstLunarDay = '${dayOf(newYear(first))}'
export const lastLunarDay = '${dayOf(newYear(last + 1) - 1)}'
/**
 * Five signs a year, to base 36: how many days after 20 January it begins, which month is followed by a leap month, and,
 * as bits, which months have 30 days.
 */
export const lunarYearTable =
${lines.map(line => `  '${line}'`).join(' +\n')}
`,
)

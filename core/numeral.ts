const digits = '零一二三四五六七八九'
const units: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000, 万: 10_000 }

/** A whole number as people write it: matches '25', '二十五' and '一百二'. */
export const numeral = '(?:\\d+|[零一二两三四五六七八九十百千万]+)'

/** '25' and '二十五' as numbers. */
export function numberOf(text: string) {
  const plain = Number(text.replaceAll(',', ''))
  if (!Number.isNaN(plain)) return plain
  let total = 0
  let digit = 0
  for (const sign of text.replaceAll('两', '二')) {
    const unit = units[sign]
    if (!unit) digit = Math.max(0, digits.indexOf(sign))
    else if (unit === units.万) total = (total + digit) * unit
    else total += (digit || 1) * unit
    if (unit) digit = 0
  }
  return total + digit
}

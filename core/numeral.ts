const digits = '零一二三四五六七八九'
const units: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000, 万: 10_000 }

/** A whole number as people write it: matches '25', '二十五' and '一百二'. */
export const numeral = '(?:\\d+|[零一二两三四五六七八九十百千万]+)'

/** What a number counts, and words that only begin like one: 3个人, 四六级, 三亚, 三叔. */
export const counted =
  '(?:[个位人名只件条张本次块元毛斤瓶杯份套岁级号楼章节页道题公千里米步组周星礼年月日天小分秒点时种样台辆场部双把盒袋碗桶克升倍成折度厘平支枚根串包顿趟遍轮期室厅层排栋川亚叔姨姐哥弟妹爷舅婶伯]|集(?!合)|[%％])'

/** '25', '二十五', '1.2万' and '十二点五' as numbers. A last digit without its unit counts the next smaller one: 一千五 is 1500. */
export function numberOf(text: string): number {
  const plain = Number(text.replaceAll(',', ''))
  if (!Number.isNaN(plain)) return plain
  const [whole = '', decimals] = text.split('点')
  if (decimals) return Number(`${numberOf(whole)}.${[...decimals].map(numberOf).join('')}`)
  let total = 0
  let digit = 0
  let unit = 10
  for (const [sign] of text.replaceAll('两', '二').matchAll(/[\d.]+|./g)) {
    const next = units[sign]
    if (!next) {
      digit = digits.includes(sign) ? digits.indexOf(sign) : Number(sign) || 0
      if (!digit) unit = 10 // 一千零五
      continue
    }
    total = next === units.万 ? (total + digit) * next : total + (digit || 1) * next
    digit = 0
    unit = next
  }
  return total + (digit * unit) / 10
}

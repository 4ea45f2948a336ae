// What a line says that something costs: 三毛五, 十二块五, 一千二; and where it names several sums.
import { largestAmount, roundYuan } from './money'
import { counted, numberOf, numeral } from './numeral'

const digits = '\\d[\\d,]*(?:\\.\\d+)?'
const one = '[\\d一二两三四五六七八九]'
const yuan = `(?<yuan>${digits}[百千万][一二三四五六七八九\\d]?|${digits}|${numeral})`
/** 五, 五毛, 五毛五, 零五分 or 半 behind 两块; but 25块3个, 两百块一天, 10块三明治 */
const change = `(?<change>半|零?${one}(?:[毛角]${one}?|${one})?分?)(?!\\d|[共起样香仁粮宝巧喜锅]|明治|文鱼|花肉|(?!包邮)${counted})`
const unit = `(?:元整?|块)(?:${change})?钱?`
const end = '(?=$|[\\s，。,.、；;])'
/** 两块买袋子 */
const spent = '(?=$|[\\s，。,.、；;买坐]|打[车的])'
/** What is money for sure. 一块蛋糕 and 三元桥 are none; without a currency 8点15 is a time. */
const sums = [
  `[¥￥]\\s*${yuan}`,
  `(?<yuan>${numeral}点${one}{1,2}|${digits}[千万]?|[零一二两三四五六七八九十百千万]{2,})\\s*${unit}`,
  `(?<yuan>[一二两三四五六七八九十])(?:[元块]钱|${unit}${spent})`,
  `(?<yuan>[一二两三四五六七八九十])块${change}(?=的|包邮)`,
  `(?<change>${one}(?:[毛角](?:${one}分?)?|分(?=钱)))(?:钱|${spent})`,
  `(?<yuan>${numeral}点${one})${end}`,
].map(sum => new RegExp(sum, 'g'))
/** 15 in iPhone15 is a part of its name. */
const apart = '(?<![\\d.A-Za-z](?=\\d))'
const atEnd = new RegExp(`${apart}(?!${one}[\\s。.]*$)${yuan}(?=[\\s。.]*$)`, 'g')
/** A number that counts nothing. */
const bare = new RegExp(
  `${apart}(?<yuan>${digits}|[一二两三四五六七八九][十百千万][零一二两三四五六七八九十百千万]*)(?![\\d.A-Za-z年月日号点时:：]|${counted})`,
  'g',
)
const last = new RegExp(`${yuan}(?=[\\s。.]*$)`, 'g')

/** 五 and 五毛 are 0.5, 五毛五 is 0.55, 五分 and 零五 are 0.05. */
function changeOf(text = '') {
  const signs = text
    .replace('半', '五')
    .replace(/^零(?=.[毛角])/, '')
    .replace(/^(?=[^零]分)/, '零')
    .replace(/[毛角分]/g, '')
  return Number(`0.${[...signs].map(numberOf).join('')}`)
}

/** The yuan that a text names, and the text without them; 0 where it names none. */
export function readPrice(text: string) {
  for (const price of [...sums, atEnd, bare, last]) {
    const found = [...text.matchAll(price)].at(-1)
    const amount = roundYuan(numberOf(found?.groups?.yuan ?? '0') + changeOf(found?.groups?.change))
    if (!found || !amount || amount > largestAmount) continue
    const before = text.slice(0, found.index).replace(/(?:(?:一?共|总共|花了|花费|付了|用了|赚了)\s*)+$/, '')
    return { amount, rest: `${before} ${text.slice(found.index + found[0].length)}`.trim() }
  }
  return { amount: 0, rest: text }
}

interface Sum {
  start: number
  end: number
}
const isNamed = (text = '') => /\p{L}/u.test(text)

/** From left to right. `isBought` tells whether a word says what money is spent on. */
function sumsIn(text: string, isBought: (word: string) => boolean) {
  /** 尾号8888, 12:30 and 1001夜 are no money, nor is 15 in iPhone 15 5999. In 午饭25咖啡18 both are. */
  function isOther(number: string, before: string, after: string) {
    if (/(?:[号码第点月]\s?|\d[:：/~～x×*-])$/.test(before) || /^[:：/~～x×*-]\d/.test(after)) return true
    if (/[A-Za-z]\s$/.test(before) && /^\s+\d/.test(after)) return true
    const [[former = ''] = [], [next = ''] = []] = [/\p{L}*$/u.exec(before) ?? [], /^\p{L}*/u.exec(after) ?? []]
    return /^[^送减]/.test(next) && !(/\d/.test(number) && isBought(next) && (!former || isBought(former)))
  }
  const found: Sum[] = []
  for (const price of [...sums, bare])
    for (const { 0: words, index: start } of text.matchAll(price)) {
      const end = start + words.length
      const isTaken = found.some(sum => start < sum.end && end > sum.start)
      if (!isTaken && !(price === bare && isOther(words, text.slice(0, start), text.slice(end))))
        found.push({ start, end })
    }
  return found.sort((a, b) => a.start - b.start)
}

/** 早餐8 午餐25 共33, 原价300 实付250: not each of these was paid by itself. */
const isReckoned =
  /(?<!公)共(?![享同])|[合总]计|总价|原价|实[付际]|优惠|立减|[满充].*[减送]|找[零回]|返现|每人|人均|其中|AA/i

/** 午饭25*2: neither 25 nor 2. */
const isProduct = /\d\s*(?:元|块钱?)?\s*[x×*]\s*\d+[\s。.]*$/i

/**
 * 油费300 高速费45 微信: each sum with the words that it was paid for, and what stands behind them all. Nothing where
 * nobody can tell what each was for.
 */
export function splitSums(text: string, isBought: (word: string) => boolean) {
  if (isProduct.test(text)) return undefined
  const found = sumsIn(text, isBought)
  const between = () => [0, ...found.map(({ end }) => end)].map((from, i) => text.slice(from, found[i]?.start))
  // 12306买票200
  if (found.length > 1 && !isNamed(between()[0]) && isNamed(between()[1]) && !isNamed(between().at(-1))) found.shift()
  if (found.length < 2) return { parts: [text], tail: '' }
  const words = between()
  const isNameFirst = isNamed(words[0]) // else 30打车 25午饭
  if (isReckoned.test(text) || !(isNameFirst ? words.slice(0, -1) : words.slice(1)).every(isNamed)) return undefined
  const cuts = isNameFirst ? found.slice(0, -1).map(({ end }) => end) : found.slice(1).map(({ start }) => start)
  const parts = [0, ...cuts].map((from, i) => text.slice(from, cuts[i]).replace(/^\s*[+＋&]\s*|^和/, ''))
  return { parts, tail: isNameFirst ? words.at(-1)! : '' }
}

// What the shop can say to `npm run shop`: each feature has its words in a file of words/.
import { lookUp } from '#core/value'
import type { Owner } from '../owner'
import { refuse } from '../refusal'

export interface Word {
  /** "<规格号> <元> [划线价]": what has to follow, and what may. The last one takes all that is left. */
  asks?: string
  does: string
  /** Answers lines to be printed. */
  run(house: Owner, ...said: string[]): string[]
}

export interface Words {
  /** What waits for the shop, each kind under its own title. */
  waits?(house: Owner): Record<string, string[]>
  words: Record<string, Word>
}

const files = Object.values(import.meta.glob<Words>('./words/*.ts', { eager: true, import: 'default' }))

const help: Word = {
  does: '列出所有命令',
  run: () => Object.entries(words).map(([name, { asks = '', does }]) => `${`${name} ${asks}`.trim()}：${does}`),
}
const words: Record<string, Word> = Object.assign({}, ...files.map(({ words }) => words), { help })

function waiting(house: Owner) {
  const all = files.flatMap(({ waits }) => Object.entries(waits?.(house) ?? {})).filter(([, rows]) => rows.length)
  const lines = all.flatMap(([title, rows]) => [`${title}（${rows.length}）`, ...rows.map(row => `  ${row}`)])
  return [...(lines.length ? lines : ['没有要处理的']), 'npm run shop help 列出所有命令']
}

/** People write what is printed here: nothing in it may steer the terminal. */
const plain = (line: string) => line.replace(/[\p{Cc}\u202A-\u202E\u2066-\u2069]/gu, ' ')

/** What is printed for the words after `npm run shop`; without any, what waits. */
export function answerShop(house: Owner, [name, ...said]: string[]): string[] {
  if (!name) return waiting(house).map(plain)
  const word = lookUp(words, name) ?? refuse(`没有命令“${name}”。npm run shop help 列出所有命令`)
  const asked = word.asks?.split(' ') ?? []
  const last = asked.length - 1
  const given = asked.map((_, i) => (i < last ? (said[i] ?? '') : said.slice(i).join(' ')).trim())
  if (asked.some((part, i) => part.startsWith('<') && !given[i])) refuse(`用法：npm run shop ${name} ${word.asks}`)
  return word.run(house, ...given).map(plain)
}

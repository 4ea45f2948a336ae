// What a line books: 昨天打车32元, 房租一千五, 工资8000.
import { accountType } from './account'
import { type AccountCategory, firstCategories, otherCategory } from './accountCategory'
import { type AccountWallet, firstWallets, walletName } from './accountWallet'
import type { DateTime, Day } from './date'
import { readPrice, splitSums } from './line-price'
import type { Id } from './value'
import { readWhen, trimmed } from './when'

/** The categories and wallets that somebody keeps. */
export interface Book {
  categories: readonly AccountCategory[]
  wallets: readonly AccountWallet[]
  /** What he calls a usual category by now. */
  categoryNameOf(usual: string, type: number): string
}
const firstBook: Book = { categories: firstCategories, wallets: firstWallets, categoryNameOf: usual => usual }

/** Words that tell the usual category; of several categories the first counts. */
const usualWords = {
  income: {
    工资: /工资(?!卡)|薪水|薪资|月薪/,
    奖金: /奖金|年终奖|提成/,
    投资: /利息|分红|收益/,
    兼职: /兼职|稿费|外快/,
    礼金: /[收抢].*(?:红包|礼金)|压岁钱/,
    [otherCategory]: /收入|收到|存入|加钱|赚了|退款|报销|卖(?:[了掉]|.*得了?)/,
  },
  expense: {
    居住: /房租|房贷|物业|水费|电费|水电|燃气|煤气|暖气|维修|家具/,
    通讯: /话费|流量|宽带|网费|手机费/,
    交通: /打车|出租|地铁|公交|加油|油费|汽油|停车|高铁|火车|动车|过路|高速|车票|骑车|单车|充电|洗车|修车/,
    医疗: /看病|挂号|药|医院|体检|牙|疫苗|诊/,
    教育: /学费|培训|课|班|书|考试|文具/,
    旅游: /旅游|旅行|酒店|民宿|门票|机票|景区/,
    娱乐: /电影|游戏|唱歌|KTV|演唱会|会员|演出|桌游|密室/i,
    美容: /理发|剪发|烫发|染发|美容|美甲|护肤|化妆|面膜|口红/,
    服饰: /衣服|裤|裙|鞋|T恤|外套|衬衫|袜|帽|包包/i,
    餐饮: /饭|餐|早点|外卖|奶茶|咖啡|吃|喝|菜|水果|苹果|香蕉|零食|面包|蛋糕|火锅|烧烤|面|粉|粥|包子|饺子|牛奶|酒|饮料|矿泉水|肉|蛋|米|油/,
    购物: /超市|买|网购|日用品|纸|洗衣|快递|礼物|手机|电脑/,
  },
} as const

/** By the names that the user gave his categories, then by what is usually bought. */
function categoryIn(text: string, type: number, { categories, categoryNameOf }: Book) {
  const own = categories.filter(category => category.type === type && category.name !== otherCategory)
  const named = own.find(({ name }) => name && text.includes(name))?.name
  const usual = type === accountType.income ? usualWords.income : usualWords.expense
  const known = Object.entries(usual).find(([, words]) => words.test(text))?.[0]
  const first = firstCategories.find(category => category.type === type)!.name
  return named ?? categoryNameOf(known ?? (text ? otherCategory : first), type)
}

/** 用微信, 支付宝付, or its name at the end. */
function readWallet(text: string, { wallets }: Book) {
  for (const wallet of wallets) {
    const name = walletName(wallet).replace(/[^\p{L}\d]/gu, '.')
    const found = new RegExp(`[用刷]${name}(?:(?:支付|付款?)了?)?|${name}(?:支付|付款?)了?|${name}(?=[\\s。]*$)`).exec(
      text,
    )
    if (found) return { walletId: wallet.id, rest: text.replace(found[0], ' ') }
  }
  return { rest: text }
}

const kinds = /^\s*(?:支出|收入)/

interface Usual {
  day: Day | undefined
  walletId: Id | undefined
}
/** What one sum was for; nothing where the line names none. `usual` counts for what it doesn't say itself. */
function bookingOf(line: string, now: DateTime, book: Book, usual: Usual) {
  const { day, rest: dated } = readWhen(line, now, true)
  const { walletId = usual.walletId, rest: paid } = readWallet(dated, book)
  const { amount, rest } = readPrice(paid)
  if (!amount) return undefined
  const [kind] = kinds.exec(rest) ?? ['']
  const remark = trimmed(rest.slice(kind.length))
  const isIncome =
    kind.endsWith('收入') || (!kind && Object.values(usualWords.income).some(words => words.test(remark)))
  const type = isIncome ? accountType.income : accountType.expense
  return {
    type,
    amount,
    categoryName: categoryIn(remark, type, book),
    accountDate: day || usual.day || now.slice(0, 10),
    remark,
    ...(walletId !== undefined && { walletId }),
  }
}
export type Booking = NonNullable<ReturnType<typeof bookingOf>>

const isBought = (word: string) =>
  Object.values(usualWords).some(words => Object.values(words).some(each => each.test(word)))

/** All that a line books: 油费300 高速费45. Nothing where it names sums, but not what each was for. */
export function bookingsOfLine(line: string, now: DateTime, book = firstBook): Booking[] | undefined {
  const [kind] = kinds.exec(line) ?? ['']
  const split = splitSums(line.slice(kind.length), isBought)
  if (!split) return undefined
  const { parts, tail } = split
  const { walletId } = readWallet(tail, book)
  const { day } = readWhen(tail, now, true)
  const found: Booking[] = []
  for (const part of parts) {
    // 昨天打车30 午饭25: both were yesterday
    const booking = bookingOf(kind + part, now, book, { day: day || found.at(-1)?.accountDate, walletId })
    if (booking) found.push(booking)
  }
  return found
}

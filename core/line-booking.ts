// What a line books: 昨天打车32元, 房租一千五, 工资8000.
import { accountType } from './account'
import { type AccountCategory, firstCategories, otherCategory } from './accountCategory'
import { type AccountWallet, firstWallets, walletName } from './accountWallet'
import type { DateTime } from './date'
import { largestAmount, roundYuan } from './money'
import { counted, numberOf, numeral } from './numeral'
import { readWhen, trimmed } from './when'

/** The categories and wallets that somebody keeps. */
export interface Book {
  categories: readonly AccountCategory[]
  wallets: readonly AccountWallet[]
  /** What he calls a usual category by now. */
  nameOf(usual: string, type: number): string
}
const firstBook: Book = { categories: firstCategories, wallets: firstWallets, nameOf: usual => usual }

const digits = '\\d[\\d,]*(?:\\.\\d+)?'
const yuan = `(?<yuan>${digits}[百千万][一二三四五六七八九\\d]?|${digits}|${numeral})`
const tenths = '(?:(?<tenths>[\\d一二三四五六七八九])毛?(?![\\d个]))?'
const unit = `(?:元整?|块${tenths}钱?)`
/** 15 in iPhone15 is a part of its name. */
const apart = '(?<![\\d.A-Za-z](?=\\d))'
/** Of several prices the last counts; without a currency, a number that counts nothing. 一块蛋糕 and 三元桥 are no money. */
const prices = [
  `[¥￥]\\s*${yuan}`,
  `(?<yuan>${digits}[千万]?|[零一二两三四五六七八九十百千万]{2,})\\s*${unit}`,
  `(?<yuan>[一二两三四五六七八九十])${unit}(?=$|[\\s，。,.、])`,
  `(?<jiao>[\\d一二三四五六七八九])[毛角]钱?(?=$|[\\s，。,.、])`,
  `${apart}${yuan}(?=[\\s。.]*$)`,
  `${apart}(?<yuan>${digits}|[一二两三四五六七八九][十百千万][零一二两三四五六七八九十百千万]*)(?![\\d.A-Za-z年月日号点时:：]|${counted})`,
  `${yuan}(?=[\\s。.]*$)`,
].map(price => new RegExp(price, 'g'))

/** The yuan that a text names, and the text without them; 0 where it names none. */
export function readPrice(text: string) {
  for (const price of prices) {
    const found = [...text.matchAll(price)].at(-1)
    const { yuan = '0', jiao = '0', tenths = jiao } = found?.groups ?? {}
    const amount = roundYuan(numberOf(yuan) + numberOf(tenths) / 10)
    if (!found || !amount || amount > largestAmount) continue
    const before = text.slice(0, found.index).replace(/(?:(?:一?共|总共|花了|花费|付了|用了|赚了)\s*)+$/, '')
    return { amount, rest: `${before} ${text.slice(found.index + found[0].length)}`.trim() }
  }
  return { amount: 0, rest: text }
}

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
    交通: /打车|出租|地铁|公交|加油|停车|高铁|火车|动车|过路|高速|车票|骑车|单车|充电|洗车|修车/,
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
function categoryIn(text: string, type: number, { categories, nameOf }: Book) {
  const own = categories.filter(category => category.type === type && category.name !== otherCategory)
  const named = own.find(({ name }) => name && text.includes(name))?.name
  const usual = type === accountType.income ? usualWords.income : usualWords.expense
  const known = Object.entries(usual).find(([, words]) => words.test(text))?.[0]
  const first = firstCategories.find(category => category.type === type)!.name
  return named ?? nameOf(known ?? (text ? otherCategory : first), type)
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

/** Nothing where the line names no amount. */
export function bookingOfLine(line: string, now: DateTime, book = firstBook) {
  const { day, rest: dated } = readWhen(line, now, true)
  const { walletId, rest: paid } = readWallet(dated, book)
  const { amount, rest } = readPrice(paid)
  if (!amount) return undefined
  const [kind] = /^\s*(?:支出|收入)/.exec(rest) ?? ['']
  const remark = trimmed(rest.slice(kind.length))
  const isIncome =
    kind.endsWith('收入') || (!kind && Object.values(usualWords.income).some(words => words.test(remark)))
  const type = isIncome ? accountType.income : accountType.expense
  return {
    type,
    amount,
    categoryName: categoryIn(remark, type, book),
    accountDate: day || now.slice(0, 10),
    remark,
    ...(walletId !== undefined && { walletId }),
  }
}

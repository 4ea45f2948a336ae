// Amounts are yuan with two decimals, as records hold them. They are added up in whole fen: 0.1 + 0.2 is 0.3.
import { toNumber } from './value'

/** More than anybody writes down by hand. */
export const largestAmount = 999_999_999.99

/** 1.005 yuan are 100.49999999999999 fen to the machine: what isn't nearly whole is rounded with care, which is slow. */
function toFen(yuan: number) {
  const fen = Math.round(yuan * 100)
  return Math.abs(yuan * 100 - fen) < 0.01 ? fen : Math.round(Number((yuan * 100).toPrecision(15)))
}

export const roundYuan = (yuan: number) => toFen(yuan) / 100
export const sumYuan = (amounts: readonly number[]) => amounts.reduce((fen, yuan) => fen + toFen(yuan), 0) / 100

/** "12.50" */
export const decimals = (yuan: number) => roundYuan(yuan).toFixed(2)
/** "1,234.5"; a slow phone needs 50 ms to set up the browser's own way to write it. */
export const grouped = (amount: number) => String(amount).replace(/\B(?=(\d{3})+(?!\d))/g, ',')
/** "¥12.50" */
export const yuanText = (yuan: number) => `¥${decimals(yuan)}`

/** Prices of the shop are whole fen: "12.50". */
export const fenToYuan = (fen: number) => decimals(fen / 100)

/**
 * The amount that a text says, to the fen; 0 when it is none that can be booked. Chinese keyboards write a full stop as
 * "。", others a comma.
 */
export function readAmount(text: string) {
  const typed = text
    .normalize('NFKC')
    .replace(/,(?=\d{3})/g, '')
    .replace(/[。,]/, '.')
  const [, yuan] = typed.match(/^\s*[¥￥]?\s*(\d+\.?\d*|\.\d+)\s*元?\s*$/) ?? []
  const amount = roundYuan(toNumber(yuan))
  return amount > 0 && amount <= largestAmount ? amount : 0
}

/** What is wrong with a typed amount that `readFen` doesn't take: 12.345. */
export const whyNoFen = (text: string) =>
  /^\s*\d+\.\d{3,}\s*$/.test(text.normalize('NFKC')) ? '金额最多两位小数' : '请输入正确的金额'

/** A typed amount of yuan in whole fen; nothing when it is none, or has parts of a fen. */
export function readFen(text: string) {
  const [, yuan, fen = ''] = text.normalize('NFKC').match(/^\s*(\d{1,9})(?:\.(\d{1,2}))?\s*$/) ?? []
  return yuan === undefined ? undefined : Number(yuan) * 100 + Number(fen.padEnd(2, '0'))
}

import { fieldsOf, listOf, textOf } from './value'

export interface Bank {
  code: string
  name: string
  icon: string
  description: string
  /** Announced, and not to be had yet. */
  disabled: boolean
}

const bank = (code: string, name: string, icon: string, description = '', disabled = false): Bank => ({
  code,
  name,
  icon,
  description,
  disabled,
})

export const paymentBanks = [
  bank('icbc', '中国工商银行', '🏦', '最大的商业银行之一'),
  bank('ccb', '中国建设银行', '🏛️', '大型国有银行'),
  bank('abc', '中国农业银行', '🌾', '服务三农的银行'),
  bank('boc', '中国银行', '🇨🇳', '国际化程度最高'),
  bank('bcm', '交通银行', '🚀', '全国性股份制银行', true),
]
export const bindingBanks = [
  bank('icbc', '工商银行', '🏦'),
  bank('ccb', '建设银行', '🏛️'),
  bank('abc', '农业银行', '🌾'),
  bank('boc', '中国银行', '🇨🇳'),
  bank('bcm', '交通银行', '🚀', '', true),
  bank('psbc', '邮储银行', '✉️', '', true),
]
export const bankCodes = bindingBanks.map(({ code }) => code)

/** The codes of the banks that the user has connected. */
export const connectedBanks = (banks: unknown) =>
  listOf(banks)
    .map(fieldsOf)
    .filter(({ connected }) => connected === true)
    .map(({ code, bank }) => textOf(code || bank))

/** A bank that a page doesn't know shows its code. */
export const bankOf = (banks: readonly Bank[], code: string) =>
  banks.find(bank => bank.code === code) ?? bank(code, code, '🏦')

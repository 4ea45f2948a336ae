import { oneOf, text } from './fields'
import { limited, limitTexts, takes } from './limits'
import { cleaned, fieldsOf, type Id, idOf, lookUp, textOf, toNumber } from './value'

/** A category that the user keeps himself. Entries and budgets name it by its id. */
export interface AccountCategory {
  id: Id
  name: string
  icon: string
  remark: string
  /** 1 expense, 2 income */
  type: number
}

export const accountType = { expense: 1, income: 2 } as const
export const entryType = oneOf(accountType.expense, accountType.income).named('收支类型')

const categoryTexts = limitTexts('accountCategory', {
  name: { name: '分类名称', longest: 20 },
  remark: { name: '备注', longest: 100 },
})

export const categoryFields = takes('accountCategory', {
  name: limited(categoryTexts.name).required,
  icon: text(10).named('图标').chosen,
  remark: limited(categoryTexts.remark),
  type: entryType,
})

export const defaultCategoryIcon = '📁'
/** Where an entry counts that names no category. */
export const otherCategory = '其他'

export const normalizeCategory = (value?: unknown): AccountCategory => {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    name: textOf(record.name),
    icon: textOf(record.icon),
    remark: textOf(record.remark),
    type: toNumber(record.type) || 1,
  })
}

/** What a book begins with. */
const usualCategories = {
  expense: {
    餐饮: '🍜',
    交通: '🚇',
    购物: '🛍️',
    娱乐: '🎮',
    医疗: '💊',
    教育: '📚',
    居住: '🏠',
    通讯: '📱',
    服饰: '👕',
    美容: '💄',
    旅游: '✈️',
    [otherCategory]: '📦',
  },
  income: { 工资: '💼', 奖金: '🏆', 投资: '📈', 兼职: '🛠️', 礼金: '🧧', [otherCategory]: '📦' },
} as const
/** The same as records. Every device knows them by these ids: it is one set, wherever the book was opened first. */
export const firstCategories = (['expense', 'income'] as const).flatMap((kind, i) =>
  Object.entries(usualCategories[kind]).map(([name, icon]) =>
    normalizeCategory({ id: `temp_${kind}_${name}`, name, icon, type: i + 1 }),
  ),
)

/** What two of them were called before, in bookings and on devices that have been offline since. */
export const formerCategories = { 住房: '居住', 红包: '礼金' } as const

const categoryColors = {
  餐饮: '#FF6B6B',
  交通: '#4ECDC4',
  购物: '#45B7D1',
  娱乐: '#96CEB4',
  医疗: '#FFEAA7',
  居住: '#DDA0DD',
  教育: '#98D8C8',
  工资: '#51CF66',
  奖金: '#339AF0',
  兼职: '#FF922B',
  投资: '#CC5DE8',
  礼金: '#FF6B9D',
}
export const categoryColor = (name: string) => lookUp(categoryColors, name) ?? '#ADB5BD'

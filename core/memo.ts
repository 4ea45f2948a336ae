/*
 * Brings loose records into one full memo shape, and drafts into payloads. `normalizeMemo` fills
 * gaps with defaults and parses the tags into a list; `buildMemoPayload` joins them again and
 * falls back to the same category and colour. Searching and sorting return new arrays and leave
 * the one they are given as it was. The sample memos pass through `normalizeMemo` too, so they
 * have the same fields as the others.
 */
import { addDays, type DateTime, type Day, toDateTimeString } from './date'
import { flag, text, whole, words } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { datedTitle } from './month'
import {
  cleaned,
  compareTexts,
  type Draft,
  fieldsOf,
  finder,
  type Id,
  idField,
  idOf,
  joinList,
  lookUp,
  parseList,
  textOf,
  toNumber,
} from './value'

export interface Memo {
  id: Id
  title: string
  content: string
  category: string
  /** A hex colour or one of the names in `memoColorNames`. */
  color: string
  isPinned: boolean
  tags: string[]
  sortOrder: number
  /**
   * `normalizeMemo` writes one value to both times: whatever changes one has to change the other.
   */
  createTime: DateTime
  createdAt: DateTime
}

export const memoColorNames = {
  red: '#FEE2E2',
  orange: '#FFEDD5',
  yellow: '#FEF3C7',
  green: '#D1FAE5',
  blue: '#DBEAFE',
  purple: '#EDE9FE',
} as const

/**
 * Red and orange aren't in the palette, but a memo that holds one of these names still gets its
 * hex colour from `memoColor`.
 */
const { yellow, blue, green, purple } = memoColorNames
/** The colours that the list offers to write on. */
export const memoPalette = [yellow, blue, green, '#FCE7F3', purple, '#FFFFFF'] as const

const defaultColor = yellow

/** The colour that a memo shows. */
export const memoColor = (color: string): string => lookUp(memoColorNames, color) ?? (color || defaultColor)

export const memoTexts = limitTexts('memo', {
  title: usualTexts.title,
  content: { name: '内容', longest: 20_000 },
  tags: usualTexts.tags,
})

export const memoFields = takes('memo', {
  title: limited(memoTexts.title),
  content: limited(memoTexts.content),
  category: text(50).or('default').named('分类').chosen,
  color: text(20).named('颜色').chosen,
  isPinned: flag,
  tags: limited(memoTexts.tags, words),
  sortOrder: whole,
})

export function normalizeMemo(value?: unknown): Memo {
  const record = fieldsOf(value)
  // `||` also passes over an empty `createTime`, so '' falls back to `createdAt` just as a missing
  // one does.
  const createTime = toDateTimeString(record.createTime || record.createdAt)
  return cleaned(record, {
    id: idOf(record.id),
    title: textOf(record.title),
    content: textOf(record.content),
    category: textOf(record.category) || 'default',
    color: textOf(record.color) || defaultColor,
    isPinned: Boolean(record.isPinned),
    tags: parseList(record.tags),
    sortOrder: toNumber(record.sortOrder),
    createTime,
    createdAt: createTime,
  })
}

/** Fields that are left out take their defaults: an update passes the whole memo. */
export function buildMemoPayload(memo: Draft<Memo>) {
  // Neither time is among these fields: a draft with another `createTime` gives the same payload.
  return {
    ...idField(memo),
    title: textOf(memo.title).trim(),
    content: textOf(memo.content).trim(),
    category: textOf(memo.category) || 'default',
    isPinned: Boolean(memo.isPinned),
    color: textOf(memo.color) || defaultColor,
    tags: joinList(memo.tags),
    sortOrder: toNumber(memo.sortOrder),
  }
}

export function searchMemos(memos: readonly Memo[], search: string) {
  const isFound = finder(search)
  return memos.filter(({ title, content }) => isFound(title, content))
}

/** The newest first, the pinned ones by themselves. */
export function sortMemos(memos: readonly Memo[]) {
  // `sort` works in place, so it gets a copy. Both filters keep this order, and `sortOrder` has no
  // say in it.
  const sorted = [...memos].sort((a, b) => compareTexts(b.createTime, a.createTime))
  return { pinned: sorted.filter(memo => memo.isPinned), others: sorted.filter(memo => !memo.isPinned) }
}

/** "1月31日 09:30" */
export const memoTime = ({ createTime }: Memo, today: Day) =>
  createTime ? `${datedTitle(createTime.slice(0, 10), today)} ${createTime.slice(11, 16)}` : '刚刚'

/**
 * The place of a pair decides the rest in `sampleMemos`: the first is pinned, dated today and has
 * `sortOrder` 100, the fourth is dated three days earlier and has 70.
 */
const samples = [
  ['购物清单', '牛奶、面包、鸡蛋、蔬菜\n苹果、香蕉\n洗发水、沐浴露'],
  ['会议要点', 'Q2目标复盘\n确认新项目启动时间\n团队人员安排讨论'],
  ['读书笔记', '《深度工作》核心观点：\n1. 深度工作能力日益稀缺\n2. 浮浅工作要有意识地限制'],
  ['健身计划', '周一：胸背\n周三：腿部\n周五：肩臂\n每次30-45分钟'],
]
/** What the list holds for those who aren't signed in. */
export const sampleMemos = (today: Day) =>
  samples.map(([title, content], i) =>
    normalizeMemo({
      id: `prototype-memo-${i + 1}`,
      title,
      content,
      color: memoPalette[i],
      isPinned: i === 0,
      sortOrder: 100 - 10 * i,
      createTime: `${addDays(today, -i)}T17:27:00`,
    }),
  )

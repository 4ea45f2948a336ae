// The longest texts that the server keeps of each kind of record. The app checks them before a change waits for hours
// to be refused. They leave room above what the forms take: a task's time range travels in its description.
import type { DataType } from './change'
import type { Fields } from './value'
import { textOf } from './value'

export interface Limit {
  /** What the field is called on screen. */
  name: string
  longest: number
}
type Limits = Record<string, Limit>

const title: Limit = { name: '标题', longest: 200 }
const remark: Limit = { name: '备注', longest: 500 }
const tags: Limit = { name: '标签', longest: 500 }

export const textLimits = {
  task: { title, description: { name: '描述', longest: 2000 }, tags },
  memo: { title, content: { name: '内容', longest: 20_000 }, tags },
  goal: { title, description: { name: '描述', longest: 1000 } },
  countdown: { title, description: { name: '描述', longest: 1000 } },
  diary: { title, content: { name: '内容', longest: 20_000 }, tags },
  schedule: {
    courseName: { name: '课程名', longest: 200 },
    teacher: { name: '教师姓名', longest: 100 },
    classroom: { name: '教室', longest: 100 },
    remark,
  },
  account: { remark, tags },
  period: { remark, notes: { name: '备注', longest: 1000 } },
} satisfies Partial<Record<DataType, Limits>>

/** What the user is told about a text that is too long; nothing when all fit. */
export function tooLong(dataType: DataType, data: Fields): string | undefined {
  const limits: Limits = dataType in textLimits ? textLimits[dataType as keyof typeof textLimits] : {}
  const over = Object.entries(limits).find(([field, { longest }]) => [...textOf(data[field])].length > longest)
  return over && `${over[1].name}最多 ${over[1].longest} 字`
}

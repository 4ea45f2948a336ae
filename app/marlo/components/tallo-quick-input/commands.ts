// What becomes of a line. A feature that can be written or spoken to has its line in `savers`.
import type { SyncState } from '#core/change'
import { toDateTimeString } from '#core/date'
import { readLine } from '#core/line'
import type { Booking } from '#core/line-booking'
import { unclearSums } from '#core/line-preview'
import { yuanText } from '#core/money'
import type { Fields, Id } from '#core/value'
import { useAccountStore } from '@/marlo/store/account'
import { useAccountCategoryStore } from '@/marlo/store/accountCategory'
import { useAccountWalletStore } from '@/marlo/store/accountWallet'
import { useDiaryStore } from '@/marlo/store/diary'
import { useMemoStore } from '@/marlo/store/memo'
import { useTodoStore } from '@/marlo/store/todo'
import { complain, toast } from '@/phone/feedback'

/** A line as it would be saved now, in the user's own categories and wallets. */
export function readNow(line: string) {
  const categories = useAccountCategoryStore()
  return readLine(line, toDateTimeString(new Date()), {
    categories: categories.list,
    wallets: useAccountWalletStore().list,
    categoryNameOf: (usual, type) => categories.find(categories.idOf(usual, type) ?? '')?.name ?? usual,
  })
}

interface Saver {
  /** What a record is called, and what it is to make one. */
  name: string
  making: string
  /** Answers the record, nothing when it was refused. */
  save(draft: Fields): Promise<(SyncState & { id: Id }) | null>
}
/** A day keeps one entry: what is said later joins it. */
async function writeDiary(draft: Fields) {
  const store = useDiaryStore()
  const entry = await store.lookUpDay(String(draft.diaryDate))
  return entry
    ? store.updateDiary({ id: entry.id, content: `${entry.content}\n${draft.content}` })
    : store.createDiary(draft)
}

const savers: Partial<Record<string, Saver>> = {
  add_task: { name: '任务', making: '任务创建', save: draft => useTodoStore().createTask(draft) },
  add_memo: { name: '备忘', making: '备忘创建', save: draft => useMemoStore().createMemo(draft) },
  add_diary: { name: '日记', making: '日记创建', save: writeDiary },
  add_account: { name: '记账', making: '记账', save: draft => useAccountStore().createAccount(draft) },
}

type Outcome = { record: { id: Id }; command: string } | { left: string }
const leave = (left: string, why: string): Outcome => {
  toast(why, { duration: 2000 })
  return { left }
}

const lineOf = (bookings: Booking[]) =>
  `记账 ${bookings.map(({ accountDate, remark, amount }) => `${accountDate} ${remark} ${amount}元`).join('，')}`

/**
 * Answers the record that was made, or the text that is left for the user to see to. What he saw it read as counts: later
 * "明天" is another day.
 */
export async function runLine(line: string, reading = readNow(line)): Promise<Outcome> {
  const { command, isSaid, record: draft } = reading
  if (command.startsWith('query')) return leave('', `暂不支持该指令: ${command}`)
  if (command === 'add_account' && !reading.bookings) return leave(line, `金额${unclearSums}`)
  if (!draft) return leave(line, `指令解析失败：没有${command === 'add_account' ? '金额' : '内容'}`)
  const saver = savers[command]
  if (!saver) return leave(line, `命令已识别：${command}，暂不支持自动创建`)

  toast('')
  const record = await saver.save(draft)
  if (!record) {
    complain(`${saver.making}失败，已填入输入框`, { duration: 2000 })
    return { left: line }
  }
  const further = (command === 'add_account' && reading.bookings?.slice(1)) || []
  for (const [i, booking] of further.entries())
    if (!(await saver.save(booking))) return leave(lineOf(further.slice(i)), `已记账 ${i + 1} 笔，其余的没有保存`)
  const booked = further.length
    ? ` ${further.length + 1} 笔`
    : 'amount' in draft && ` ${draft.categoryName} ${yuanText(draft.amount)}`
  if (record.syncState === 'waiting')
    toast(`${saver.name}${booked ? `${booked} ` : ''}已加入离线队列，联网后自动同步`, {
      icon: 'success',
      duration: 2500,
    })
  else toast(booked ? `已记账${booked}` : `${isSaid ? saver.making : '创建'}成功`, { icon: 'success' })
  return { record, command }
}

/** What was heard. Without a command or a day it may be anything: it goes into the field. */
export async function runVoiceCommand(line: string): Promise<Outcome> {
  const { command, isSaid, record } = readNow(line)
  const isClear = isSaid || command !== 'add_task' || record.dueDate !== ''
  return isClear ? runLine(line) : leave(line, '未识别为语音命令，已填入输入框')
}

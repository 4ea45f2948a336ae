// What a spoken command does. A feature that can be spoken to has its line in `savers`.
import type { SyncState } from '#core/change'
import { toDateTimeString } from '#core/date'
import type { Fields } from '#core/value'
import { commandBuilders, parseVoiceCommand } from '#core/voice-command'
import { useAccountStore } from '@/marlo/store/account'
import { useDiaryStore } from '@/marlo/store/diary'
import { useMemoStore } from '@/marlo/store/memo'
import { useTodoStore } from '@/marlo/store/todo'
import { isToastShown, toast } from '@/phone/feedback'

interface Saver {
  /** What a record is called, and what it is to make one. */
  name: string
  making: string
  /** Answers the record, nothing when it was refused. */
  save(draft: Fields): Promise<(SyncState & object) | null>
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

type Outcome = { record: object } | { left: string }
const leave = (left: string, why: string): Outcome => {
  toast(why, { duration: 2000 })
  return { left }
}

/** Answers the record that was made, or the text that is left for the user to see to. */
export async function runVoiceCommand(line: string): Promise<Outcome> {
  const parsed = parseVoiceCommand(line)
  const { command, content } = parsed
  if (!command) return leave(line, '未识别为语音命令，已填入输入框')
  if (!(command in commandBuilders)) return leave('', `暂不支持该指令: ${command}`)
  const draft = commandBuilders[command as keyof typeof commandBuilders](parsed, toDateTimeString(new Date()))
  if (!draft) return leave(line, '指令解析失败')
  const saver = savers[command]
  if (!saver) return leave(line, `命令已识别：${command}，暂不支持自动创建`)

  toast('')
  const record = await saver.save(draft)
  // whoever refused has said why
  if (!record) return isToastShown() ? { left: content } : leave(content, `${saver.making}失败，已填入输入框`)
  const isWaiting = record.syncState === 'waiting'
  if (isWaiting) toast(`${saver.name}已加入离线队列，联网后自动同步`, { icon: 'success', duration: 2500 })
  else toast(`${saver.making}成功`, { icon: 'success' })
  return { record }
}

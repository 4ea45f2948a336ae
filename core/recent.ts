// What was written last, whatever it was: for the page that gathers all records.
import type { AccountEntry } from './account'
import type { Day } from './date'
import type { Diary } from './diary'
import type { Memo } from './memo'
import { paddedDate } from './month'
import type { PeriodRecord } from './period'
import { compareTexts, textOf } from './value'

interface Activity {
  key: string
  kind: 'memo' | 'diary' | 'account' | 'period'
  title: string
  desc: string
  /** A day, or a moment; '' where it isn't known. */
  time: string
}

interface Records {
  memos: readonly (Pick<Memo, 'id' | 'title' | 'content' | 'createTime'> & { updateTime?: unknown })[]
  /** The newest first, as the entries and periods. */
  diaries: readonly Pick<Diary, 'id' | 'title' | 'content' | 'date'>[]
  entries: readonly Pick<AccountEntry, 'id' | 'type' | 'amount' | 'category' | 'note' | 'date'>[]
  periods: readonly Pick<PeriodRecord, 'id' | 'date' | 'duration'>[]
}

/** The five newest of the last few of each kind. Only what is of today says so. */
export function recentActivity({ memos, diaries, entries, periods }: Records, today: Day): Activity[] {
  const told = (time: string, now: string, later: string) => (!time || time.startsWith(today) ? now : later)
  const all: Activity[] = [
    ...memos.slice(0, 2).map(({ id, title, content, updateTime, createTime }) => {
      const time = textOf(updateTime) || createTime
      return {
        key: `memo-${id}`,
        kind: 'memo' as const,
        title: title || '备忘录',
        desc: content || told(time, '刚刚记录了一条新内容', '记录了一条新内容'),
        time,
      }
    }),
    ...diaries.slice(0, 2).map(({ id, title, content, date }) => ({
      key: `diary-${id}`,
      kind: 'diary' as const,
      title: title || told(date, '今日日记', '日记'),
      desc: content || told(date, '记录了今天的心情', '记录了当天的心情'),
      time: date,
    })),
    ...entries.slice(0, 1).map(({ id, type, amount, category, note, date }) => ({
      key: `account-${id}`,
      kind: 'account' as const,
      title: `${type === 'income' ? '收入' : '支出'} ¥${Math.round(amount)}`,
      desc: `${category || '未分类'} · ${note || told(date, '刚刚记了一笔', '记了一笔')}`,
      time: date,
    })),
    ...periods.slice(0, 1).map(({ id, date, duration }) => ({
      key: `period-${id}`,
      kind: 'period' as const,
      title: '身体记录已更新',
      desc: `${paddedDate(date)} · 持续 ${duration || '-'} 天`,
      time: date,
    })),
  ]
  return all.sort((one, other) => compareTexts(other.time, one.time)).slice(0, 5)
}

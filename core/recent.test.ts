/*
 * Checks which records recentActivity picks, in what order, and how it words those without a title
 * or text of their own.
 */
import { expect, test } from 'vitest'
import { recentActivity } from './recent'

test('the newest of the last few records of each kind; only what is of today is from just now', () => {
  const memo = (id: number, createTime: string, more = {}) => ({ id, title: '', content: '', createTime, ...more })
  const diary = (id: number, date: string) => ({ id, title: '好日子', content: '晴', date })
  const entry = { id: 1, type: 'expense' as const, amount: 35.6, category: '', note: '', date: '2027-01-08' }
  const activities = recentActivity(
    {
      memos: [
        memo(1, '2027-01-01T08:00:00', { updateTime: '2027-01-09T08:00:00' }),
        memo(2, ''),
        memo(3, '2027-01-31'),
      ],
      diaries: [diary(1, '2027-01-10'), diary(2, '2027-01-05')],
      entries: [entry],
      periods: [{ id: 1, date: '2027-01-02', duration: 0 }],
    },
    '2027-01-09',
  )
  // Memo 3 has the latest date but is third in its list, so it is cut before the sorting. Six
  // records remain; memo 2, whose time is empty, sorts last and falls off the five.
  expect(activities.map(({ key, title, desc }) => `${key} ${title} ${desc}`)).toEqual([
    'diary-1 好日子 晴',
    'memo-1 备忘录 刚刚记录了一条新内容',
    'account-1 支出 ¥36 未分类 · 记了一笔',
    'diary-2 好日子 晴',
    'period-1 身体记录已更新 01月02日 · 持续 - 天',
  ])
})

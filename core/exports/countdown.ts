/*
 * Exports countdowns both as spreadsheet rows and as entries of the Markdown document.
 */
import { type Countdown, countdownType, daysLeft } from '../countdown'
import type { Exported } from '../export'
import { bold } from '../markdown'
import { fieldsOf } from '../value'

export default {
  row: countdown => ({
    ID: countdown.id,
    标题: countdown.title,
    目标日期: countdown.targetDate,
    类型: countdownType(countdown.type).label,
    创建时间: fieldsOf(countdown).createTime,
  }),
  heading: '## 🎉 纪念日',
  // The first line follows the entry's number, the others are indented beneath it; the days left
  // depend on the today passed in.
  lines: (countdown, today) => [
    bold(countdown.title),
    `- 目标日期：${countdown.targetDate}`,
    `- 剩余天数：${daysLeft(countdown, today)} 天`,
  ],
} satisfies Exported<Countdown>

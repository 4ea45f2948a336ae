/*
 * Gives a period record one spreadsheet row; a cycle of 0 becomes an empty cell, not a zero.
 */
import type { Exported } from '../export'
import type { PeriodRecord } from '../period'

export default {
  row: period => ({
    开始日期: period.startDate,
    结束日期: period.endDate,
    周期天数: period.cycle || '',
    症状: period.symptoms.join('、'),
    流量: period.flow,
    备注: period.notes,
  }),
} satisfies Exported<PeriodRecord>

/*
 * Saves period records as a CSV file. Each column pairs its heading with the function that reads
 * its cell, so headings and cells keep the same order.
 */
import { toCsv } from '#core/csv'
import type { PeriodRecord } from '#core/period'
import { saveFile } from '@/phone/files'

const columns: [string, (record: PeriodRecord) => string | number][] = [
  ['日期', record => record.startDate],
  ['经量', record => record.flow],
  ['持续天数', record => record.duration],
  ['周期', record => record.cycle],
  ['备注', record => record.notes || record.remark],
]
/** All records as a table that any spreadsheet opens. */
export function savePeriodRecords(records: readonly PeriodRecord[], today: string) {
  // Empty, missing and 0 alike become '-'.
  const rows = records.map(record => columns.map(([, read]) => read(record) || '-'))
  saveFile(`生理期记录-${today}.csv`, toCsv([columns.map(([name]) => name), ...rows]))
}

import type { PeriodRecord } from '#core/period'
import { saveFile } from '@/phone/files'

const columns: [string, (record: PeriodRecord) => string | number][] = [
  ['日期', record => record.startDate],
  ['经量', record => record.flow],
  ['持续天数', record => record.duration],
  ['周期', record => record.cycle],
  ['备注', record => record.notes || record.remark],
]
/** Spreadsheets take a text that begins like a formula for one. */
const cell = (value: string | number) =>
  `"${String(value || '-')
    .replace(/^[=+@-](?=.)/, "'$&")
    .replace(/"/g, '""')}"`

/** All records as a table that any spreadsheet opens. */
export function savePeriodRecords(records: readonly PeriodRecord[], today: string) {
  const rows = [columns.map(([name]) => name), ...records.map(record => columns.map(([, read]) => read(record)))]
  saveFile(`生理期记录-${today}.csv`, `\ufeff${rows.map(row => row.map(cell).join()).join('\r\n')}`)
}

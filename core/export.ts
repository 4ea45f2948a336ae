// A user's records as a file of his own. What it tells of each kind stands in exports/.
import { toCsv } from './csv'
import type { Day } from './date'
import { declaredKinds, listNameOf } from './kinds'

export const exportFormats = {
  json: { name: 'JSON', extension: 'json' },
  csv: { name: 'CSV', extension: 'csv' },
  markdown: { name: 'Markdown', extension: 'md' },
}
export type ExportFormat = keyof typeof exportFormats

/** All lists by their names, with the records as the app has them. */
export type ExportedData = Readonly<Record<string, readonly object[]>>

/** What a file in exports/ tells of a kind. */
export interface Exported<Item extends object> {
  /** A record's row in a spreadsheet, by the headings of its columns. */
  row(record: Item, data: ExportedData): Record<string, unknown>
  /** Its table stands before the others: it is what spreadsheets are for. */
  isFirst?: true
  /** The kind's place in a document, and what stands there of a record, line by line. Others are only counted. */
  heading?: string
  lines?(record: Item, today: Day): string[]
}
const files = import.meta.glob<Exported<object>>('./exports/*.ts', { eager: true, import: 'default' })

/** Each kind with its records, in the order of the kinds. */
const tablesOf = (data: ExportedData) =>
  [...declaredKinds].flatMap(([kind, { label }]) => {
    const told = files[`./exports/${kind}.ts`]
    return told ? [{ label, told, records: data[listNameOf(kind)] ?? [] }] : []
  })

const exportAsJson = (data: ExportedData, now: Date) =>
  JSON.stringify({ exportTime: now.toISOString(), version: '1.0.0', ...data }, null, 2)

const exportAsCsv = (data: ExportedData) =>
  toCsv(
    tablesOf(data)
      .filter(({ records }) => records.length)
      .sort((a, b) => Number(b.told.isFirst ?? false) - Number(a.told.isFirst ?? false))
      .flatMap(({ label, told, records }) => {
        const rows = records.map(record => told.row(record, data))
        return [[`=== ${label} ===`], Object.keys(rows[0]!), ...rows.map(Object.values), []]
      }),
  )

function exportAsMarkdown(data: ExportedData, now: Date, today: Day) {
  const tables = tablesOf(data)
  return [
    '# Tallora 数据导出',
    '',
    `导出时间：${now.toLocaleString('zh-CN')}`,
    '',
    '---',
    '',
    '## 📊 数据统计',
    '',
    ...tables.map(({ label, records }) => `- ${label}数量：${records.length}`),
    '',
    '---',
    '',
    ...tables.flatMap(({ told: { heading, lines }, records }) => {
      if (!heading || !lines || !records.length) return []
      const entries = records.flatMap((record, i) => {
        const [first, ...rest] = lines(record, today)
        return [`${i + 1}. ${first}`, ...rest.map(line => `   ${line}`), '']
      })
      return [heading, '', ...entries, '']
    }),
  ].join('\n')
}

const writers = { json: exportAsJson, csv: exportAsCsv, markdown: exportAsMarkdown }

/** The file's name and its text. */
export const exportFile = (format: ExportFormat, data: ExportedData, now: Date, today: Day) => ({
  name: `tallora_data_${today.replaceAll('-', '')}.${exportFormats[format].extension}`,
  text: writers[format](data, now, today),
})

/** Heads of tables, and telephone numbers: they begin like formulas, and nothing in them can run. */
const harmless = /^(=== .* ===|[+-][\d ()-]+)$/

/**
 * Spreadsheets take a text that begins like a formula for one, and much else for a number or a day: 0123 loses its zero, a
 * long one its end, and seat 3-12 is in March. Behind a tab they are texts, and the tab doesn't show; it stands in quotes,
 * since some take it for the end of the cell. What would then run as a formula has an apostrophe, which does show.
 */
function cell(value: unknown) {
  const isText = typeof value === 'string'
  const plain = isText && !harmless.test(value) ? value.replace(/^[=+@\t\r-](?=.)/s, "'$&") : String(value ?? '')
  const isMistaken = /^(0\d+|\d{12,}|\d+[-/e]\d+)$/i.test(plain) || (isText && harmless.test(plain))
  const text = isMistaken ? `\t${plain}` : plain
  return /[",\t\r\n]/.test(text) ? `"${text.replace(/"/g, '""')}"` : text
}

/** A table that spreadsheets open with its Chinese whole, and with the line breaks inside its cells. */
export const toCsv = (rows: readonly (readonly unknown[])[]) =>
  `\ufeff${rows.map(row => row.map(cell).join()).join('\r\n')}`

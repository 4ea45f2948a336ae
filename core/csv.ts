/**
 * Spreadsheets take a text that begins like a formula for one, and much else for a number or a day: 0123 loses its zero, a
 * long one its end, and seat 3-12 is in March. Behind a tab they are texts, and the tab doesn't show; it stands in quotes,
 * since some take it for the end of the cell.
 */
function cell(value: unknown) {
  const plain = typeof value === 'string' ? value.replace(/^[=+@\t\r-](?=.)/s, "'$&") : String(value ?? '')
  const text = plain.replace(/^(0\d+|\d{12,}|\d+[-/e]\d+)$/i, '\t$&')
  return /[",\t\r\n]/.test(text) ? `"${text.replace(/"/g, '""')}"` : text
}

/** A table that spreadsheets open with its Chinese whole, and with the line breaks inside its cells. */
export const toCsv = (rows: readonly (readonly unknown[])[]) =>
  `\ufeff${rows.map(row => row.map(cell).join()).join('\r\n')}`

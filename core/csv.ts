/**
 * Spreadsheets take a text that begins like a formula for one, and digits for a number: 0123 loses its zero, a long one
 * its end. Behind a tab they are a text, and the tab doesn't show.
 */
function cell(value: unknown) {
  const plain = typeof value === 'string' ? value.replace(/^[=+@\t\r-](?=.)/s, "'$&") : String(value ?? '')
  const text = plain.replace(/^(0\d+|\d{12,})$/, '\t$&')
  return /[",\r\n]/.test(text) ? `"${text.replace(/"/g, '""')}"` : text
}

/** A table that spreadsheets open with its Chinese whole, and with the line breaks inside its cells. */
export const toCsv = (rows: readonly (readonly unknown[])[]) =>
  `\ufeff${rows.map(row => row.map(cell).join()).join('\r\n')}`

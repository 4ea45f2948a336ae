/** Spreadsheets take a text that begins like a formula for one. */
function cell(value: unknown) {
  const text = typeof value === 'string' ? value.replace(/^[=+@\t\r-](?=.)/s, "'$&") : String(value ?? '')
  return /[",\r\n]/.test(text) ? `"${text.replace(/"/g, '""')}"` : text
}

/** A table that spreadsheets open with its Chinese whole, and with the line breaks inside its cells. */
export const toCsv = (rows: readonly (readonly unknown[])[]) =>
  `\ufeff${rows.map(row => row.map(cell).join()).join('\r\n')}`

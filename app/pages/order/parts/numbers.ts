interface Part {
  text: string
  /** What it can be tapped for, or stands out as; nothing for words. */
  kind?: 'phone' | 'number'
}

/**
 * Takes a courier's text apart. Digits before its last mobile number are words: of a street, or of a counter. A landline is
 * a number.
 */
export function numbersIn(content: string): Part[] {
  const texts = content.split(/(1[3-9]\d{9})/)
  const end = texts.pop()!.split(/(\d+)/)
  return [
    ...texts.map((text, i): Part => (i % 2 ? { text, kind: 'phone' } : { text })),
    ...end.map((text, i): Part => (i % 2 ? { text, kind: 'number' } : { text })),
  ].filter(({ text }) => text)
}

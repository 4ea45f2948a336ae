// What people typed, in a Markdown document: it shows as it was typed.
export const plain = (text: string) => text.replace(/[*_[\]]/g, '\\$&')
export const bold = (text: string) => `**${plain(text)}**`

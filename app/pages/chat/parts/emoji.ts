/**
 * Turns bracketed words in a chat text into emoji images and lays the emoji out in pages. The
 * table gives each word its file name, and both the pages and withEmoji read the list built from
 * it.
 */
const names = {
  微笑: 'smile',
  大笑: 'laugh',
  开心: 'grin',
  笑哭: 'joy',
  眨眼: 'wink',
  害羞: 'shy',
  喜欢: 'love',
  亲亲: 'kiss',
  酷: 'cool',
  偷笑: 'giggle',
  平静: 'calm',
  无语: 'silent',
  惊讶: 'surprised',
  流汗: 'sweat',
  难过: 'sad',
  流泪: 'tear',
  大哭: 'cry',
  生气: 'angry',
  困: 'sleepy',
  爱心: 'heart',
  赞: 'thumb',
  礼物: 'gift',
  花: 'flower',
  蛋糕: 'cake',
  咖啡: 'coffee',
  庆祝: 'party',
  火箭: 'rocket',
}

export interface Emoji {
  /** What stands for it in a text: "[微笑]". */
  name: string
  file: string
}
export const emojiList: Emoji[] = Object.entries(names).map(([name, file]) => ({
  name: `[${name}]`,
  file: `${file}.svg`,
}))
export const emojiFolder = '/static/img/chat/emoji/'

const pageSize = 14
/**
 * The 27 names fill pages of 14 and 13. The two starts are fixed, so a 29th name would be on no
 * page.
 */
export const emojiPages = [0, pageSize].map(start => emojiList.slice(start, start + pageSize))

/** A text in pieces: words as they were typed, and emoji. */
export const withEmoji = (text: string): (string | Emoji)[] =>
  text
    .split(/(\[[^[\]]+\])/)
    .filter(Boolean)
    .map(piece => emojiList.find(({ name }) => name === piece) ?? piece)

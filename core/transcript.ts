import { numberOf } from './numeral'
import { textOf } from './value'
import { isNoHour } from './when'

const clockNumber =
  /(?:十[一二三四五六七八九]?|[一二三四五六七八九]十[一二三四五六七八九]?|[零一二两三四五六七八九])(?=[点时]|分(?!之))/g
const question = /吗|么|哪|什么|怎么|如何|为什么|何时|何地|谁/

/** What was heard, as one would write it: 「明天下午三点开会#工作」 becomes 「明天下午3点开会 #工作。」. */
export function normalizeTranscript(value: unknown) {
  const text = textOf(value).trim()
  const counted = text.replace(clockNumber, (number, at: number) => {
    if (isNoHour(text.slice(at))) return number
    // 买一点水果 and 十分开心 name no time
    const isTime = !/^(?:一点|十分)/.test(text.slice(at)) || /[午晚晨天点时]$/.test(text.slice(0, at))
    return isTime ? String(numberOf(number)) : number
  })
  const end = !text || /[。！？.!?；;，,]$/.test(text) ? '' : question.test(text) ? '？' : '。'
  return (counted + end).replace(/\s+/g, ' ').replace(/([^ ])#/g, '$1 #')
}

/*
 * Formats points in time and copies text with a toast for either outcome; callers reach both
 * through the one exported object.
 */
import { toDateString, toTimeString } from '#core/date'
import { copy } from '@/phone/clipboard'
import { toast } from '@/phone/feedback'

/** A point in time in the form of `pattern`: 'yyyy-mm-dd hh:MM:ss'. */
function timeFormat(value: unknown, pattern = 'yyyy-mm-dd') {
  const [yyyy = '', mm = '', dd = ''] = toDateString(value).split('-')
  const [hh = '', MM = '', ss = ''] = toTimeString(value, true).split(':')
  // Case tells them apart: mm is the month, MM the minutes.
  const parts: Record<string, string> = { yyyy, mm, dd, hh, MM, ss }
  // No year means no date: the answer is then empty, whatever the pattern.
  return yyyy && pattern.replace(/yyyy|mm|dd|hh|MM|ss/g, name => parts[name] ?? '')
}

async function copyText(text: string, done = '复制成功') {
  try {
    await copy(text)
    toast(done)
  } catch {
    toast('复制失败')
  }
}

export const helper = { toast: (text: string) => toast(text), copyText, timeFormat }

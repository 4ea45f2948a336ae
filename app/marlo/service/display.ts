// How the whole app writes: its type size, its typeface, and the language of dates. The device keeps the choice.
import { reactive } from 'vue'
import { dateLanguage } from '#core/month'
import { isEqual } from '#core/value'
import { userChanged } from '@/marlo/seams'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { scaleText, styleRoot } from '@/phone/root'

export const languages = [
  { value: 'zh-CN', text: '简体中文' },
  { value: 'en-US', text: 'English' },
]
/** "中" is the phone's own text size, and the others are measured by it. */
export const fontSizes = [
  { value: 'small', text: '小', size: 0.875 },
  { value: 'medium', text: '中', size: 1 },
  { value: 'large', text: '大', size: 1.125 },
  { value: 'xlarge', text: '特大', size: 1.25 },
]
/** The first names are for digits and Latin letters, those behind them bring Chinese. */
export const fontFamilies = [
  { value: 'default', text: '默认', fonts: '' },
  { value: 'serif', text: '衬线', fonts: 'Georgia, "Times New Roman", Times, "Songti SC", "Noto Serif CJK SC", serif' },
  { value: 'round', text: '圆体', fonts: '"Varela Round", Nunito, Quicksand, "Yuanti SC", YouYuan, sans-serif' },
  { value: 'monospace', text: '等宽', fonts: '"SF Mono", Monaco, "Courier New", monospace' },
]

const choices = {
  language: { key: 'tallora-language', options: languages, usual: 'zh-CN' },
  fontSize: { key: 'tallora-font-size', options: fontSizes, usual: 'medium' },
  fontFamily: { key: 'tallora-font-family', options: fontFamilies, usual: 'default' },
}
export type Display = Record<keyof typeof choices, string>

const known = (name: keyof Display, value: unknown) =>
  choices[name].options.find(option => option.value === value)?.value ?? choices[name].usual
const names = Object.keys(choices) as (keyof Display)[]
const kept = () => Object.fromEntries(names.map(name => [name, known(name, getStorageSync(choices[name].key))]))

export const display = reactive(kept() as Display)
dateLanguage.read = () => display.language

/** Once at the start, and whenever something else is chosen. */
export function showDisplay() {
  const { size } = fontSizes.find(({ value }) => value === display.fontSize)!
  scaleText(size)
  styleRoot({
    '--tl-font-family': fontFamilies.find(({ value }) => value === display.fontFamily)!.fonts,
  })
}

export function setDisplay(change: Partial<Record<keyof Display, unknown>>) {
  const before = { ...display }
  for (const name of names) {
    if (!change[name]) continue
    display[name] = known(name, change[name])
    setStorageSync(choices[name].key, display[name])
  }
  // at each start the server tells what the device knows: nothing is to be measured and drawn once more for that
  if (!isEqual(before, display)) showDisplay()
}

userChanged.join(() => {
  Object.assign(display, kept())
  showDisplay()
})

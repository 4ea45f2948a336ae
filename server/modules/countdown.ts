import { countdownTexts } from '#core/countdown'
import { day, flag, limited, text, whole } from '../fields'
import { records } from '../records'
import { routes } from '../routes'

const { title, description } = countdownTexts

const countdowns = records(
  'countdown',
  {
    title: limited(title),
    targetDate: day.named('日期'),
    type: whole.or(1).named('类型'),
    isRepeat: flag,
    description: limited(description),
    icon: text(50).or('calendar'),
    backgroundColor: text(20).named('颜色'),
    sortOrder: whole,
  },
  { trash: 3 },
)

export default routes('/tallora/countdown', countdowns.crud)

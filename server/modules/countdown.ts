import { countdownTexts } from '#core/countdown'
import { anniversaryReminders, anniversaryTime, daysAt } from '#core/reminder'
import { day, flag, limited, text, whole } from '../fields'
import { records } from '../records'
import { reminds } from '../reminders'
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
  { offline: true },
)

reminds('ANNIVERSARY', (user, span) =>
  daysAt(anniversaryTime, span).flatMap(day => anniversaryReminders(countdowns.find(user), day)),
)

export default routes('/tallora/countdown', countdowns.crud)

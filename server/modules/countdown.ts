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
  { offline: true, most: 1000 },
)

reminds('ANNIVERSARY', (user, span) => {
  const days = daysAt(anniversaryTime, span)
  const all = days.length ? countdowns.find(user) : []
  return days.flatMap(day => anniversaryReminders(all, day))
})

export default routes('/tallora/countdown', countdowns.crud)

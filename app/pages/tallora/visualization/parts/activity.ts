import { addDays, type Day, weekdayOf } from '#core/date'
import { addMonths } from '#core/month'
import { today } from '@/marlo/helper/today'

const between = (least: number, most: number) => least + Math.floor(Math.random() * (most - least + 1))

/** Invented counts for each day of so many months; a day is active with a chance that may depend on its weekday. */
export function activity(months: number, chance: number | ((weekday: number) => number), least = 1, most = 10) {
  const activities: Record<Day, number> = {}
  for (let day = addMonths(today.value, -months); day <= today.value; day = addDays(day, 1)) {
    const isActive = Math.random() < (typeof chance === 'number' ? chance : chance(weekdayOf(day)))
    activities[day] = isActive ? between(least, most) : 0
  }
  return { activities }
}

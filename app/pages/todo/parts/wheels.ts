// Wheels on which a day and a time are chosen, and what they then say.
import { addDays, type DateTime, type Day } from '#core/date'

const count = (from: number, to: number, unit: string) =>
  Array.from({ length: to - from + 1 }, (_, i) => ({
    value: String(from + i).padStart(2, '0'),
    text: `${from + i}${unit}`,
  }))
const dayAndTime = [count(1, 31, '日'), count(0, 23, '时'), count(0, 59, '分')]

/** This year and the next; for a date of long ago, its year too. */
export const yearWheels = (today: Day, chosen: DateTime) => {
  const year = Number(today.slice(0, 4))
  return [count(Math.min(year, Number(chosen.slice(0, 4))), year + 1, '年'), count(1, 12, '月'), ...dayAndTime]
}

/** The months from this one to the same one next year. */
export function monthWheels(today: Day) {
  const [year = 0, month = 0] = today.split('-').map(Number)
  const months = Array.from({ length: 13 }, (_, i) => {
    const value = new Date(Date.UTC(year, month - 1 + i)).toISOString().slice(0, 7)
    return { value, text: `${Number(value.slice(5))}月` }
  })
  return [months, ...dayAndTime]
}

/** ['2027', '02', '31', '09', '30'], or with the month in one: a day that the month lacks falls into the next. */
export function momentOf(chosen: readonly string[]): DateTime {
  const [day, hour, minute] = chosen.slice(-3)
  return `${addDays(`${chosen.slice(0, -3).join('-')}-01`, Number(day) - 1)}T${hour}:${minute}:00`
}

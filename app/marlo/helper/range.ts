const lastMoment = (next: Date) => new Date(next.getTime() - 1)

/** The first and the last moment of the month, local time. */
export function thisMonthRange(now = new Date()): [Date, Date] {
  const [year, month] = [now.getFullYear(), now.getMonth()]
  return [new Date(year, month, 1), lastMoment(new Date(year, month + 1, 1))]
}

/** The first and the last moment of the week, which begins on Monday. */
export function thisWeekRange(now = new Date()): [Date, Date] {
  const [year, month] = [now.getFullYear(), now.getMonth()]
  const monday = now.getDate() - ((now.getDay() + 6) % 7)
  return [new Date(year, month, monday), lastMoment(new Date(year, month, monday + 7))]
}

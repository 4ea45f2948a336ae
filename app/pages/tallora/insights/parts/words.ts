/*
 * Writes a day, or a span of two, as short text.
 */
import type { Day } from '#core/date'
import { paddedDate } from '#core/month'

/** "01/31" */
export const slashed = (day: Day) => day.slice(5, 10).replace('-', '/')
/**
 * Needs both ends: with one missing it gives an empty text, not half a span.
 */
export const period = ({ startDate, endDate }: { startDate?: Day; endDate?: Day }) =>
  startDate && endDate ? `${slashed(startDate)} - ${slashed(endDate)}` : ''
/** "01月31日" */
export const monthAndDay = (day?: Day) => (day ? paddedDate(day) : '')

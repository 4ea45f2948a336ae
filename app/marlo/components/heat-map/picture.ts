/*
 * Paints a heat map on a new canvas, a column for each week and a row for each weekday with month
 * names above, then exports and saves it. Ground, text, font and the fallback for days without a
 * colour come from the element's computed style.
 */
import type { Day } from '#core/date'
import { exportCanvas, newCanvas } from '@/phone/canvas'
import { savePicture } from '@/phone/pictures'
import { lookOf } from '../m-drawing/look'

interface HeatPicture {
  title: string
  weeks: readonly (readonly Day[])[]
  months: readonly { name: string; week: number }[]
  colorOf(day: Day): string
}
const [cell, pitch, edge, top] = [28, 32, 32, 120]

/** Puts the field of days among the user's pictures; a variable of the style sheet stands for the colour of empty days. */
export async function savePictureOf(element: Element, { title, weeks, months, colorOf }: HeatPicture) {
  const { text, line, ground, font } = lookOf(element)
  // 10 weeks would need 10 * 32 + 64 = 384 and get the least width, 480; 53 weeks get 1760.
  const { canvas, context } = newCanvas(Math.max(480, weeks.length * pitch + 2 * edge), top + 7 * pitch + edge)
  context.fillStyle = ground
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.fillStyle = text
  context.font = `600 32px ${font.family}`
  context.fillText(title, edge, 56)
  context.font = `22px ${font.family}`
  for (const { name, week } of months) context.fillText(name, edge + week * pitch, top - 14)
  for (const [week, days] of weeks.entries())
    for (const [weekday, day] of days.entries()) {
      context.fillStyle = colorOf(day) || line
      context.fillRect(edge + week * pitch, top + weekday * pitch, cell, cell)
    }
  await savePicture(await exportCanvas(canvas))
  return true
}

import { addDays, type Day, daysBetween, toDateString } from './date'
import { day, text, whole } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import { merged } from './merge'
import {
  cleaned,
  type Draft,
  fieldsOf,
  type Id,
  idField,
  idOf,
  isRecord,
  listOf,
  lookUp,
  parseJson,
  parseList,
  textOf,
  toInteger,
  toNumber,
} from './value'

export interface PeriodRecord {
  id: Id
  startDate: Day
  date: Day
  /** '' while no end is known. */
  endDate: Day
  /** Days from one start to the next; 0 where the record has none. */
  cycle: number
  /** Days from start to end; 0 where the record has none. */
  duration: number
  symptoms: string[]
  /** '量少', '量中', '量多' or ''. */
  flow: string
  intensity: number
  /** 1 to 6. */
  mood: number
  remark: string
  note: string
  notes: string
  nextPredictedDate: Day
  nextPeriodDate: Day
  predictedPeriodStart: Day
  predictedPeriodEnd: Day
  ovulationDate: Day
  fertileWindow: { start: Day; end: Day } | null
}

export const flowIntensity = { 量少: 1, 量中: 2, 量多: 3 } as const

export const periodMoodCodes = {
  happy: 1,
  calm: 2,
  tired: 2,
  sad: 3,
  low: 3,
  angry: 4,
  irritable: 4,
  anxious: 5,
  excited: 6,
} as const

export const periodTexts = limitTexts('period', { remark: usualTexts.remark, notes: { name: '备注', longest: 1000 } })

export const periodFields = takes('period', {
  startDate: day.named('开始日期').required,
  endDate: day.named('结束日期'),
  cycle: whole.named('周期天数'),
  duration: whole.named('持续天数'),
  symptoms: text(1000).named('症状').chosen.merging(mergeSymptoms),
  remark: limited(periodTexts.remark),
  nextPredictedDate: day,
  intensity: whole,
  mood: whole.or(2),
  notes: limited(periodTexts.notes),
})

/** Takes records and the server's prediction, which has the same days. */
export function normalizePeriod(value?: unknown): PeriodRecord {
  const record = fieldsOf(value)
  // symptoms travel as the JSON of a list or of { symptoms, flow }; old records have plain words with commas
  const source = typeof record.symptoms === 'string' ? parseJson(record.symptoms) : record.symptoms
  const symptoms = isRecord(source) ? source.symptoms : Array.isArray(source) ? source : record.symptoms
  const startDate = toDateString(record.startDate || record.date)
  const next = toDateString(record.nextPredictedDate || record.nextPeriodDate || record.nextDate)
  const predictedPeriodStart = toDateString(record.predictedPeriodStart || next)
  const duration = toNumber(record.duration)
  const remark = textOf(record.remark || record.note)
  const window = record.fertileWindow
  return cleaned(record, {
    id: idOf(record.id),
    startDate,
    date: startDate,
    endDate: toDateString(record.endDate),
    cycle: toNumber(record.cycle),
    duration,
    symptoms: parseList(symptoms),
    flow: textOf(fieldsOf(source).flow || record.flow),
    intensity: toNumber(record.intensity, 3),
    mood: toNumber(record.mood, 2),
    remark,
    note: remark,
    notes: textOf(record.notes || record.note || record.remark),
    nextPredictedDate: next,
    nextPeriodDate: next,
    predictedPeriodStart,
    predictedPeriodEnd:
      toDateString(record.predictedPeriodEnd) ||
      (duration > 1 ? addDays(predictedPeriodStart, duration - 1) : predictedPeriodStart),
    ovulationDate: toDateString(record.ovulationDate),
    fertileWindow: isRecord(window) ? { start: toDateString(window.start), end: toDateString(window.end) } : null,
  })
}

/** Both what hurts and how much it flows travel in this one text: two devices may each have changed something in it. */
export function mergeSymptoms(...texts: [before: unknown, older: unknown, newer: unknown]) {
  const [before, older, newer] = texts.map(text => {
    const { symptoms, flow } = normalizePeriod({ symptoms: text })
    return { symptoms, flow }
  })
  return JSON.stringify(merged(before, older, newer))
}

/** Pages give symptoms as a list, the server's own form is a JSON text, and flow and mood may stand in either. */
function readSymptoms(symptoms: unknown) {
  if (Array.isArray(symptoms)) return { symptoms }
  if (typeof symptoms !== 'string') return fieldsOf(symptoms)
  const parsed = parseJson(symptoms)
  if (parsed === undefined) console.warn('[生理期] 解析symptoms失败，使用默认值')
  return fieldsOf(parsed)
}

const moodCode = (mood: unknown) =>
  Math.max(0, toInteger(mood)) || (lookUp(periodMoodCodes, textOf(mood).toLowerCase()) ?? 2)

export function buildPeriodPayload(period: Draft<PeriodRecord>) {
  const startDate = toDateString(period.startDate)
  const endDate = toDateString(period.endDate)
  const read: Draft<PeriodRecord> = readSymptoms(period.symptoms)
  const symptoms = listOf(read.symptoms).filter(symptom => typeof symptom === 'string')
  const flow = textOf(read.flow || period.flow)
  return {
    ...idField(period),
    startDate,
    endDate: endDate || null,
    cycle: toNumber(period.cycle) || 28,
    duration:
      startDate && endDate ? Math.max(1, daysBetween(startDate, endDate) + 1) : toNumber(period.duration) || null,
    symptoms: JSON.stringify({ symptoms, flow }),
    remark: textOf(period.remark || period.note || period.notes),
    nextPredictedDate: toDateString(period.nextPredictedDate) || null,
    intensity: toInteger(period.intensity, lookUp(flowIntensity, flow) ?? 2),
    mood: moodCode(period.mood ?? read.mood),
    notes: textOf(period.notes || period.note || period.remark),
  }
}

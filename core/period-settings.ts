/*
 * Turns the period settings between one flat object and the three places where the user's
 * `Setting` holds them. Reading merges the three stored parts and normalizes the result, which
 * drops unfit values and fills the gaps with defaults. Writing goes by the same table of places,
 * so a new setting needs a default and a place there, and a rule in `fits` unless it is a boolean.
 */
import type { Time } from './date'
import type { PeriodMark } from './period-cycle'
import type { Setting } from './setting'
import { type Fields, fieldsOf, lookUp } from './value'

export interface PeriodSettings {
  periodStartReminder: boolean
  ovulationReminder: boolean
  lateReminder: boolean
  /** Calendars show the fertile days and the day of ovulation. */
  showFertileWindow: boolean
  showPrediction: boolean
  /** What new records take. */
  defaultFlow: keyof typeof flowChoices
  defaultCycle: number
  defaultDuration: number
  reminderTime: Time
}
const defaultPeriodSettings: Readonly<PeriodSettings> = {
  periodStartReminder: true,
  ovulationReminder: true,
  lateReminder: true,
  showFertileWindow: true,
  showPrediction: true,
  defaultFlow: 'medium',
  defaultCycle: 28,
  defaultDuration: 5,
  reminderTime: '09:00',
}

/** How a flow is called among the settings, and in records. */
export const flowChoices = {
  light: { text: '少量', recorded: '量少' },
  medium: { text: '中量', recorded: '量中' },
  heavy: { text: '大量', recorded: '量多' },
} as const

/**
 * Both bounds are still inside. A number given as text fails, so a `defaultCycle` of '30' falls
 * back to 28.
 */
const within = (least: number, most: number) => (value: unknown) =>
  typeof value === 'number' && value >= least && value <= most
const fits: Partial<Record<keyof PeriodSettings, (value: unknown) => boolean>> = {
  defaultFlow: value => lookUp(flowChoices, value) !== undefined,
  defaultCycle: within(21, 35),
  defaultDuration: within(2, 7),
  reminderTime: value => /^([01]\d|2[0-3]):[0-5]\d$/.test(String(value)),
}
/**
 * A name without a rule gives undefined here, and only then is a boolean asked for. A rule's false
 * isn't nullish, so it stands.
 */
export const fitsSetting = (name: keyof PeriodSettings, value: unknown) =>
  fits[name]?.(value) ?? typeof value === 'boolean'

/** Whether calendars show it. */
export const isMarkShown = (mark: PeriodMark, { showFertileWindow, showPrediction }: PeriodSettings) =>
  mark === 'period' || (mark === 'predicted' ? showPrediction : showFertileWindow)

/** What doesn't fit counts as missing. */
export function normalizePeriodSettings(value?: unknown): PeriodSettings {
  const given = Object.entries(fieldsOf(value)).filter(
    ([name, value]) => name in defaultPeriodSettings && fitsSetting(name as keyof PeriodSettings, value),
  )
  return { ...defaultPeriodSettings, ...Object.fromEntries(given) }
}

/** The user's settings hold them in three places, among keys of other pages. */
const places = {
  reminderConfig: ['periodReminders', ['periodStartReminder', 'ovulationReminder', 'lateReminder', 'reminderTime']],
  homeWidgets: ['periodDisplay', ['showFertileWindow', 'showPrediction']],
  privacyConfig: ['periodRecord', ['defaultFlow', 'defaultCycle', 'defaultDuration']],
} as const satisfies Partial<Record<keyof Setting, [string, (keyof PeriodSettings)[]]>>
const allPlaces = Object.entries(places) as [
  keyof typeof places,
  readonly [string, readonly (keyof PeriodSettings)[]],
][]

export const periodSettingsIn = (setting: Setting) =>
  normalizePeriodSettings(Object.assign({}, ...allPlaces.map(([place, [key]]) => fieldsOf(setting[place][key]))))

/**
 * Gives only the three parts that change. Their other keys survive through the spread, but the
 * object under the period key is replaced whole, so whatever else it held is dropped.
 */
export const withPeriodSettings = (setting: Setting, settings: PeriodSettings): Partial<Setting> =>
  Object.fromEntries(
    allPlaces.map(([place, [key, names]]): [string, Fields] => [
      place,
      { ...setting[place], [key]: Object.fromEntries(names.map(name => [name, settings[name]])) },
    ]),
  )

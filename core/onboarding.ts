import { type DateTime, toDateTimeString } from './date'
import { cleaned, fieldsOf, type Id, idOf, parseList, textOf, toNumber } from './value'

export const complexityLevel = { simple: 0, standard: 1, advanced: 2 } as const
const levelTexts = ['简单', '标准', '高级']
export const complexityText = (level: number | null) => levelTexts[level ?? complexityLevel.standard] ?? '标准'

export const onboardingSteps = ['welcome', 'modules', 'tips', 'complete'] as const
type OnboardingStep = (typeof onboardingSteps)[number]
const placeOf = (step: string) => (onboardingSteps as readonly string[]).indexOf(step)

/** Of a step that is none of ours there is no way on but to the end, and none back but to the beginning. */
export const stepAfter = (step: string): OnboardingStep =>
  (placeOf(step) >= 0 && onboardingSteps[placeOf(step) + 1]) || 'complete'
export const stepBefore = (step: string): OnboardingStep => onboardingSteps[placeOf(step) - 1] ?? 'welcome'

/** How far the first-run guide has come, and what was chosen in it. */
export interface Onboarding {
  userId: Id
  currentStep: string
  completedSteps: string[]
  /** Codes of `featureModules`. */
  selectedModules: string[]
  /** One of `complexityLevel`; null as long as nobody chose. */
  complexityLevel: number | null
  /** 100 when the guide is finished. */
  completionPercentage: number
  skipped: boolean
  completedAt: DateTime
  createTime: DateTime
  updateTime: DateTime
}

export function normalizeOnboarding(value?: unknown): Onboarding {
  const record = fieldsOf(value)
  const { complexityLevel: level = complexityLevel.standard } = record
  return cleaned(record, {
    userId: idOf(record.userId),
    currentStep: textOf(record.currentStep) || 'welcome',
    completedSteps: parseList(record.completedSteps),
    selectedModules: parseList(record.selectedModules),
    complexityLevel: level === null ? null : toNumber(level, complexityLevel.standard),
    completionPercentage: toNumber(record.completionPercentage),
    skipped: Boolean(record.skipped),
    completedAt: toDateTimeString(record.completedAt),
    createTime: toDateTimeString(record.createTime),
    updateTime: toDateTimeString(record.updateTime),
  })
}

export const isOnboardingDone = ({ completionPercentage, skipped }: Onboarding) =>
  completionPercentage === 100 || skipped

/** What follows from the step that a guide stands on. */
export function reached(step: OnboardingStep) {
  const place = placeOf(step)
  return {
    completedSteps: step === 'complete' ? [...onboardingSteps] : onboardingSteps.slice(0, place),
    completionPercentage: [0, 25, 75, 100][place]!,
    skipped: false,
  }
}

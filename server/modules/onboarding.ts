/*
 * Keeps each user's progress through the guide, and counts how often he opens a feature to decide
 * whether its tip is still due. Progress sits in one row that is read through `guides.own` before
 * each change, while a usage row comes into being with the first track or discover call. A client
 * has to track a visit before it asks for the tip, because the tip depends on that count.
 */
import { complexityLevel, onboardingSteps, reached } from '#core/onboarding'
import { dateTime, flag, list, oneOf, text, whole, within } from '../fields'
import type { Row } from '../kinds'
import type { Owner } from '../owner'
import { records } from '../records'
import { routes } from '../routes'

/** Codes of `featureModules`. */
export const modules = list(text(30), 50).named('功能模块')

/**
 * What is locked is set by the routes below, not by what a client sends.
 */
const fields = {
  currentStep: oneOf(...onboardingSteps).named('步骤'),
  completedSteps: list(text(20), onboardingSteps.length).locked,
  selectedModules: modules,
  complexityLevel: within(0, 2).or(complexityLevel.standard).named('使用模式'),
  completionPercentage: whole.locked,
  skipped: flag.locked,
  completedAt: dateTime.locked,
}
const guides = records('onboarding', fields, { backup: false })

/** How often a feature was opened. */
const usages = records(
  'featureUsage',
  { featureCode: text(50).named('功能').required, count: whole, isDiscovered: flag },
  { backup: false, unique: ['featureCode'] },
)
/**
 * Creating yields just an id, so the row is read back to give callers its defaults too, such as
 * the count.
 */
const usageOf = (user: Owner, featureCode: string) =>
  usages.first(user, { featureCode }) ?? usages.get(user, usages.create(user, { featureCode }))

/** What a feature says to whoever opens it for the first time. */
const tips = [
  {
    id: 'todo-first-access',
    featureCode: 'TODO',
    triggerType: 'FIRST_ACCESS',
    title: '从一件小事开始',
    content: '把要做的事写下来，脑子就轻松了。',
    steps: ['点“新增事项”，写下今天想完成的一件事', '选好时间和优先级，重要的事一眼就能看到', '做完后轻点前面的圆圈'],
  },
]

const answer = (user: Owner, guide: Partial<Row<typeof fields>>) => ({ ...guide, userId: user.id })
const feature = { featureCode: usages.fields.featureCode }

export default routes('/tallora/onboarding', {
  'GET /progress': { run: ({ user }) => answer(user, guides.own(user)) },
  'PUT /progress': {
    body: guides.sent,
    // The values worked out from the step are spread last and so win over the body. Without a step
    // nothing is worked out, and a finished guide stays finished. Sending `complete` twice keeps
    // the first completion time; `tips` afterwards clears it and gives 75 percent.
    run: ({ user, body }) => {
      const { id, completedAt } = guides.own(user)
      const { currentStep: step } = body
      const isDone = step === 'complete'
      // an earlier step opens a finished guide again
      const now = step && { ...reached(step), completedAt: isDone ? (completedAt ?? user.now) : null }
      return answer(user, guides.update(user, id, { ...body, ...now }))
    },
  },
  'POST /skip': {
    // Current step and completion time stay as they were, so a skipped guide can have 100 percent
    // without a `completedAt`.
    run: ({ user }) =>
      answer(user, guides.update(user, guides.own(user).id, { skipped: true, completionPercentage: 100 })),
  },
  'POST /reset': {
    // With the old row gone, `own` answers with the defaults again.
    run: ({ user }) => {
      guides.remove(user, guides.own(user).id)
      return answer(user, guides.own(user))
    },
  },
  'POST /track': {
    query: feature,
    run: ({ user, query }) => {
      const { id, count } = usageOf(user, query.featureCode)
      return usages.update(user, id, { count: count + 1 })
    },
  },
  'POST /discover': {
    query: feature,
    run: ({ user, query }) => usages.update(user, usageOf(user, query.featureCode).id, { isDiscovered: true }),
  },
  'GET /feature-usage': {
    query: feature,
    // Asking leaves no row behind, so a feature that was merely asked about doesn't turn up as
    // undiscovered.
    run: ({ user, query }) => usages.first(user, query) ?? { ...query, count: 0, isDiscovered: false },
  },
  'GET /feature-usage/all': { run: ({ user }) => usages.each(user) },
  'GET /undiscovered': { run: ({ user }) => usages.each(user, { isDiscovered: false }) },
  /** The visit that asks has been counted already. */
  'GET /tips': {
    query: { ...feature, triggerType: text(50).or('FIRST_ACCESS') },
    run: ({ user, query: { featureCode, triggerType } }) => {
      // No row counts as 0 and the tracked first visit as 1; from 2 on the answer is null.
      const isFirst = (usages.first(user, { featureCode })?.count ?? 0) <= 1
      return isFirst ? tips.find(tip => tip.featureCode === featureCode && tip.triggerType === triggerType) : null
    },
  },
})

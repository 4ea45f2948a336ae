/*
 * Keeps a user's experience points and gathers the statistics of his records. Gaining and losing
 * both load his one record, let the core compute the next state, and store it through `save`, or
 * refuse when there is none. Statistics merge the figures of each registered kind over a set of
 * zeros.
 */
import { type Experience, gainXp, loseXp, normalizeExperience, noStats, onDay } from '#core/experience'
import { text, whole } from '../fields'
import { kinds, type Row } from '../kinds'
import { summary } from '../long'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

const fields = {
  level: whole.or(1),
  xp: whole,
  dailyXpEarned: whole,
  lastEarnDate: text(15).or(null),
  totalCompleted: whole,
  totalOverdue: whole,
}
const experiences = records('experience', fields, { backup: false })

/** Clients know the figures by either of two names. */
function about({ today }: Owner, experience: Experience) {
  // `onDay` comes first, so that points earned on an earlier day don't show as today's even if
  // nothing was written since.
  const figures = normalizeExperience(onDay(experience, today))
  return {
    ...figures,
    experiencePoints: figures.xp,
    dailyExperience: figures.dailyXpEarned,
    tasksCompleted: figures.totalCompleted,
    tasksOverdue: figures.totalOverdue,
  }
}

/** Points have a value: `house` has the server's clock, whenever the app says that they were earned. */
const save = (user: Owner, house: Owner, changed: Row<typeof fields>) =>
  about(house, experiences.update(user, changed.id, changed))

export default routes('/tallora/user', {
  'GET /experience': { run: ({ user }) => about(user, experiences.own(user)) },
  'POST /experience/add': {
    // No body is declared: how much is gained is for `gainXp` to say. When it gives nothing, the
    // refusal comes before anything is saved.
    run: ({ user, house }) =>
      save(user, house, gainXp(experiences.own(user), house.today) ?? refuse('今天的经验值已经攒满了')),
  },
  'POST /experience/deduct': {
    run: ({ user, house }) => save(user, house, loseXp(experiences.own(user)) ?? refuse('没有可以扣除的经验值')),
  },
  'GET /stats': {
    // what no kind counts yet is 0
    run: ({ user }) =>
      summary(
        () => kinds.values(),
        kind => kind.figures(user),
        figures => Object.assign({ ...noStats }, ...figures),
      ),
  },
})

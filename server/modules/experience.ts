import { type Experience, gainXp, loseXp, normalizeExperience, noStats, onDay } from '#core/experience'
import { text, whole } from '../fields'
import type { Owner } from '../owner'
import { kinds, type Row, records } from '../records'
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
const experiences = records('experience', fields)

/** Clients know the figures by either of two names. */
function about(user: Owner, experience: Experience) {
  const figures = normalizeExperience(onDay(experience, user.today))
  return {
    ...figures,
    experiencePoints: figures.xp,
    dailyExperience: figures.dailyXpEarned,
    tasksCompleted: figures.totalCompleted,
    tasksOverdue: figures.totalOverdue,
  }
}

const save = (user: Owner, changed: Row<typeof fields>) => about(user, experiences.update(user, changed.id, changed))

export default routes('/tallora/user', {
  'GET /experience': { run: ({ user }) => about(user, experiences.own(user)) },
  'POST /experience/add': {
    run: ({ user }) => save(user, gainXp(experiences.own(user), user.today) ?? refuse('今天的经验值已经攒满了')),
  },
  'POST /experience/deduct': {
    run: ({ user }) => save(user, loseXp(experiences.own(user)) ?? refuse('没有可以扣除的经验值')),
  },
  'GET /stats': {
    // what no kind counts yet is 0
    run: ({ user }) => Object.assign({ ...noStats }, ...[...kinds.values()].map(kind => kind.figures(user))),
  },
})

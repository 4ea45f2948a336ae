import { taskPriorities } from '#core/task'

const looks = {
  1: { color: 'var(--color-danger)', tone: 'danger' },
  2: { color: 'var(--color-info)', tone: 'primary' },
  3: { color: 'var(--color-warning)', tone: 'warning' },
  4: { color: 'var(--color-text-3)', tone: 'plain' },
} as const

/** The four boxes of urgency and importance, with the colours and the words that mark them on every page. */
export const quadrants = taskPriorities.map(quadrant => ({
  ...quadrant,
  ...looks[quadrant.value],
  text: quadrant.label,
}))
export const quadrantOf = (value: number) => quadrants.find(quadrant => quadrant.value === value) ?? quadrants[3]!
/** What a task's row says of its priority, by its number. */
export const priorityBadges = [undefined, ...quadrants]

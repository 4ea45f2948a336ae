import { taskPriorities } from '#core/task'

const colors = {
  1: 'var(--color-danger)',
  2: 'var(--color-info)',
  3: 'var(--color-warning)',
  4: 'var(--color-text-3)',
}

/** The four boxes of urgency and importance, with the colours that mark them on every tab. */
export const quadrants = taskPriorities.map(quadrant => ({ ...quadrant, color: colors[quadrant.value] }))
export const quadrantOf = (value: number) => quadrants.find(quadrant => quadrant.value === value) ?? quadrants[3]!

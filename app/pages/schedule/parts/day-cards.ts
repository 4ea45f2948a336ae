/*
 * Turns the courses, assignments and exams of a day into cards for the grid. Courses and timed
 * exams are placed by their hours, each as a stack of one; assignments and exams without a time
 * share a single stack. Lanes are given to whole stacks, and each card then takes over the lane of
 * its stack.
 */
import { hoursText, type Place, placeInStack, placeOfCourse, sideBySide } from '#core/course-week'
import type { Id } from '#core/value'
import type { editRoutes, StudyDay } from './week'

export interface Card extends Place {
  /**
   * Kind and id together, as in "exam 3", so that a course and an exam with the same id stay
   * apart.
   */
  key: string
  kind: keyof typeof editRoutes
  id: Id
  title: string
  /** Under the title, as far as there is room. */
  texts: string[]
  /**
   * Only a course brings its own; it is empty for assignments and exams.
   */
  color: string
  /** Cards that would cover one another stand in lanes. */
  lane: number
  lanes: number
}

const bottomOf = ({ top, height }: Place) => top + height

/** Everything that stands on a day, each thing at its place in the grid. */
export function dayCards({ courses, assignments, exams }: StudyDay): Card[] {
  const lessons = courses.map(course => ({
    kind: 'course' as const,
    id: course.id,
    title: course.name,
    texts: [hoursText(course, ' - '), course.classroom || '教室未设置', course.teacher],
    color: course.color,
    ...placeOfCourse(course),
  }))
  const examCards = exams.map(({ id, title, courseName, examTime }) => ({
    kind: 'exam' as const,
    id,
    title: `📋 ${title}`,
    texts: [examTime, courseName || '考试安排'],
    color: '',
    startTime: examTime,
    endTime: '',
  }))
  const timed = examCards.filter(({ startTime }) => startTime).map(exam => ({ ...exam, ...placeOfCourse(exam) }))
  // Numbered after both kinds are joined: two assignments and one exam get 0, 1 and 2. Numbered
  // apart, an exam would land on the place of an assignment.
  const untimed = [
    ...assignments.map(({ id, title, courseName }) => {
      return { kind: 'assignment' as const, id, title: `📝 ${title}`, texts: [courseName || '未关联课程'], color: '' }
    }),
    ...examCards.filter(({ startTime }) => !startTime),
  ].map((event, i) => ({ ...event, ...placeInStack(i, courses.length) }))

  // Drops the untimed stack when it is empty, which is what lets the next step rely on `cards[0]`.
  const stacks = [...[...lessons, ...timed].map(card => [card]), untimed].filter(([first]) => first)
  // A stack spans from its first card to its lowest bottom: tops 0 and 60 with heights 50 and 40
  // give 0 to 100.
  const places = stacks.map(cards => ({ cards, top: cards[0]!.top, bottom: Math.max(...cards.map(bottomOf)) }))
  return sideBySide(places).flatMap(({ cards, lane, lanes }) =>
    cards.map(card => ({ ...card, lane, lanes, key: `${card.kind} ${card.id}` })),
  )
}

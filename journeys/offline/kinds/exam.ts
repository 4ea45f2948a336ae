/*
 * Describes exams, and gives a new one a date from the days in play.
 */
import type { LivedKind } from '../chance'

export default {
  uses: 'exam examList createExam updateExam deleteExam',
  texts: ['title', 'notes'],
  sees: ['courseName', 'examDate'],
  made: ({ day }) => ({ examDate: day() }),
} satisfies LivedKind

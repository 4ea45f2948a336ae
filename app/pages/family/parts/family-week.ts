import type { Course } from '#core/course'
import { coursesOn, hourHeight, placeOfCourse, sideBySide } from '#core/course-week'
import { addDays, type Day, weekdayOf } from '#core/date'
import { colorOfMember } from '#core/family'
import { fieldsOf, textOf } from '#core/value'
import { useFamilyStore } from '@/marlo/store/family'

/** From Sunday to Saturday. */
export function familyWeek(today: Day): Day[] {
  const sunday = addDays(today, -(weekdayOf(today) % 7))
  return [0, 1, 2, 3, 4, 5, 6].map(count => addDays(sunday, count))
}

/** Everybody's, also of a user without a family. */
export const familyCourses = () => useFamilyStore().courses.listOf(useFamilyStore().group)

/** What stands on a day, beside one another where the hours are the same. */
export function cardsOn(day: Day, courses: readonly Course[]) {
  const { currentFamilyMembers: members, me } = useFamilyStore()
  const cards = coursesOn(courses, day).map(course => {
    const { userId = me?.userId, memberName } = fieldsOf(course)
    const { top, height } = placeOfCourse(course)
    const bottom = top + (course.startTime && course.endTime ? height : hourHeight)
    return {
      key: `${userId} ${course.id}`,
      title: course.courseName || '课程',
      location: course.classroom,
      who: textOf(memberName) || '我',
      color: colorOfMember(members, userId),
      top,
      bottom,
    }
  })
  return sideBySide(cards)
}

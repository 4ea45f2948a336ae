/*
 * Keeps the courses of the timetable and starts the automations that wait for a lesson. The
 * courses come from `offlineRecords`, with a list call that turns to the week's schedule when the
 * plain list has nothing. `todaySchedule` follows both the list and today, and
 * `checkScheduleStart` picks from it the courses about to begin. The calls are given out under
 * schedule and course names alike, all working on one list.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { buildCoursePayload, type Course, normalizeCourse, startsWithin } from '#core/course'
import { toTimeString, weekdayOf } from '#core/date'
import type { Fields } from '#core/value'
import { rowsOf } from '#core/value'
import { ScheduleApi } from '@/marlo/api/tallora/schedule'
import { today } from '@/marlo/helper/today'
import { offlineRecords } from '@/marlo/offline/records'
import type { CallOptions } from '@/marlo/request'
import { automationService } from '@/marlo/service/automation'

/** A server may have no list, or no courses in it, and yet some in its week. */
async function listOrWeek(query: Fields, options: CallOptions) {
  const reply = await ScheduleApi.getScheduleList(query, options)
  // Both a refusal and an empty list count as missing. A reply that is itself falsy doesn't, and
  // is handed on as it is.
  const isMissing = reply && (reply.code !== 0 || !rowsOf(reply.data).length)
  // Only a question without conditions falls back: `getWeekSchedule` isn't given the query, so its
  // courses could lie outside what was asked for.
  return isMissing && !Object.keys(query).length ? ScheduleApi.getWeekSchedule(options) : reply
}

export const useScheduleStore = defineStore('schedule', () => {
  const courses = offlineRecords<Course>({
    dataType: 'schedule',
    tempPrefix: 'temp_schedule_',
    calls: {
      list: listOrWeek,
      detail: ScheduleApi.getScheduleDetail,
      create: ScheduleApi.createSchedule,
      update: ScheduleApi.updateSchedule,
      delete: ScheduleApi.deleteSchedule,
    },
    payload: buildCoursePayload,
    normalize: normalizeCourse,
    names: [
      ['courseName', 'name', 'title'],
      ['classroom', 'location'],
      ['weekDay', 'dayOfWeek'],
      ['remark', 'note'],
    ],
  })
  const courseList = courses.list
  const todaySchedule = computed(() => courseList.value.filter(course => course.dayOfWeek === weekdayOf(today.value)))

  /** Fires the rules that wait for lessons about to begin; answers how many begin. */
  function checkScheduleStart(minutesAhead = 15) {
    const now = toTimeString(new Date())
    // Five minutes are added to what was asked, so the default of 15 looks 20 minutes ahead.
    // Courses of tomorrow aren't considered, even shortly before midnight.
    const starting = todaySchedule.value.filter(course => startsWithin(minutesAhead + 5, course, now))
    for (const { id, courseName, teacher, classroom, startTime, endTime } of starting)
      void automationService.triggerScheduleStart(id, { courseName, teacher, classroom, startTime, endTime })
    // The triggers aren't waited for: this counts the courses found, not the rules that ran.
    return starting.length
  }

  return {
    scheduleList: courses.list,
    loading: courses.loading,
    failed: courses.failed,
    isKnown: courses.isKnown,
    findSchedule: courses.find,
    courseList,
    todaySchedule,
    setSchedules: courses.setRecords,
    fetchScheduleList: courses.fetchList,
    openScheduleList: courses.openList,
    fetchScheduleDetail: courses.fetchDetail,
    createSchedule: courses.create,
    createCourse: courses.create,
    updateSchedule: courses.update,
    updateCourse: courses.update,
    deleteSchedule: courses.remove,
    checkScheduleStart,
  }
})

export default useScheduleStore

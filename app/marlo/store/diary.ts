/*
 * Keeps diary entries as offline records and adds the view by day: newest first, today's entry,
 * and writing into a day. Reads by day go through `newestDiaries`, so they share one sorted list.
 * Edits made through the store pass `updateDiary`, which looks after the title, while `writeDay`
 * chooses between an edit and a new entry. Mood figures are asked of the server and stand outside
 * the records.
 */
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import type { Day } from '#core/date'
import {
  buildDiaryPayload,
  type Diary,
  diaryOfDay,
  newestFirst,
  normalizeDiary,
  ownTitle,
  withAdded,
} from '#core/diary'
import { type Id, isOk } from '#core/value'
import { DiaryApi } from '@/marlo/api/tallora/diary'
import { today } from '@/marlo/helper/today'
import { offlineRecords, type Update } from '@/marlo/offline/records'
import { automationService } from '@/marlo/service/automation'

type MoodStats = Awaited<ReturnType<typeof DiaryApi.getMoodStats>>['data']

export const useDiaryStore = defineStore('diary', () => {
  const diaries = offlineRecords<Diary>({
    dataType: 'diary',
    calls: {
      list: DiaryApi.getDiaryList,
      detail: DiaryApi.getDiaryDetail,
      create: DiaryApi.createDiary,
      update: DiaryApi.updateDiary,
      delete: DiaryApi.deleteDiary,
    },
    payload: buildDiaryPayload,
    normalize: normalizeDiary,
    tempPrefix: 'temp_diary_',
    follow: diary => ({ ...diary, createTime: normalizeDiary(diary).createTime }), // the list stands by that
    // Only a saved creation sets off the rule; saved edits and deletions don't, and nobody waits
    // for it.
    saved({ operation }, { id }) {
      if (operation === 'create') void automationService.triggerByType('diary_created', { recordId: id })
    },
    names: [
      ['diaryDate', 'date'],
      ['weather', 'weatherCode'],
      ['images', 'imageUrls'],
      ['voiceMemos', 'audioUrl'],
    ],
  })
  const diaryList = diaries.list
  const moodStats = shallowRef<MoodStats | null>(null)

  const newestDiaries = computed(() => newestFirst(diaryList.value))
  const recentDiaries = computed(() => newestDiaries.value.slice(0, 10))
  const findDay = (day: Day, except?: Id) => diaryOfDay(newestDiaries.value, day, except)
  const todayDiary = computed(() => findDay(today.value) ?? null)

  /** The day's entry; another device may have written one since this one last asked. */
  async function lookUpDay(day: Day) {
    // Asked only when the device has no entry for the day, so a known one is answered without a
    // request. If the fetch brings none, the second look finds nothing as well.
    if (!findDay(day)) await diaries.fetchList({}, { isUncovered: true, timeout: 4000 })
    return findDay(day)
  }

  /** An entry that is called by its beginning stays so when that changes. */
  function updateDiary(changes: Update<Diary>) {
    const before = diaries.find(changes.id)
    const isNamed = before && ownTitle(before)
    const hasNewName = changes.title !== undefined && changes.title !== before?.title
    // With an empty title the entry stays without one of its own. A form that sends back the shown
    // title unchanged counts as no new name; a different title, or an entry not known here, goes
    // through as given.
    return diaries.update(before && !isNamed && !hasNewName ? { ...changes, title: '' } : changes)
  }

  /** The day's first entry, or more for the one that it has. */
  function writeDay(diary: Diary) {
    const there = findDay(diary.diaryDate)
    return there ? updateDiary(withAdded(there, diary)) : diaries.create(diary)
  }

  async function getMoodStats() {
    const reply = await DiaryApi.getMoodStats()
    // A failed request leaves the earlier figures standing.
    if (!isOk(reply)) return null
    moodStats.value = reply.data
    return reply.data
  }

  function resetState() {
    diaries.reset()
    moodStats.value = null
  }

  return {
    diaryList,
    currentDiary: diaries.current,
    loading: diaries.loading,
    failed: diaries.failed,
    moodStats,
    newestDiaries,
    recentDiaries,
    todayDiary,
    findDiary: diaries.find,
    findDay,
    lookUpDay,
    setDiaries: diaries.setRecords,
    fetchDiaryList: diaries.fetchList,
    openDiaryList: diaries.openList,
    fetchDiaryDetail: diaries.fetchDetail,
    createDiary: diaries.create,
    updateDiary,
    writeDay,
    deleteDiary: diaries.remove,
    getMoodStats,
    resetState,
  }
})

export default useDiaryStore

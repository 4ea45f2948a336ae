/*
 * Keeps the semesters and tells which of them is the current one. All reading and writing goes
 * through `offlineRecords`; the current, active and archived ones are computed from its single
 * list. When a semester becomes current, `follow` takes the mark from the others in that list. The
 * fetches for one group therefore load the whole list and then answer with their part of it.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { buildSemesterPayload, normalizeSemester, type Semester, takesPlace } from '#core/semester'
import type { Id } from '#core/value'
import { SemesterApi } from '@/marlo/api/tallora/semester'
import { offlineRecords } from '@/marlo/offline/records'

export const useSemesterStore = defineStore('semester', () => {
  const semesters = offlineRecords<Semester>({
    dataType: 'semester',
    calls: {
      list: SemesterApi.getSemesterList,
      detail: SemesterApi.getSemesterDetail,
      create: SemesterApi.createSemester,
      update: SemesterApi.updateSemester,
      delete: SemesterApi.deleteSemester,
    },
    payload: buildSemesterPayload,
    normalize: normalizeSemester,
    names: [
      ['name', 'semesterName'],
      ['remark', 'note'],
      ['isCurrent', 'current'],
      ['isArchived', 'archived'],
    ],
    follow(after, before, _change, list) {
      // With A current, making B current sets `isCurrent` to false on A. A semester without the
      // mark is returned as the same object, so it isn't changed.
      if (takesPlace(after, before))
        list.changeOthers(other => (other.isCurrent ? { ...other, isCurrent: false } : other))
      return after
    },
  })
  const semesterList = semesters.list

  // The archive outweighs the mark: a semester that is both current and archived isn't the current
  // one, and the answer is null if no other is found.
  const currentSemester = computed(
    () => semesterList.value.find(({ isCurrent, isArchived }) => isCurrent && !isArchived) ?? null,
  )
  const activeSemesters = computed(() => semesterList.value.filter(({ isArchived }) => !isArchived))
  const archivedSemesters = computed(() => semesterList.value.filter(({ isArchived }) => isArchived))

  /** An archived one comes back. */
  async function setCurrentSemester(id: Id) {
    // Both fields go in one update; marked current but still archived, the semester would be
    // passed over by `currentSemester`.
    const saved = await semesters.update({ id, isCurrent: true, isArchived: false })
    // A write that failed gives its own empty result. Otherwise the answer is read from the list,
    // which may name another semester if more than one has the mark.
    return saved && currentSemester.value
  }

  return {
    semesterList,
    currentSemester,
    loading: semesters.loading,
    failed: semesters.failed,
    activeSemesters,
    archivedSemesters,
    setSemesters: semesters.setRecords,
    fetchSemesterList: semesters.fetchList,
    openSemesterList: semesters.openList,
    fetchSemesterDetail: semesters.fetchDetail,
    createSemester: semesters.create,
    addSemester: semesters.create,
    updateSemester: semesters.update,
    deleteSemester: semesters.remove,
    fetchCurrentSemester: () => semesters.fetchList().then(() => currentSemester.value),
    setCurrentSemester,
    fetchArchivedSemesterList: () => semesters.fetchList().then(() => archivedSemesters.value),
    fetchUnarchivedSemesterList: () => semesters.fetchList().then(() => activeSemesters.value),
    // Only the archive field is given. Archiving the current semester is enough for
    // `currentSemester` to let go of it.
    archiveSemester: (id: Id) => semesters.update({ id, isArchived: true }),
    unarchiveSemester: (id: Id) => semesters.update({ id, isArchived: false }),
  }
})

export default useSemesterStore

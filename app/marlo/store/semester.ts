import { defineStore } from 'pinia'
import { computed } from 'vue'
import { buildSemesterPayload, normalizeSemester, type Semester } from '#core/semester'
import { type Id, sameId } from '#core/value'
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
  })
  const semesterList = semesters.list

  const currentSemester = computed(
    () => semesterList.value.find(({ isCurrent, isArchived }) => isCurrent && !isArchived) ?? null,
  )
  const activeSemesters = computed(() => semesterList.value.filter(({ isArchived }) => !isArchived))
  const archivedSemesters = computed(() => semesterList.value.filter(({ isArchived }) => isArchived))

  /** An archived one comes back. The server ends the former one by itself; without a network it has to be seen. */
  async function setCurrentSemester(id: Id) {
    const former = semesterList.value.filter(semester => semester.isCurrent && !sameId(semester.id, id))
    const ended = former.map(semester => ({ id: semester.id, isCurrent: false }))
    const [saved] = await Promise.all([{ id, isCurrent: true, isArchived: false }, ...ended].map(semesters.update))
    return saved ? currentSemester.value : null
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
    archiveSemester: (id: Id) => semesters.update({ id, isArchived: true }),
    unarchiveSemester: (id: Id) => semesters.update({ id, isArchived: false }),
  }
})

export default useSemesterStore

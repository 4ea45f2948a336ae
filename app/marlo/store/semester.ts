import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { buildSemesterPayload, normalizeSemester, type Semester } from '#core/semester'
import { type Id, isOk, isRecord } from '#core/value'
import { SemesterApi } from '@/marlo/api/tallora/semester'
import { onlineRecords } from './records'

export const useSemesterStore = defineStore('semester', () => {
  const semesters = onlineRecords<Semester>({
    list: (_query, options) => SemesterApi.getSemesterList(options),
    detail: SemesterApi.getSemesterDetail,
    create: SemesterApi.createSemester,
    update: SemesterApi.updateSemester,
    remove: SemesterApi.deleteSemester,
    payload: buildSemesterPayload,
    normalize: normalizeSemester,
    names: [
      ['name', 'semesterName'],
      ['remark', 'note'],
    ],
  })
  const semesterList = semesters.list

  const currentId = ref<Id>('')
  const currentSemester = computed(() => semesters.find(currentId.value) ?? null)
  const activeSemesters = computed(() => semesterList.value.filter(({ isArchived }) => !isArchived))
  const archivedSemesters = computed(() => semesterList.value.filter(({ isArchived }) => isArchived))

  async function fetchCurrentSemester() {
    const reply = await SemesterApi.getCurrentSemester({ isUncovered: true, isKept: true })
    if (!isOk(reply)) return null
    currentId.value = isRecord(reply.data) ? semesters.upsert(normalizeSemester(reply.data)).id : ''
    return currentSemester.value
  }
  async function setCurrentSemester(id: Id) {
    if (!isOk(await SemesterApi.setCurrentSemester(id))) return null
    currentId.value = id
    await semesters.fetchDetail(id, { silent: true })
    return currentSemester.value
  }

  const archiveSemester = async (id: Id) =>
    isOk(await SemesterApi.archiveSemester(id)) ? semesters.fetchDetail(id, { silent: true }) : null
  const unarchiveSemester = async (id: Id) =>
    isOk(await SemesterApi.unarchiveSemester(id)) ? semesters.fetchDetail(id, { silent: true }) : null

  return {
    semesterList,
    currentSemester,
    loading: semesters.loading,
    failed: semesters.failed,
    activeSemesters,
    archivedSemesters,
    setSemesters: semesters.setRecords,
    fetchSemesterList: () => semesters.fetchList(),
    openSemesterList: semesters.openList,
    fetchSemesterDetail: semesters.fetchDetail,
    createSemester: semesters.create,
    addSemester: semesters.create,
    updateSemester: semesters.update,
    deleteSemester: semesters.remove,
    fetchCurrentSemester,
    setCurrentSemester,
    fetchArchivedSemesterList: async () => semesters.readAll(await SemesterApi.getArchivedSemesterList()),
    fetchUnarchivedSemesterList: async () => semesters.readAll(await SemesterApi.getUnarchivedSemesterList()),
    archiveSemester,
    unarchiveSemester,
  }
})

export default useSemesterStore

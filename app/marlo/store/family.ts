import { defineStore } from 'pinia'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { accountType, normalizeAccountEntry } from '#core/account'
import { normalizeCourse } from '#core/course'
import {
  type Family,
  type FamilyInvite,
  normalizeFamily,
  normalizeFamilyInvite,
  normalizeFamilyMember,
} from '#core/family'
import { isOwn } from '#core/rights'
import { normalizeTask } from '#core/task'
import {
  type Envelope,
  type Fields,
  fieldsOf,
  type Id,
  idOf,
  isOk,
  isRecord,
  rowsOf,
  sameId,
  textOf,
} from '#core/value'
import { AccountApi } from '@/marlo/api/tallora/account'
import { FamilyApi } from '@/marlo/api/tallora/family'
import { ScheduleApi } from '@/marlo/api/tallora/schedule'
import { TaskApi } from '@/marlo/api/tallora/task'
import { remembered, rememberList } from '@/marlo/offline/copies'
import { newsCame } from '@/marlo/seams'
import { lastUser } from '@/marlo/session/session'
import { recordFrom, rowsFrom } from './answers'
import { OneWrite } from './one-write'
import { getStorageSync, setStorageSync } from './storage'

const all =
  <Item>(clean: (row: unknown) => Item) =>
  (rows: unknown[]) =>
    rows.map(row => clean(row))
/** One's own are in their own stores, and newer there. */
const othersOnly =
  <Item>(clean: (row: unknown) => Item) =>
  (rows: unknown[]) =>
    rows.filter(row => !isOwn(row)).map(row => clean(row))

/** What is asked for one family at a time: its people, and what the others in it share. */
const parts = {
  members: { ask: (id: Id) => FamilyApi.getFamilyMembers(id, remembered), read: all(normalizeFamilyMember) },
  invites: { ask: (id: Id) => FamilyApi.getInviteList(id, remembered), read: all(normalizeFamilyInvite) },
  tasks: { ask: (familyId: Id) => TaskApi.getTaskList({ familyId }, remembered), read: othersOnly(normalizeTask) },
  expenses: {
    ask: (familyId: Id) => AccountApi.getAccountList({ familyId, type: accountType.expense }, remembered),
    read: othersOnly(normalizeAccountEntry),
  },
  courses: {
    ask: (familyId: Id) => ScheduleApi.getScheduleList({ familyId }, remembered),
    read: othersOnly(normalizeCourse),
  },
}
export type FamilyPart = keyof typeof parts
const partNames = Object.keys(parts) as FamilyPart[]
type Parts = { [Part in FamilyPart]: ReturnType<(typeof parts)[Part]['read']> }
/** A part that is missing was never told. */
interface Known extends Partial<Parts> {
  id: Id
  family: Family
}
function readKnown(copy: unknown): Known {
  const { id, family, ...told } = fieldsOf(copy)
  const read = (part: FamilyPart) => (told[part] ? [[part, parts[part].read(rowsOf(told[part]))]] : [])
  return {
    id: idOf(id),
    family: normalizeFamily(family),
    ...Object.fromEntries(partNames.flatMap(read)),
  }
}

const choiceKey = 'tallora-family'

/** The user's families. All that he sees of one is kept on the device, and goes when he is no longer in it. */
export const useFamilyStore = defineStore('family', () => {
  const known = shallowRef<readonly Known[]>([])
  const copyRead = rememberList('tallora-family-cache', {
    list: known,
    setRecords: copies => (known.value = copies.map(readKnown)),
  }).catch(() => false)
  const find = (id: Id) => known.value.find(each => sameId(each.id, id))
  const change = (id: Id, to: (before: Known) => Partial<Known>) => {
    known.value = known.value.map(each => (sameId(each.id, id) ? { ...each, ...to(each) } : each))
  }
  const drop = (id: Id) => {
    known.value = known.value.filter(each => !sameId(each.id, id))
  }
  /** Puts in a family, or what is new about it. */
  function put(told: Fields) {
    const family = normalizeFamily(told)
    if (find(family.id)) change(family.id, () => ({ family }))
    else known.value = [{ id: family.id, family }, ...known.value]
    return family
  }

  const chosenId = ref(textOf(getStorageSync(choiceKey)))
  const current = computed(() => find(chosenId.value) ?? known.value[0])
  const familyList = computed(() => known.value.map(({ family }) => family))
  const currentFamily = computed(() => current.value?.family ?? null)
  function setCurrentFamily({ id }: Pick<Family, 'id'>) {
    chosenId.value = String(id)
    try {
      setStorageSync(choiceKey, chosenId.value)
    } catch {} // a full device asks again
    void fetchPart('members', id)
  }

  /** Of overlapping questions for the same thing the newest counts. */
  const turns = new Map<string, number>()
  async function ask(what: string, question: Parameters<typeof rowsFrom>[0]) {
    const turn = (turns.get(what) ?? 0) + 1
    turns.set(what, turn)
    const rows = await rowsFrom(question)
    await copyRead // else it would take the place of what was told
    return { rows, isNewest: turns.get(what) === turn }
  }
  let isTold = false
  let latestList: Promise<Family[]>
  const fetchFamilyList = () => (latestList = askForList())
  async function askForList() {
    const { rows, isNewest } = await ask('list', FamilyApi.getFamilyList(remembered))
    if (!isNewest) return latestList // it may lack a family that this one still told of
    if (!rows) return familyList.value
    isTold = true
    known.value = rows.map(row => {
      const family = normalizeFamily(row)
      return { ...find(family.id), id: family.id, family }
    })
    return familyList.value
  }
  /** Answers `false` when it is to be had neither here nor there. */
  async function fetchPart(part: FamilyPart, id: Id) {
    const { rows, isNewest } = await ask(`${part} ${id}`, parts[part].ask(id))
    if (rows && isNewest) change(id, () => ({ [part]: parts[part].read(rows) }))
    return rows !== null || find(id)?.[part] !== undefined
  }
  /** Who leaves takes along what he shared, and keeps nothing of the others: whichever page is open, none of it stays here. */
  async function followMembers() {
    for (const { id } of await fetchFamilyList())
      for (const part of partNames) if (find(id)?.[part]) void fetchPart(part, id)
  }
  onScopeDispose(newsCame.join(kinds => kinds.has('member') && void followMembers()))
  /** Of a write whose answer got lost nobody knows whether it was done: what stands now is asked for. */
  async function settled<Reply extends Envelope | false>(write: Promise<Reply>) {
    const reply = await write
    if (!isOk(reply)) void followMembers()
    return reply
  }
  /** For a family's page: what the device holds is there at once. Answers `false` when something it needs isn't to be had. */
  async function openFamily(...needed: FamilyPart[]) {
    await fetchFamilyList()
    const { id } = current.value ?? {}
    if (id === undefined) return isTold || copyRead
    const told = await Promise.all(needed.map(part => fetchPart(part, id)))
    return told.every(Boolean)
  }

  async function createFamily(about: Fields, write = new OneWrite()) {
    const told = await recordFrom(write.send(FamilyApi.createFamily, about))
    if (!told) return null
    const family = put(told)
    setCurrentFamily(family)
    return family
  }
  async function fetchFamilyDetail(id: Id) {
    const told = await recordFrom(FamilyApi.getFamilyDetail(id))
    return told && put(told)
  }
  /** By a family's code, or by one that was made for the user alone. */
  async function acceptInvite(code: string, write = new OneWrite()) {
    const told = await recordFrom(write.send(FamilyApi.acceptInvite, code))
    if (!told) return null
    const member = normalizeFamilyMember(told)
    await fetchFamilyList()
    setCurrentFamily({ id: member.familyId })
    return member
  }
  async function updateFamily(about: Fields) {
    const told = await recordFrom(FamilyApi.updateFamily(about))
    return told && put(told)
  }
  async function deleteFamily(id: Id) {
    const isGone = isOk(await FamilyApi.deleteFamily(id))
    if (isGone) drop(id)
    return isGone
  }
  async function leaveFamily(id: Id) {
    const isGone = isOk(await settled(FamilyApi.leaveFamily(id)))
    if (isGone) drop(id)
    return isGone
  }
  async function refreshInviteCode(id: Id) {
    const code = textOf((await recordFrom(settled(FamilyApi.refreshInviteCode(id))))?.inviteCode)
    if (code) change(id, ({ family }) => ({ family: { ...family, inviteCode: code } }))
    return code
  }
  async function updateMemberRole(id: Id, userId: Id, role: string) {
    const told = await recordFrom(settled(FamilyApi.updateMemberRole(id, userId, role)))
    if (!told) return null
    const member = normalizeFamilyMember(told)
    change(id, ({ members = [] }) => ({
      members: members.map(each => (sameId(each.id, member.id) ? member : each)),
    }))
    return member
  }
  /** By the id of his membership. The family has another code afterwards. */
  async function removeMember(id: Id, memberId: Id) {
    const reply = await settled(FamilyApi.removeMember(id, memberId))
    if (!isOk(reply)) return false
    if (isRecord(reply.data)) put(reply.data)
    change(id, ({ members = [] }) => ({ members: members.filter(each => !sameId(each.id, memberId)) }))
    return true
  }

  async function createInvite(invite: { familyId: Id; phone: string }) {
    const told = await recordFrom(FamilyApi.createInvite(invite))
    if (told) await fetchPart('invites', invite.familyId)
    return told && normalizeFamilyInvite(told)
  }
  async function getInviteByCode(code: string) {
    const told = await recordFrom(FamilyApi.getInviteByCode(code))
    return told && normalizeFamilyInvite(told)
  }

  const currentFamilyMembers = computed(() => current.value?.members ?? [])
  const me = computed(() => currentFamilyMembers.value.find(({ userId }) => sameId(userId, lastUser())))
  const membersWith = (role: string) => currentFamilyMembers.value.filter(member => member.role === role)
  const ownerMembers = computed(() => membersWith('OWNER'))
  const adminMembers = computed(() => membersWith('ADMIN'))
  const regularMembers = computed(() => membersWith('MEMBER'))
  const memberStats = computed(() => ({
    total: currentFamilyMembers.value.length,
    owners: ownerMembers.value.length,
    admins: adminMembers.value.length,
    members: regularMembers.value.length,
  }))
  const invitesThatAre = (status: FamilyInvite['status']) =>
    computed(() => (current.value?.invites ?? []).filter(invite => invite.status === status))

  return {
    familyList,
    currentFamily,
    setCurrentFamily,
    currentFamilyMembers,
    me,
    ownerMembers,
    adminMembers,
    regularMembers,
    memberStats,
    pendingInvites: invitesThatAre('PENDING'),
    acceptedInvites: invitesThatAre('ACCEPTED'),
    rejectedInvites: invitesThatAre('REJECTED'),
    othersTasks: computed(() => current.value?.tasks ?? []),
    othersExpenses: computed(() => current.value?.expenses ?? []),
    othersCourses: computed(() => current.value?.courses ?? []),
    findTask: (id: Id) => known.value.flatMap(({ tasks = [] }) => tasks).find(task => sameId(task.id, id)),

    openFamily,
    fetchFamilyList,
    fetchFamilyDetail,
    fetchFamilyMembers: (id: Id) => fetchPart('members', id),
    fetchInviteList: (id: Id) => fetchPart('invites', id),
    createFamily,
    updateFamily,
    deleteFamily,
    createInvite,
    getInviteByCode,
    acceptInvite,
    rejectInvite: async (code: string) => isOk(await FamilyApi.rejectInvite(code)),
    leaveFamily,
    refreshInviteCode,
    updateMemberRole,
    removeMember,
  }
})

export default useFamilyStore

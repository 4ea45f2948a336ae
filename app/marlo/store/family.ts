/*
 * Gives pages the user's families, one of which is current, with its members, invites and shared
 * records. The raw records stand in `groups`; this store normalizes them for reading and puts
 * server answers back in. After a write it puts, drops or refetches what the answer touches, and
 * the computed lists follow by themselves. The choice of family is kept on the device for the next
 * start.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { AccountEntry } from '#core/account'
import type { Course } from '#core/course'
import {
  type Family,
  type FamilyInvite,
  normalizeFamily,
  normalizeFamilyInvite,
  normalizeFamilyMember,
} from '#core/family'
import { type Envelope, type Fields, type Id, isOk, isRecord, sameId, textOf } from '#core/value'
import { FamilyApi } from '@/marlo/api/tallora/family'
import { remembered } from '@/marlo/offline/copies'
import { useGroups } from '@/marlo/offline/groups'
import { sharedRecords } from '@/marlo/offline/shared'
import { lastUser } from '@/marlo/session/session'
import { recordFrom, rowsFrom } from './answers'
import { getStorageSync, setStorageSync } from './storage'

const choiceKey = 'tallora-family'

/** The user's families. What the device knows of them stands in `offline/groups`. */
export const useFamilyStore = defineStore('family', () => {
  const groups = useGroups.family()

  const chosenId = ref(textOf(getStorageSync(choiceKey)))
  // A stored choice can name a family that is no longer known; then the first known one stands in,
  // and with none known this is undefined.
  const current = computed(() => groups.find(chosenId.value) ?? groups.known[0])
  const familyList = computed(() => groups.known.map(({ about }) => normalizeFamily(about)))
  const currentFamily = computed(() => (current.value ? normalizeFamily(current.value.about) : null))
  /** As lists are asked for what it shares. */
  const group = computed(() => ({ familyId: current.value?.id ?? '' }))
  function setCurrentFamily({ id }: Pick<Family, 'id'>) {
    // Kept as text, the form in which it is read back from storage.
    chosenId.value = String(id)
    try {
      setStorageSync(choiceKey, chosenId.value)
    } catch {} // a full device asks again
    // Not waited for: the choice holds at once and the members arrive later.
    void groups.fetchMembers(id)
  }
  async function fetchFamilyList() {
    await groups.fetchGroups()
    return familyList.value
  }
  const fetchInviteList = (id: Id) =>
    groups.fetchPart('familyInvite', id, () => rowsFrom(FamilyApi.getInviteList(id, remembered)))

  /**
   * For a page of the current family: its people, and what `openMore` opens there. What the device holds is there at once.
   * Answers `false` when something that it needs isn't to be had.
   */
  async function openFamily(openMore: (family: { familyId: Id }) => unknown = () => true) {
    const isKnown = await groups.fetchGroups()
    // Read after the fetch, which may change which family is current.
    const { id } = current.value ?? {}
    // Having no family isn't a failure: the answer is then whether the list of families was to be
    // had.
    if (id === undefined) return isKnown
    const opened = await Promise.all([groups.fetchMembers(id), openMore({ familyId: id })])
    // Only a plain `false` counts as failure, so an `openMore` that answers nothing passes.
    return !opened.includes(false)
  }

  /** Of a write whose answer got lost nobody knows whether it was done: what stands now is asked for. */
  async function settled<Reply extends Envelope | false>(write: Promise<Reply>) {
    const reply = await write
    if (!isOk(reply)) void groups.refresh()
    return reply
  }
  async function putFrom(write: Promise<Envelope | false>) {
    const told = await recordFrom(write)
    // The raw record is stored and the normalized one returned; without a record nothing is stored
    // and the empty answer passes through.
    if (told) groups.put(told)
    return told && normalizeFamily(told)
  }
  async function createFamily(about: Fields) {
    const family = await putFrom(FamilyApi.createFamily(about))
    // `putFrom` has put the family in by now, so the choice finds it.
    if (family) setCurrentFamily(family)
    return family
  }
  /** By a family's code, or by one that was made for the user alone. */
  async function acceptInvite(code: string) {
    const told = await recordFrom(FamilyApi.acceptInvite(code))
    if (!told) return null
    const member = normalizeFamilyMember(told)
    // The choice needs only the id from the membership, but `current` can find the family only
    // once it is known; chosen before the fetch, another one would stand in until then.
    await groups.fetchGroups()
    setCurrentFamily({ id: member.familyId })
    return member
  }
  async function dropAfter(id: Id, write: Promise<Envelope | false>) {
    const isGone = isOk(await settled(write))
    // Dropped after a good answer alone; otherwise the family stays until the refresh in `settled`
    // says something else.
    if (isGone) groups.drop(id)
    return isGone
  }
  async function refreshInviteCode(id: Id) {
    const code = textOf((await recordFrom(settled(FamilyApi.refreshInviteCode(id))))?.inviteCode)
    // Only the code is replaced, and the other fields of `about` are kept. Without a code nothing
    // changes.
    if (code) groups.change(id, ({ about }) => ({ about: { ...about, inviteCode: code } }))
    return code
  }
  async function updateMemberRole(id: Id, userId: Id, role: string) {
    const told = await recordFrom(settled(FamilyApi.updateMemberRole(id, userId, role)))
    if (told) await groups.fetchMembers(id)
    return told && normalizeFamilyMember(told)
  }
  /** By the id of his membership. The family has another code afterwards. */
  async function removeMember(id: Id, memberId: Id) {
    const reply = await settled(FamilyApi.removeMember(id, memberId))
    if (!isOk(reply)) return false
    // The answer can carry the family with its new code, which is put in before the members are
    // fetched.
    if (isRecord(reply.data)) groups.put(reply.data)
    await groups.fetchMembers(id)
    return true
  }

  async function createInvite(invite: { familyId: Id; phone: string }) {
    const told = await recordFrom(FamilyApi.createInvite(invite))
    if (told) await fetchInviteList(invite.familyId)
    return told && normalizeFamilyInvite(told)
  }
  async function getInviteByCode(code: string) {
    const told = await recordFrom(FamilyApi.getInviteByCode(code))
    return told && normalizeFamilyInvite(told)
  }

  const currentFamilyMembers = computed(() =>
    (current.value ? groups.membersOf(current.value.id) : []).map(normalizeFamilyMember),
  )
  // Undefined as long as the members aren't loaded or the user isn't among them.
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
  // A family whose invites aren't known gives an empty list.
  const invites = computed(() => (current.value?.parts.familyInvite ?? []).map(normalizeFamilyInvite))
  const invitesThatAre = (status: FamilyInvite['status']) =>
    computed(() => invites.value.filter(invite => invite.status === status))

  return {
    familyList,
    currentFamily,
    group,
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
    expenses: sharedRecords<AccountEntry>('account'),
    courses: sharedRecords<Course>('schedule'),

    openFamily,
    fetchFamilyList,
    fetchFamilyDetail: (id: Id) => putFrom(FamilyApi.getFamilyDetail(id)),
    fetchFamilyMembers: groups.fetchMembers,
    fetchInviteList,
    createFamily,
    updateFamily: (about: Fields) => putFrom(FamilyApi.updateFamily(about)),
    deleteFamily: (id: Id) => dropAfter(id, FamilyApi.deleteFamily(id)),
    createInvite,
    getInviteByCode,
    acceptInvite,
    rejectInvite: async (code: string) => isOk(await FamilyApi.rejectInvite(code)),
    leaveFamily: (id: Id) => dropAfter(id, FamilyApi.leaveFamily(id)),
    refreshInviteCode,
    updateMemberRole,
    removeMember,
  }
})

export default useFamilyStore

// The user's families and teams as the device knows them, each with its people and what others share there. All of it goes
// with the group: who has left, or was removed, keeps nothing of theirs.
import { defineStore } from 'pinia'
import { onScopeDispose, shallowRef, watch } from 'vue'
import type { DataType } from '#core/change'
import type { Group, GroupType } from '#core/group'
import { declaredKinds } from '#core/kinds'
import { isOwn } from '#core/rights'
import { type Fields, fieldsOf, type Id, idOf, rowsOf, sameId } from '#core/value'
import { FamilyApi } from '@/marlo/api/tallora/family'
import { TeamApi } from '@/marlo/api/tallora/team'
import { newsCame } from '@/marlo/seams'
import { isHeard } from '@/marlo/service/news'
import { lastUser, signedInUser } from '@/marlo/session/session'
import { rowsFrom } from '@/marlo/store/answers'
import { whenIdle } from '@/phone/rest'
import { remembered, rememberList } from './copies'
import { kindOf } from './kinds'
import { stamp } from './outbox'
import { dropLearntBefore } from './taken'

type Rows = readonly Fields[]
interface Known {
  id: Id
  /** The group itself, as the server tells it. */
  about: Fields
  /** What was told of it, by kind. One that is missing never was. */
  parts: Readonly<Record<string, Rows>>
}

/** What copies called it until January 2027. */
const former = { member: 'members', familyInvite: 'invites', task: 'tasks', account: 'expenses', schedule: 'courses' }
function readKnown(copy: unknown): Known {
  const { id, about, parts, ...older } = fieldsOf(copy)
  if (about) return { id: idOf(id), about: fieldsOf(about), parts: fieldsOf(parts) as Known['parts'] }
  const old = Object.entries(former).flatMap(([part, name]) => (older[name] ? [[part, rowsOf(older[name])]] : []))
  return { id: idOf(id), about: fieldsOf(older.family), parts: Object.fromEntries(old) }
}

const calls = {
  family: {
    list: () => FamilyApi.getFamilyList(remembered),
    members: (id: Id) => FamilyApi.getFamilyMembers(id, remembered),
  },
  team: {
    list: () => TeamApi.getTeamList({}, remembered),
    members: (id: Id) => TeamApi.getTeamMembers(id, remembered),
  },
}

function groupsOf(type: GroupType) {
  const known = shallowRef<readonly Known[]>([])
  /** Keys of what was learnt and stands in the lists by now: the device drops it in the step that writes their copy. */
  const needless = new Set<string>()
  const setRecords = (copies: unknown[]) => (known.value = copies.map(readKnown))
  const copyRead = rememberList(`tallora-${type}-cache`, { list: known, setRecords, needless }).catch(() => false)

  const find = (id: Id) => known.value.find(each => sameId(each.id, id))
  const change = (id: Id, to: (before: Known) => Partial<Known>) => {
    known.value = known.value.map(each => (sameId(each.id, id) ? { ...each, ...to(each) } : each))
  }
  const drop = (id: Id) => {
    known.value = known.value.filter(each => !sameId(each.id, id))
  }
  /** Puts in a group, or what is new about it. */
  function put(about: Fields) {
    const id = idOf(about.id)
    if (find(id)) change(id, () => ({ about }))
    else known.value = [{ id, about, parts: {} }, ...known.value]
  }

  /** Of overlapping questions for the same thing the newest counts. */
  const turns = new Map<string, number>()
  /** What was fetched since the start. */
  const fetched = new Set<string>()
  async function ask(what: string, question: () => Promise<unknown[] | null>) {
    const turn = (turns.get(what) ?? 0) + 1
    turns.set(what, turn)
    const rows = (await question())?.map(fieldsOf)
    await copyRead // else it would take the place of what was told
    return { rows, isNewest: turns.get(what) === turn }
  }
  let areGroupsFetched = false
  let latest: Promise<boolean>
  /** Answers whether it is known in which groups the user is. */
  const fetchGroups = () => (latest = askForGroups())
  /** Once a run: from then on the news tell when something has changed. */
  const fetchGroupsOnce = async () => areGroupsFetched || fetchGroups()
  async function askForGroups(): Promise<boolean> {
    const { rows, isNewest } = await ask('', () => rowsFrom(calls[type].list()))
    if (!isNewest) return latest // it may lack a group that this one still told of
    if (!rows) return areGroupsFetched || copyRead
    areGroupsFetched = true
    known.value = rows.map(about => ({ parts: {}, ...find(idOf(about.id)), id: idOf(about.id), about }))
    return true
  }
  /** What is told of one group. Answers `false` when it is to be had neither here nor there. */
  async function fetchPart(part: string, id: Id, question: () => Promise<unknown[] | null>) {
    await copyRead
    if (!find(id)) await fetchGroups()
    const askedAt = stamp()
    const { rows, isNewest } = await ask(`${part} ${id}`, question)
    // on a slow line one is asked after the other: until something is known, the first answer shows
    if (rows && (isNewest || !find(id)?.parts[part])) {
      fetched.add(`${part} ${id}`)
      change(id, ({ parts }) => ({ parts: { ...parts, [part]: rows } }))
      for (const key of dropLearntBefore(part, askedAt, groupWith(id))) needless.add(key)
    }
    return rows !== undefined || find(id)?.parts[part] !== undefined
  }
  /** How a group is called where it is asked for what it shares. */
  const groupWith = (id: Id) => ({ [`${type}Id`]: find(id)?.id ?? id }) as Group

  /** What others share there of a kind that is written offline. */
  const fetchShared = (dataType: DataType, id: Id) =>
    fetchPart(dataType, id, async () => {
      const kind = await kindOf(dataType)
      const rows = await rowsFrom(kind!.calls.list({ ...groupWith(id) }, remembered))
      return rows && rows.filter(row => !isOwn(row))
    })
  /**
   * The user may first open a list in a shop without reception. So each is fetched once a run, opened or not; from then on
   * it follows the news.
   */
  async function keepShared() {
    const user = signedInUser()
    await whenIdle()
    const shared = [...declaredKinds].flatMap(([kind, { sharedIn }]) => (sharedIn?.includes(type) ? [kind] : []))
    for (const { id } of known.value)
      for (const part of ['member', ...shared]) {
        if (signedInUser() !== user) return
        if (fetched.has(`${part} ${id}`) && find(id)?.parts[part]) continue
        await (part === 'member' ? fetchMembers(id) : fetchShared(part as DataType, id))
      }
  }
  watch(
    () => isHeard.value && known.value.map(({ id }) => id).join(),
    ids => ids && void keepShared(),
  )

  async function fetchMembers(id: Id) {
    const isThere = await fetchPart('member', id, () => rowsFrom(calls[type].members(id)))
    const { member = [] } = find(id)?.parts ?? {}
    const people = new Set(member.map(({ userId }) => String(userId)))
    // who leaves takes along what he shared
    const isHere = ({ userId }: Fields) => userId === undefined || people.has(String(userId))
    const remaining = (parts: Known['parts']) =>
      Object.entries(parts).map(([part, rows]) => [part, rows.filter(isHere)])
    if (people.size) change(id, ({ parts }) => ({ parts: Object.fromEntries(remaining(parts)) }))
    return isThere
  }
  /** Its people; the user reads which of them he is. */
  const membersOf = (id: Id) =>
    (find(id)?.parts.member ?? []).map(member => {
      const name = `${member.nickname}（我）`
      return sameId(member.userId, lastUser()) ? { ...member, nickname: name, userName: name } : member
    })
  /** Whichever page is open: nothing stays here of a group that is left, or of somebody who has left it. */
  async function refresh() {
    await fetchGroups()
    await Promise.all(known.value.flatMap(({ id, parts }) => (parts.member ? fetchMembers(id) : [])))
  }
  /** There are news of these kinds. */
  function hear(changed: ReadonlySet<string>) {
    if (changed.has('member') || changed.has('group')) void refresh()
    for (const { id, parts } of known.value)
      for (const kind of changed)
        if (declaredKinds.has(kind) && (parts[kind] || turns.has(`${kind} ${id}`)))
          void fetchShared(kind as DataType, id)
  }
  onScopeDispose(newsCame.join(hear))

  return {
    known,
    opened: copyRead,
    find,
    put,
    change,
    drop,
    groupWith,
    fetchGroupsOnce,
    fetchGroups,
    fetchPart,
    fetchShared,
    fetchMembers,
    membersOf,
    refresh,
  }
}

/** One store for the user's families, one for his teams. */
export const useGroups = {
  family: defineStore('families', () => groupsOf('family')),
  team: defineStore('teams', () => groupsOf('team')),
}

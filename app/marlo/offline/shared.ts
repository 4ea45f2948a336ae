// What `offlineRecords` is for one's own records, this is for those that others in a family or a team share: kept on the
// device, written at once, and sent later where there is no network.
//
// Others' records lie with their group (`groups`), never among one's own. Over them lies what was done to them here.
import { computed, watch } from 'vue'
import { type DataType, type Layer, layChanges, type SyncState } from '#core/change'
import { type Group, groupTypes } from '#core/group'
import { isOwn } from '#core/rights'
import { type Draft, type Fields, fieldsOf, type Id, isOk, sameId, toNumber } from '#core/value'
import { useGroups } from './groups'
import { kindOf, kinds } from './kinds'
import * as outbox from './outbox'
import { write } from './write'

const stores = () => groupTypes.map(type => useGroups[type]())
const storeOf = (group: Group) => useGroups['familyId' in group ? 'family' : 'team']()
const idIn = (group: Group) => Object.values(group)[0] as Id

/** Records of a kind that is written offline. Its own store says all else: how they are called for, cleaned and sent. */
export function sharedRecords<Clean extends { id: Id }>(dataType: DataType) {
  type Item = Clean & SyncState

  /** What was done here to others' records, and their lists don't tell yet. Stays the same until there is more or less. */
  const layers = computed<readonly Layer[]>(before => {
    const { learnt, changes } = outbox.shown.value
    const now = [...learnt, ...changes].filter(each => each.dataType === dataType && each.group)
    return now.length === before?.length && now.every((each, i) => each === before[i]) ? before : now
  })
  /** What others share in each group, by its id. */
  const others = computed(() => {
    const kind = kinds.get(dataType)
    const groups = kind ? stores().flatMap(({ known }) => known) : []
    const shown = (rows: readonly Fields[] = []) =>
      layChanges(rows, layers.value).map(record => kind!.clean(record) as Item)
    return new Map(groups.map(({ id, parts }) => [String(id), shown(parts[dataType])]))
  })
  const find = (id: Id) => [...others.value.values()].flat().find(record => sameId(record.id, id))
  function groupOf(id: Id) {
    const groups = stores().flatMap(({ known, groupWith }) => known.map(group => ({ ...group, groupWith })))
    const its = groups.find(({ parts }) => parts[dataType]?.some(record => sameId(record.id, id)))
    return its?.groupWith(its.id)
  }

  /** All that there is in a group, one's own as well: what is marked with it or, in a kind without marks, everything. */
  function listOf(group: Group): Item[] {
    const [mark = ''] = Object.keys(group)
    const isThere = (record: object) =>
      !(mark in record) || (idIn(group) !== '' && sameId(fieldsOf(record)[mark], idIn(group)))
    const own = (kinds.get(dataType)?.read() ?? []) as Item[]
    return [...own.filter(isThere), ...(others.value.get(String(idIn(group))) ?? [])]
  }

  /** Whether it has been told what there is, here or there: before that it can't be counted. */
  const isKnown = (group: Group) =>
    Boolean(kinds.get(dataType)?.isKnown() && storeOf(group).find(idIn(group))?.parts[dataType])

  const fetchList = (group: Group) => storeOf(group).fetchShared(dataType, idIn(group))
  // the server has taken something: a task that was ticked may have brought about another
  watch(layers, now => {
    const taken = now.filter(layer => 'at' in layer)
    const groups = new Map(taken.map(({ group }) => [JSON.stringify(group), group!]))
    for (const group of groups.values()) void fetchList(group)
  })

  /** For the page of a group: what the device holds is there at once. Answers `false` when there is nothing to show. */
  async function openList(group: Group) {
    const kind = await kindOf(dataType)
    const opened = await Promise.all([kind!.openList(), fetchList(group)])
    return !opened.includes(false)
  }

  /** For the page of one that is somebody else's: it may have been opened by its address. */
  async function fetchDetail(id: Id) {
    const kind = await kindOf(dataType)
    await Promise.all(stores().map(({ opened }) => opened))
    const group = groupOf(id)
    if (group) void fetchList(group)
    else {
      const reply = await kind!.calls.detail(id, { silent: true, isKept: true, timeout: 10_000 })
      const { familyId, teamId } = fieldsOf(isOk(reply) && !isOwn(reply.data) && reply.data)
      if (familyId) await fetchList({ familyId } as Group)
      if (teamId && !find(id)) await fetchList({ teamId } as Group)
    }
    return find(id)
  }

  /** Answers whether it is written, or will be. What is one's own is written as ever. */
  async function update({ id, ...input }: { id: Id } & Draft<Clean>) {
    const kind = (await kindOf(dataType))!
    const [shown, group] = [find(id), groupOf(id)]
    if (!shown || !group) return (await kind.update({ id, ...input })) !== null
    const { differing, before } = kind.changedIn(shown, input)
    if (!Object.keys(differing).length) return true
    const seen = toNumber(fieldsOf(shown).version)
    const data = { id: shown.id, ...differing }
    return (await write({ dataType, operation: 'update', data, before, seen, group })).state !== 'refused'
  }

  return { listOf, isKnown, find, openList, fetchDetail, update }
}

/*
 * Lists deleted items, lets the user select them, and restores or deletes them for good. Loads and
 * changes end in `list`, which also trims the selection, so no id stays selected without its item.
 * Answers are checked against `turns`, so a slow load can't bring back what has since gone.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { verdict } from '#core/change'
import { groupTrash, normalizeTrashItem, type TrashItem, trashType } from '#core/trash'
import type { Envelope, Id } from '#core/value'
import { isOk, isRecord, rowsOf } from '#core/value'
import { TrashApi } from '@/marlo/api/tallora/trash'
import { countDone } from '@/marlo/helper/batch'
import { kinds } from '@/marlo/offline/kinds'
import { stamp } from '@/marlo/offline/outbox'
import { noteRead } from '@/marlo/offline/taken'

export const useTrashStore = defineStore('trash', () => {
  const trashItems = shallowRef<TrashItem[]>([])
  const selectedItems = ref<Id[]>([])
  const itemsByType = computed(() => groupTrash(trashItems.value))

  function toggleItemSelection(id: Id) {
    const others = selectedItems.value.filter(other => other !== id)
    // If filtering made the list shorter, the id was selected and is now out; otherwise it is
    // added.
    selectedItems.value = others.length < selectedItems.value.length ? others : [...others, id]
  }
  /** What is listed no more can't be selected either. */
  function list(items: TrashItem[]) {
    trashItems.value = items
    selectedItems.value = selectedItems.value.filter(id => items.some(item => item.id === id))
  }
  const drop = (ids: readonly Id[]) => list(trashItems.value.filter(({ id }) => !ids.includes(id)))

  /** Rises with each load and each change: an answer to an older question is old itself. */
  let turns = 0
  async function fetchTrash() {
    const turn = ++turns
    const reply = await TrashApi.getTrashList(undefined, { isUncovered: trashItems.value.length > 0 })
    // A newer load or change has overtaken this answer: it is dropped, and true means only that
    // nothing failed here.
    if (turn !== turns) return true
    if (isOk(reply)) list(rowsOf(reply.data).map(normalizeTrashItem))
    return isOk(reply)
  }
  // Takes a reply or the promise of one. An item that is already gone leaves the list too, but the
  // answer is false, so it isn't counted as done by this device.
  async function taken(ids: readonly Id[], reply: Promise<Envelope | false> | Envelope | false) {
    const answer = await reply
    const isGone = answer && answer.code === verdict.gone // another device was faster
    if (isGone || isOk(answer)) {
      // Makes any load still under way outdated, as its rows may include these ids.
      turns++
      drop(ids)
    }
    return isOk(answer)
  }

  /** It shows at once. What went with it, a habit's check-ins say, comes with their lists. */
  async function restore({ id, dataType }: TrashItem) {
    const reply = await TrashApi.restoreFromTrash(id)
    const { kind } = trashType(dataType)
    // The restored record is handed to its kind only if that kind is known and the reply carries a
    // record.
    if (kind && isOk(reply) && isRecord(reply.data)) noteRead(kind, reply.data, stamp())
    return taken([id], reply)
  }
  /** Answers how many came back; these are no longer listed, whatever became of the others. */
  async function batchRestore(ids: readonly Id[]) {
    // Picked before the first restore shortens the list; ids that aren't listed are skipped.
    const chosen = trashItems.value.filter(({ id }) => ids.includes(id))
    const count = await countDone(chosen, restore)
    // Every kind is refreshed, even after a partial failure, and nobody waits for it.
    for (const kind of kinds.values()) void kind.refresh()
    return count
  }
  // One request covers all ids, so they leave the list together or not at all.
  const batchPermanentlyDelete = (ids: readonly Id[]) => taken(ids, TrashApi.batchPermanentlyDelete([...ids]))
  async function cleanupExpired() {
    const isDone = isOk(await TrashApi.cleanupExpired())
    // The reply isn't used to tell which items went, so the list is loaded again.
    if (isDone) await fetchTrash()
    return isDone
  }

  return {
    trashItems,
    selectedItems,
    itemsByType,
    toggleItemSelection,
    fetchTrash,
    restoreItem: async (id: Id) => (await batchRestore([id])) > 0,
    batchRestore,
    permanentlyDelete: (id: Id) => taken([id], TrashApi.permanentlyDelete(id)),
    batchPermanentlyDelete,
    cleanupExpired,
  }
})

export default useTrashStore

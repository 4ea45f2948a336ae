import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { type MembersOrder, orderStatus } from '#core/order'
import type { PickUpStore } from '#core/pickUpStore'
import { fieldsOf, sameId } from '#core/value'
import { rememberList } from '@/marlo/offline/copies'

/** An order that waits to be fetched, with the store where that is, once it was asked for. */
export type PickUpOrder = MembersOrder & { store?: PickUpStore | undefined }

/** The device keeps orders that are fetched with a code: where that is shown there may be no network. */
export const useOrderStore = defineStore('order', () => {
  const pickUps = shallowRef<readonly PickUpOrder[]>([])
  const copyRead = rememberList('tallora-pick-up-cache', {
    list: pickUps,
    setRecords(copies) {
      pickUps.value = copies.map(copy => fieldsOf(copy) as unknown as PickUpOrder)
    },
  })
  const find = (id: unknown) => pickUps.value.find(order => sameId(order.id, id))

  /** The server has just told these. What was fetched or closed meanwhile isn't kept any longer. */
  async function note(orders: readonly PickUpOrder[]) {
    await copyRead
    const others = pickUps.value.filter(({ id }) => !orders.some(order => order.id === id))
    const waiting = orders.filter(({ status, pickUpVerifyCode }) => status === orderStatus.paid && pickUpVerifyCode)
    if (waiting.length || others.length < pickUps.value.length)
      pickUps.value = [...waiting.map(order => ({ store: find(order.id)?.store, ...order })), ...others]
  }
  /** The server no longer knows it. */
  function forget(id: unknown) {
    pickUps.value = pickUps.value.filter(order => !sameId(order.id, id))
  }
  return { pickUps, find, note, forget }
})

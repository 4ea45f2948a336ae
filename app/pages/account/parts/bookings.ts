import { computed } from 'vue'
import type { AccountEntry } from '#core/account'
import { groupBy, type Id } from '#core/value'
import { useAccountStore } from '@/marlo/store/account'
import { useAccountWalletStore } from '@/marlo/store/accountWallet'

/** Entries, and the wallets whose names stand beside them. */
export function openBook() {
  void useAccountWalletStore().openList()
  return useAccountStore().openAccountList()
}

/** What is booked on each wallet, or under each category. One that is deleted has nothing. */
export function useBookings(field: 'walletId' | 'categoryId', store: { find(id: Id): { id: Id } | undefined }) {
  const groups = computed(() => {
    const named = groupBy(useAccountStore().accountList, entry => entry[field])
    // an entry may still name it as the device did before the server knew it
    const present = groupBy(named, ([id]) => store.find(id)?.id)
    return new Map(present.map(([id, groups]) => [id, groups.flatMap(([, entries]) => entries)]))
  })
  const bookingsOf = ({ id }: { id: Id }): readonly AccountEntry[] => groups.value.get(id) ?? []
  /** What becomes of them when it is deleted, for the question before. */
  function farewell(record: { id: Id }, noun: string) {
    const count = bookingsOf(record).length
    return count
      ? `它的 ${count} 笔账目会保留，金额不变。${noun}会放进回收站，30 天内恢复，账目就重新归入。`
      : `${noun}会放进回收站，30 天内可以恢复。`
  }
  return { bookingsOf, farewell }
}

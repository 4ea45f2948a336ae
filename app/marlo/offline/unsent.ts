// What was written here and the server hasn't heard of yet. Pages ask it after that: or the trash would be empty over what
// was just thrown away.
import { computed, watch } from 'vue'
import { changesWait } from '@/marlo/seams'
import { useSyncStore } from '@/marlo/store/sync'
import { busy, due, isResting } from './due'
import { isOffline } from './network'
import { shown } from './outbox'

export const isAnyUnsent = computed(() => shown.value.changes.some(({ status }) => status !== 'failed'))

/** Nobody waits longer for what goes out slowly. */
const patience = 3000
const isOnItsWay = () => busy.size > 0 || (useSyncStore().syncEnabled && !isResting() && due().length > 0)

/** Resolves when all of it is sent; at once where it can't be sent now. */
export async function whenSent() {
  if (!isAnyUnsent.value || (await isOffline()) || !isOnItsWay()) return
  changesWait.run()
  await new Promise<void>(resolve => {
    const end = () => {
      clearTimeout(timer)
      stop()
      resolve()
    }
    const timer = setTimeout(end, patience)
    const stop = watch(isAnyUnsent, isLeft => isLeft || end())
  })
}

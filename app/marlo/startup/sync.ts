// What people changed without a network reaches the server from here on.
import { giveToRequests } from '@/marlo/request/app'
import { userChanged } from '@/marlo/seams'
import { cloudSync } from '@/marlo/service/cloud-sync'
import operations from '@/marlo/service/offline-queue'
import { useOfflineQueueStore } from '@/marlo/store/offlineQueue'

export default async function startSync() {
  giveToRequests({ handOff: (config, isOnline) => operations.take(config, isOnline) })
  await cloudSync.init()
  await operations.init()
  userChanged.join(() => useOfflineQueueStore().restoreFromStorage())
}

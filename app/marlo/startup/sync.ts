// What people changed without a network reaches the server from here on.
import { giveToRequests } from '@/marlo/request/app'
import { cloudSync } from '@/marlo/service/cloud-sync'
import operations from '@/marlo/service/offline-queue'

export default async function startSync() {
  giveToRequests({ handOff: operations.take })
  await cloudSync.init()
}

// A page may write through an API object, without a store. When there is no network, such a write is handed to `offline/`
// here. There it is kept and sent like all others: this is no queue of its own.
import { type ChangeType, isTempId } from '#core/change'
import { declaredKinds } from '#core/kinds'
import type { Envelope } from '#core/value'
import { fieldsOf } from '#core/value'
import { newId } from '@/marlo/helper/ids'
import { withKnownIds } from '@/marlo/offline/delivery'
import { kindOf } from '@/marlo/offline/kinds'
import { add, build } from '@/marlo/offline/outbox'
import { drop } from '@/marlo/offline/verdicts'
import { complaintOf } from '@/marlo/offline/write'
import type { RequestConfig } from '@/marlo/request'
import { signedInUser } from '@/marlo/session/session'
import { useOfflineQueueStore } from '@/marlo/store/offlineQueue'
import { toast, vibrate } from '@/phone/feedback'

const typeOf: Record<string, ChangeType> = { POST: 'create', PUT: 'update', PATCH: 'update', DELETE: 'delete' }

/** Only the plain writes of a record can wait here; whatever else a page sends needs its answer at once. */
function changeOf({ url, method, data }: RequestConfig) {
  const [, dataType, id] = url.match(/^\/?tallora\/(\w+)\/(?:create|update|delete)(?:\?id=([^&]+))?$/) ?? []
  const operation = typeOf[method.toUpperCase()]
  if (!dataType || !declaredKinds.has(dataType) || !operation) return
  const sent = { ...fieldsOf(data), ...(id && { id }) }
  return { dataType, operation, data: sent, ...(operation === 'create' && { tempId: newId('temp_') }) }
}

/** Takes a request in the server's place: online too, where it is about a record that the server doesn't have yet. */
async function take(config: RequestConfig, isOnline: boolean): Promise<Envelope | undefined> {
  const change = changeOf(config)
  if (!change || signedInUser() === undefined || !useOfflineQueueStore().queueEnabled) return
  if (isOnline && !isTempId(change.data.id)) return
  if (!(await kindOf(change.dataType))) return // written only while the server can be had
  const complaint = complaintOf(change)
  if (complaint) {
    toast(complaint)
    return { code: -1, msg: complaint, data: null }
  }
  const { changeId } = config.options ?? {}
  const held = withKnownIds(build({ ...change, ...(changeId && { id: changeId }) }))
  if (!(await add(held))) {
    drop(held.id)
    return // a full device: the request goes its usual way
  }
  vibrate()
  toast('已加入离线队列', { icon: 'success' })
  return { code: 0, msg: '请求已加入离线队列', data: { operationId: held.id, queued: true } }
}

export default { take }

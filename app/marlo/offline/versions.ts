import { type DataType, isEdit } from '#core/change'
import { listNameOf } from '#core/kinds'
import { hasTexts } from '#core/limits'
import type { Fields, Id } from '#core/value'
import { lastUser } from '@/marlo/session/session'

/** Keeps a record as it was before an edit. Nobody waits for it, and a save doesn't need it. */
export async function keepVersion(type: DataType, before: { id: Id }, changes: Fields) {
  if (!hasTexts(type) || !isEdit({ ...before }, changes)) return
  const user = lastUser()
  try {
    const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
    if (lastUser() !== user) return
    await useVersionHistoryStore().createSnapshot({
      dataType: listNameOf(type),
      dataId: before.id,
      reason: 'before_edit',
      data: { ...before },
    })
  } catch {}
}

// Who was removed from a family or a team while his app was closed keeps no copy of what it shares, whether he opens its
// pages or not.
import { watch } from 'vue'
import { groupTypes } from '#core/group'
import { listKeys } from '#core/storage-keys'
import { isHeard } from '@/marlo/service/news'
import { lastUser } from '@/marlo/session/session'
import { kept } from '@/phone/kept'

async function checkCopies() {
  for (const type of groupTypes) {
    const [copy] = listKeys(lastUser() ?? '', `tallora-${type}-cache`)
    if (!(await kept.get(copy))) continue
    const { useGroups } = await import('@/marlo/offline/groups')
    await useGroups[type]().fetchGroups()
  }
}

export default () => void watch(isHeard, isOpen => isOpen && void checkCopies(), { immediate: true })

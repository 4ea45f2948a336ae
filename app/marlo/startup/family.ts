// Who was removed from a family while his app was closed keeps no copy of what it shares, whether he opens its pages or not.
import { watch } from 'vue'
import { listKeys } from '#core/storage-keys'
import { isHeard } from '@/marlo/service/news'
import { lastUser } from '@/marlo/session/session'
import { kept } from '@/phone/kept'

async function checkCopy() {
  const [copy] = listKeys(lastUser() ?? '', 'tallora-family-cache')
  if (!(await kept.get(copy))) return
  const { useFamilyStore } = await import('@/marlo/store/family')
  await useFamilyStore().fetchFamilyList()
}

export default () => void watch(isHeard, isOpen => isOpen && void checkCopy(), { immediate: true })

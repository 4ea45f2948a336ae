// Whether he opens their pages or not: a phone has what the user's families and teams share, and who was removed while his
// app was closed keeps no copy of it.
import { watch } from 'vue'
import { groupTypes } from '#core/group'
import { isHeard } from '@/marlo/service/news'
import { signedInUser } from '@/marlo/session/session'

async function fetchGroups() {
  const { useGroups } = await import('@/marlo/offline/groups')
  for (const type of groupTypes) if (signedInUser() !== undefined) await useGroups[type]().fetchGroupsOnce()
}

export default () => void watch(isHeard, isOpen => isOpen && void fetchGroups(), { immediate: true })

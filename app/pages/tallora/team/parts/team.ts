import { computed } from 'vue'
import { canManageMember } from '#core/group'
import type { Team, TeamMember } from '#core/team'
import { sameId } from '#core/value'
import { helper } from '@/marlo/helper'
import { useGuardedPage } from '@/marlo/page/guarded'
import { lastUser } from '@/marlo/session/session'
import { useGroupTaskStore } from '@/marlo/store/groupTask'
import { useTeamStore } from '@/marlo/store/team'
import { dialog, toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'

/** The team that the page's address names, with its people and all that it has to do. */
export function useTeam() {
  const { id = '' } = usePage().query
  const { state, reload } = useGuardedPage(
    async () => {
      const isKnown = await useTeamStore().openTeamList()
      if (!useTeamStore().findTeam(id)) return isKnown
      const opened = await Promise.all([useTeamStore().openMembers(id), useGroupTaskStore().openList({ teamId: id })])
      return !opened.includes(false)
    },
    { isShared: true },
  )
  const members = computed(() => useTeamStore().membersOf(id))
  const team = computed(() => useTeamStore().findTeam(id))
  const peopled = computed(() => (useTeamStore().hasMembers(id) ? team.value : undefined))
  const me = computed(() => members.value.find(({ userId }) => sameId(userId, lastUser())))
  return {
    id,
    state,
    reload,
    team,
    /** The same for a page that counts its people: there when they are. */
    peopled,
    /** For one that counts its tasks, too. */
    counted: computed(() => (useGroupTaskStore().isKnown({ teamId: id }) ? peopled.value : undefined)),
    members,
    tasks: computed(() => useGroupTaskStore().listOf({ teamId: id })),
    /** Founder and admins manage the team; a viewer only looks. */
    isManager: computed(() => ['owner', 'admin'].includes(me.value?.role ?? '')),
    isViewer: computed(() => me.value?.role === 'viewer'),
    mayManage: (member: TeamMember) => canManageMember(me.value, member),
  }
}

export async function invite({ inviteCode }: Team) {
  if (!inviteCode) return toast('请先生成邀请码')
  const isWanted = await dialog({ title: '邀请成员', content: `邀请码: ${inviteCode}`, confirmText: '复制' })
  if (isWanted) await helper.copyText(inviteCode, '邀请码已复制')
}

import { computed, shallowRef } from 'vue'
import { isTrouble } from '#core/change'
import { canManageMember } from '#core/group'
import { isOwn } from '#core/rights'
import { normalizeTask, type Task } from '#core/task'
import { normalizeTeam, normalizeTeamMember, type Team, type TeamMember } from '#core/team'
import { isOk, rowsOf, sameId } from '#core/value'
import { TaskApi } from '@/marlo/api/tallora/task'
import { TeamApi } from '@/marlo/api/tallora/team'
import { helper } from '@/marlo/helper'
import { useGuardedPage } from '@/marlo/page/guarded'
import { lastUser } from '@/marlo/session/session'
import { groupTasks } from '@/marlo/store/groupTask'
import { useTodoStore } from '@/marlo/store/todo'
import { dialog, toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'

/** The page tells by itself that it loads, and that it couldn't. */
export const quietly = { isUncovered: true, isKept: true }

interface Known {
  team: Team
  members: TeamMember[]
  /** One's own are in the todo store. */
  othersTasks: Task[]
}

/** The team that the page's address names, with its people and all that it has to do. */
export function useTeam() {
  const { id = '' } = usePage().query
  const known = shallowRef<Known>()
  let latest = 0
  const { state, reload } = useGuardedPage(
    async () => {
      const turn = ++latest
      const [team, members, tasks] = await Promise.all([
        TeamApi.getTeamDetail(id, quietly),
        TeamApi.getTeamMembers(id, { ...quietly, silent: true }),
        TaskApi.getTaskList({ teamId: id }, { ...quietly, silent: true }),
        useTodoStore().openTaskList(),
      ])
      if (turn !== latest) return
      if (team && !isOk(team) && !isTrouble(team.code)) known.value = undefined // he is no longer in it
      if (!isOk(team) || !isOk(members) || !isOk(tasks)) return false
      known.value = {
        team: normalizeTeam(team.data),
        members: rowsOf(members.data).map(normalizeTeamMember),
        othersTasks: rowsOf(tasks.data)
          .filter(row => !isOwn(row))
          .map(normalizeTask),
      }
      return true
    },
    { standsOn: ['group', 'member', 'task'], isShared: true },
  )
  const members = computed(() => known.value?.members ?? [])
  const me = computed(() => members.value.find(({ userId }) => sameId(userId, lastUser())))
  return {
    id,
    state,
    reload,
    team: computed(() => known.value?.team),
    members,
    tasks: computed(() => (known.value ? groupTasks('teamId', id, known.value.othersTasks) : [])),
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

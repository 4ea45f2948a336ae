/*
 * Shows the teams that the offline groups hold, normalized and marked as teams, and passes loading
 * and dropping straight on to those groups.
 */
import { defineStore } from 'pinia'
import { computed } from 'vue'
import { normalizeTeam, normalizeTeamMember } from '#core/team'
import { type Id, sameId } from '#core/value'
import { useGroups } from '@/marlo/offline/groups'
import { ofKind } from './kind-of-record'

/** The user's teams. What the device knows of them stands in `offline/groups`. */
export const useTeamStore = defineStore('team', () => {
  const groups = useGroups.team()
  const teamList = computed(() => groups.known.map(({ about }) => ofKind('team', normalizeTeam(about))))
  return {
    teamList,
    findTeam: (id: Id) => teamList.value.find(team => sameId(team.id, id)),
    membersOf: (id: Id) => groups.membersOf(id).map(normalizeTeamMember),
    // Asks whether a member list is held at all: an empty one counts as true, an unknown team as
    // false.
    hasMembers: (id: Id) => groups.find(id)?.parts.member !== undefined,
    openTeamList: groups.fetchGroups,
    openMembers: groups.fetchMembers,
    dropTeam: groups.drop,
  }
})

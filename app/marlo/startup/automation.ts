// Rules run from the first task that is done, whether anybody has opened their page or not.
import { watch } from 'vue'
import { newsCame, userChanged } from '@/marlo/seams'
import { automationService } from '@/marlo/service/automation'
import { useUserStore } from '@/marlo/store/user'

export default function startAutomation() {
  const load = () => {
    if (useUserStore().isLogin) void automationService.loadRules()
  }
  watch(() => useUserStore().isLogin, load, { immediate: true })
  userChanged.join(load) // somebody else, without a moment in which nobody was
  newsCame.join(kinds => kinds.has('automationRule') && load())
}

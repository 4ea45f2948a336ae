// Whoever shared the link that somebody came by brought him to the shop. The server is told once he is signed in.
import { watch } from 'vue'
import { shareHelper } from '@/marlo/helper/share'
import { userChanged } from '@/marlo/seams'
import { signedInUser } from '@/marlo/session/session'
import { useUserStore } from '@/marlo/store/user'
import { onPageChange } from '@/phone/hooks'

function bind() {
  if (signedInUser() !== undefined) void shareHelper.bindBrokerageUser()
}

export default function tellOfSharer() {
  watch(() => useUserStore().isLogin, bind, { immediate: true })
  userChanged.join(bind)
  onPageChange(bind) // a link may be opened while the app runs
}

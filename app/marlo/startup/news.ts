// What is new on the server is told at once, as long as the app is in front.
import { watch } from 'vue'
import { fieldsOf, parseJson, textOf } from '#core/value'
import { env } from '@/marlo/config'
import { windowId } from '@/marlo/offline/device-id'
import { app } from '@/marlo/request/app'
import { messageCame, userChanged } from '@/marlo/seams'
import { hearNews, isHeard } from '@/marlo/service/news'
import { signedInUser } from '@/marlo/session/session'
import { useUserStore } from '@/marlo/store/user'
import { keepSocket } from '@/phone/socket'

export default function listen() {
  const begin = keepSocket(env.baseUrl + env.apiPath + env.socketPath, {
    // Signed out, it gives no greeting. `freshToken` renews an expired session first, so the
    // greeting doesn't carry a token known to be over.
    async greeting() {
      if (signedInUser() === undefined) return
      const content = JSON.stringify({ token: await app.freshToken(), window: windowId })
      return JSON.stringify({ type: 'sign-in', content })
    },
    heard(message) {
      const { type, content } = fieldsOf(parseJson(message))
      // The content of news is JSON inside JSON and is parsed a second time; other messages pass
      // theirs on as text.
      if (type === 'news') hearNews(parseJson(content))
      else messageCame.run({ type: textOf(type), content: textOf(content) })
    },
    stands(isOpen) {
      isHeard.value = isOpen
    },
  })
  // It runs when `isLogin` turns either way. A direct change of user leaves that true, hence the
  // line below.
  watch(() => useUserStore().isLogin, begin, { immediate: true })
  userChanged.join(begin)
}

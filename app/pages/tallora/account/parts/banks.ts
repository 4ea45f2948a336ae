/*
 * Keeps the codes of the connected banks for a page, and connects or disconnects one. The list is
 * filled by the guarded load alone; disconnecting runs that load again instead of changing the
 * list by hand. Connecting only fetches an address and goes there.
 */
import { ref } from 'vue'
import { type Bank, bankOf, connectedBanks } from '#core/bank'
import { fieldsOf, isOk, textOf } from '#core/value'
import { BankApi } from '@/marlo/api/tallora/bank'
import { useBusy } from '@/marlo/page/busy'
import { useDelete } from '@/marlo/page/delete'
import { useGuardedPage } from '@/marlo/page/guarded'
import { router } from '@/marlo/router'
import { toast } from '@/phone/feedback'
import { usePage } from '@/phone/hooks'

/** What both pages about banks do: each knows them by a table of its own. */
export function useBanks(banks: readonly Bank[]) {
  const { route } = usePage()
  const connected = ref<string[]>([])
  const { state, reload } = useGuardedPage(async () => {
    const reply = await BankApi.getSupportedBanks()
    // A failed reply leaves the former list as it was and answers false.
    if (isOk(reply)) connected.value = connectedBanks(reply.data)
    return isOk(reply)
  })

  /** The bank itself asks the user, on a page of its own. */
  const [connect, isConnecting] = useBusy(async (code: string) => {
    // The way back hangs on the route of the calling page, so each page gets its own callback.
    const reply = await BankApi.getAuthorizationUrl(code, `/${route}/callback`)
    // A failed reply gives false here; like a missing address, it ends in the toast, with the
    // server's message if there is one.
    const url = isOk(reply) && textOf(fieldsOf(reply.data).authorizationUrl)
    if (url) router.go(url)
    else toast((reply && reply.msg) || '获取授权链接失败')
  })
  const [disconnect, isDisconnecting] = useDelete({
    title: '解除绑定',
    question: (code: string) => `确定要解除与${bankOf(banks, code).name}的绑定吗？`,
    async remove(code) {
      // The list is loaded anew only once the server has confirmed.
      if (isOk(await BankApi.disconnectBank(code))) await reload()
    },
  })
  return { connected, state, reload, connect, isConnecting, disconnect, isDisconnecting }
}

import { shallowRef } from 'vue'
import { verdict } from '#core/change'
import { normalizePlugin, type Plugin } from '#core/plugin'
import { fieldsOf, isOk } from '#core/value'
import { PluginApi } from '@/marlo/api/tallora/plugin'
import { useGuardedPage } from '@/marlo/page/guarded'

/** The plugin as it is now; null, if there is none, and nothing without an answer. */
export async function fetchPlugin(id = ''): Promise<Plugin | null | undefined> {
  if (!id) return null
  const reply = await PluginApi.getDetail(id)
  if (isOk(reply)) return normalizePlugin(fieldsOf(reply.data))
  return reply && reply.code === verdict.gone ? null : undefined
}

/** For a page that shows one plugin. */
export function usePlugin(id = '') {
  const plugin = shallowRef<Plugin | null>(null)
  let latest = 0
  const page = useGuardedPage(async () => {
    const turn = ++latest
    const found = await fetchPlugin(id)
    if (turn !== latest) return
    if (found === undefined) return false
    plugin.value = found
  })
  return { plugin, ...page }
}

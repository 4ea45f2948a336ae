/*
 * Offers completions for a text once its changes pause for 200 ms. The watcher restarts the timer
 * at each change, `load` fetches up to eight suggestions, and `latest` ties each reply to its
 * request.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { fieldsOf, isOk, listOf, lookUp, textOf, toNumber } from '#core/value'
import { QuickInputApi } from '@/marlo/api/tallora/quickInput'

const icons = { task: '📋', category: '🏷️', time: '⏰' }
const pause = 200

/** What the server offers to complete a text with, asked for when the typing pauses. */
export function useSuggestions(text: () => string) {
  const found = ref<{ text: string; icon: string; note: string }[]>([])
  let timer: ReturnType<typeof setTimeout> | undefined
  let latest = 0

  function kindOf(suggestion: string) {
    // The prefix is tested first, so "#3点" is a category although it holds a time word.
    if (suggestion.startsWith('#')) return 'category'
    return /[点时]/.test(suggestion) ? 'time' : 'task'
  }
  async function load(asked: string) {
    const turn = ++latest
    const reply = await QuickInputApi.getSuggestions(asked, 8, { silent: true })
    // A newer request or `clear` has raised `latest` meanwhile; the late reply would overwrite
    // fresher suggestions or refill a cleared list.
    if (turn !== latest) return
    found.value = listOf(isOk(reply) && reply.data).map(item => {
      const { text = item, type, frequency } = fieldsOf(item)
      const uses = toNumber(frequency)
      const icon = lookUp(icons, type || kindOf(textOf(text))) ?? '💰'
      return { text: textOf(text), icon, note: uses ? `使用${uses}次` : '' }
    })
  }
  function clear() {
    clearTimeout(timer)
    latest++
    found.value = []
  }
  watch(text, asked => {
    clearTimeout(timer)
    if (asked.trim()) timer = setTimeout(load, pause, asked)
    else clear()
  })
  onScopeDispose(clear)
  // Filtered on reading, so a suggestion vanishes once the text equals it.
  return { found: computed(() => found.value.filter(each => each.text !== text())), clear }
}

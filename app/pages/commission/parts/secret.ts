import { ref } from 'vue'
import { fenToYuan } from '#core/money'

/** Amounts that only show once their owner asks for it; "--" is one that isn't known. */
export function useSecret(mask: string) {
  const isShown = ref(false)
  const amount = (fen: number | undefined) => {
    if (!isShown.value) return mask
    return fen === undefined ? '--' : fenToYuan(fen)
  }
  return { isShown, amount }
}

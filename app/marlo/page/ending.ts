import { complain, loading } from '@/phone/feedback'
import { useBusy } from './busy'
import { useFarewell } from './leave'

interface Ending {
  doing: string
  /** Answers whether it is done. */
  work(): Promise<unknown>
  done: string
  /** Where whoever refused hasn't said why. */
  failed?: string
  next(): unknown
}

/** The last step on a page: nothing can be tapped while it is taken, and the page is left once it has succeeded. */
export function useEnding() {
  const sayGoodbye = useFarewell()
  const [end] = useBusy(async ({ doing, work, done, failed = '', next }: Ending) => {
    loading.show(doing, { mask: true })
    const isDone = await work().finally(loading.hide)
    if (isDone) await sayGoodbye(done, next)
    else if (failed) complain(failed)
  })
  return end
}

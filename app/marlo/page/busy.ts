import { type MaybeRef, ref, unref } from 'vue'
import { saveForm } from '@/marlo/offline/forms'

/**
 * One at a time: while `task` runs, further calls do nothing.
 *
 *   const [save, isSaving] = useBusy(async () => { … })
 */
export function useBusy<Values extends unknown[], Result>(task: (...values: Values) => Result) {
  const isBusy = ref(false)
  async function run(...values: Values): Promise<Awaited<Result> | undefined> {
    if (isBusy.value) return undefined
    isBusy.value = true
    try {
      return await task(...values)
    } finally {
      isBusy.value = false
    }
  }
  return [run, isBusy] as const
}

/** The same for what saves a form that keeps a draft (`useUnsaved`). `fields`: what is written in it. */
export const useSave = <Result>(fields: MaybeRef<object>, save: () => Result) =>
  useBusy(() => saveForm(unref(fields), save))

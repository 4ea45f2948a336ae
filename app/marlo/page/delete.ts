import { dialog } from '@/phone/feedback'
import { useBusy } from './busy'

interface Deletion<Values extends unknown[]> {
  title?: string
  question: string | ((...values: Values) => string)
  remove: (...values: Values) => unknown
}

/**
 * The one way to delete: asks first, and only then removes.
 *
 *   const [remove, isRemoving] = useDelete({ question: '确定要删除这条备忘录吗？', remove: (memo: Memo) => … })
 */
export function useDelete<Values extends unknown[]>({ title = '确认删除', question, remove }: Deletion<Values>) {
  const [removeNow, isRemoving] = useBusy(remove)
  const [askFirst] = useBusy(async (...values: Values) => {
    const content = typeof question === 'string' ? question : question(...values)
    if (await dialog({ title, content, danger: true })) await removeNow(...values)
  })
  return [askFirst, isRemoving] as const
}

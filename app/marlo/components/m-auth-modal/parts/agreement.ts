import { toast } from '@/phone/feedback'

/** Agreed or refused; null until someone chooses. */
export type Agreement = boolean | null

/** A refusal stops the step. Whoever hasn't chosen yet is reminded to, and goes on. */
export function mayGoOn(agreement: Agreement, refusal: string, remind: () => void) {
  if (agreement === false) toast(`您已拒绝协议，${refusal}`)
  if (agreement === null) remind()
  return agreement !== false
}

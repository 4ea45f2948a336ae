import { fieldsOf, textOf } from '#core/value'
import { toast } from '@/phone/feedback'
import { authorize } from '@/phone/providers'

/** The one-time code of an authorisation; nothing when it failed, which is told only if asked for. */
export async function codeOf(provider: string, options: { scope?: string; tells?: boolean } = {}) {
  try {
    return await authorize(provider, options.scope)
  } catch (error) {
    console.error(`[${provider}]`, error)
    if (options.tells) toast(textOf(fieldsOf(error).message))
  }
}

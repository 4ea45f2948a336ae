/*
 * Describes wallets by name and type, and makes them with type 'cash'.
 */
import type { LivedKind } from '../chance'

export default {
  texts: ['name'],
  sees: ['type'],
  made: () => ({ type: 'cash' }),
} satisfies LivedKind

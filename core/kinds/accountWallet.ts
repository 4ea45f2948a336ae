/*
 * Declares wallets, which accounts name by `walletId` without copying a field.
 */
import type { DeclaredKind } from '../kinds'

export default { label: '钱包', icon: 'account', list: 'wallets' } satisfies DeclaredKind

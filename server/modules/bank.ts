/*
 * Answers the bank routes while no bank service is set up: the known banks are listed with none of
 * them connected, and the other routes refuse.
 */
import { bankCodes } from '#core/bank'
import { refuse } from '../refusal'
import { routes } from '../routes'

/** Banks are reached through a service of theirs, and none is set up. */
const unreachable = { run: () => refuse('银行连接服务尚未开通') }

/**
 * Disconnecting has a refusal of its own: with no way to connect, there is no bound bank to let
 * go.
 */
export default routes('/tallora/integration/bank', {
  'GET /supported-banks': { run: () => bankCodes.map(code => ({ code, connected: false })) },
  'GET /authorization-url': unreachable,
  'POST /authorization-callback': unreachable,
  'GET /accounts': unreachable,
  'GET /account-balance': unreachable,
  'POST /fetch-transactions': unreachable,
  'POST /sync': unreachable,
  'POST /sync-balance': unreachable,
  'POST /refresh-token': unreachable,
  'GET /validate-config': unreachable,
  'POST /disconnect': { run: () => refuse('这家银行还没有绑定') },
})

// For tests: a server with nothing in it, and people who are signed in there.
import { afterAll } from 'vitest'
import { formatRuleData, type RuleAction } from '#core/automationRule'
import { type DeclaredKind, declaredKinds } from '#core/kinds'
import type { Session } from '#core/session'
import { type Envelope, type Fields, sameId, textOf } from '#core/value'
import { createServer } from './app'
import { kinds } from './kinds'

/** A kind of the test's own that devices keep: others are declared in core/kinds. Answers its name. */
export function sampleKind(kind: string, about: Partial<DeclaredKind> = {}) {
  ;(declaredKinds as Map<string, DeclaredKind>).set(kind, { label: '样品', icon: 'todo', ...about })
  return kind
}

type Server = Awaited<ReturnType<typeof createServer>>
type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'

/** `call('PUT /tallora/task/status?id=5&status=2')`: the server's envelope. */
export const callerOf =
  (app: Server, token = '', remoteAddress = '127.0.0.1') =>
  async <T = unknown>(route: string, body?: unknown, headers: Record<string, string> = {}) => {
    const [method, url] = route.split(' ') as [Method, string]
    const reply = await app.inject({
      method,
      url: `/api${url}`,
      remoteAddress,
      headers: { ...(token && { authorization: `Bearer ${token}` }), ...headers },
      ...(body !== undefined && { payload: body as object }),
    })
    if (reply.statusCode !== 200) throw new Error(`${route}: status ${reply.statusCode}`)
    return reply.json<Envelope<T>>()
  }

/** All lists by their kinds, but without ids: a record that another one names is told by its place in its list. */
export function withoutIds(lists: Readonly<Record<string, readonly Fields[]>>) {
  const placeOf = (kind: string, id: unknown) => lists[kind]?.findIndex(each => sameId(each.id, id))
  const told = (kind: string, { id: _id, version: _version, ...record }: Fields) => {
    for (const [name, { parent, tie, namesRecords }] of Object.entries(kinds.get(kind)!.fields)) {
      const named = parent ?? tie?.kind
      if (named && record[name]) record[name] = placeOf(named, record[name])
      if (namesRecords)
        record[name] = textOf(record[name]).replace(
          /(?<="(\w+)Id":"?)\d+/g,
          (id, named: string) => `${placeOf(named, id)}`,
        )
    }
    return record
  }
  return Object.fromEntries(Object.entries(lists).map(([kind, list]) => [kind, list.map(each => told(kind, each))]))
}

/** An automation rule of this user's; `run` sets it off. */
export async function ruleOf(user: ReturnType<typeof callerOf>, trigger: string, ...actions: RuleAction[]) {
  const body = formatRuleData({ name: '规则', trigger, actions, triggerConfig: {} })
  const { data: ruleId } = await user<number>('POST /tallora/automation-rule/create', body)
  return { ruleId, run: () => user('POST /tallora/automation-rule/trigger', { ruleId }) }
}

export async function startServer(settings: Partial<Parameters<typeof createServer>[0]> = {}) {
  const app = await createServer({ dataDir: ':memory:', ...settings })
  afterAll(() => app.close())
  const call = callerOf(app)
  let people = 0
  return {
    app,
    call,
    /** Registers someone; gives back how he calls the server. */
    async person() {
      const mobile = String(13_800_000_000 + people++)
      // one address may open a few accounts only
      const register = callerOf(app, '', `10.0.${people >> 8}.${people & 255}`)
      const { data } = await register<Session>('POST /member/auth/register', { mobile, password: '1234' })
      return callerOf(app, data.accessToken)
    },
  }
}

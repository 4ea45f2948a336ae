import { automationActions, parseRuleData, type RuleAction } from '#core/automationRule'
import { isTrouble } from '#core/change'
import { actions, type Trigger } from '../actions'
import { dateTime, Field, flag, id, readAll, text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { type Call, routes } from '../routes'
import { giveOwnIds } from '../table'

const mostActions = 20
/** JSON, as the app writes it. What an action would refuse each time is refused here: a task with too long a title. */
const actionList = new Field<string>(
  'TEXT',
  (value, zone, label) => {
    const sent = text(50_000).named(label).read(value, zone)
    const list = parseRuleData({ actions: sent }).actions
    if (list.length > mostActions) refuse(`${label}最多 ${mostActions} 项`)
    for (const { type, config } of list) readAll(actions.get(type)?.settings ?? {}, config, zone)
    return sent
  },
  '',
)

const rules = records(
  'automationRule',
  {
    name: text(50).named('规则名称').required.byHand,
    description: text(200).named('规则描述').byHand,
    trigger: text(50).named('触发器').required,
    triggerConfig: text(5000).named('触发器设置').withIds,
    actions: actionList.named('动作').withIds.byHand,
    conditions: text(5000).named('条件').withIds,
    isEnabled: flag.or(true),
    sortOrder: whole,
    lastTriggered: dateTime.locked,
    triggerCount: whole.locked,
  },
  { backup: '自动化规则', most: 200, steps: [giveOwnIds('automationRule', 'actions')] },
)

type Working = Pick<Call<object, object, false>, 'user' | 'part' | 'steps'>

/** Does what one action says; answers why it couldn't. What others wait for, now that it is done, goes to `triggers`. */
async function attempt(call: Working, { type, config }: RuleAction, trigger: Trigger, triggers: Trigger[]) {
  const { name = '执行这个动作' } = automationActions.find(({ id }) => id === type) ?? {}
  try {
    const { run } = actions.get(type) ?? refuse(`暂不支持自动${name}`)
    const rest = await call.part(() => run(call.user, config, trigger))
    if (Array.isArray(rest)) await call.steps(rest)
    else if (rest) triggers.push(rest as Trigger)
    return ''
  } catch (error) {
    // where the server is only busy the whole call comes again, and goes on from here
    if (error instanceof Refusal && error.code !== 401 && !isTrouble(error.code)) return error.message
    throw error
  }
}

/** Does all that a rule says; answers, for each action, why it couldn't. */
async function carryOut(call: Working, rule: object, trigger: Trigger, triggers: Trigger[]) {
  const results: string[] = []
  for (const action of parseRuleData(rule).actions.slice(0, mostActions))
    results.push(await attempt(call, action, trigger, triggers))
  return results
}

function count(user: Owner, id: number) {
  const { triggerCount } = rules.get(user, id)
  return rules.update(user, id, { lastTriggered: user.now, triggerCount: triggerCount + 1 }).triggerCount
}

/**
 * The server itself, or one of the rules, has brought about what others wait for. Each runs once, whatever they do to one
 * another, and is read when its turn has come: many long ones would fill the memory. Answers how many did something.
 */
export async function runRules(call: Working, triggers: Trigger[], done = new Set<number>()) {
  let ran = 0
  // what the rules bring about comes at the end
  for (const trigger of triggers)
    for (const id of rules.ids(call.user, { trigger: trigger.type, isEnabled: true })) {
      const rule = done.has(id) ? undefined : rules.first(call.user, { id, isEnabled: true })
      if (!rule) continue
      done.add(id)
      if (!(await carryOut(call, rule, trigger, triggers)).includes('')) continue
      await call.part(() => count(call.user, id))
      ran++
    }
  return ran
}

export default routes('/tallora/automation-rule', rules.crud, {
  'PUT /enable': {
    query: { id, enabled: flag },
    run: ({ user, query }) => !!rules.update(user, query.id, { isEnabled: query.enabled }),
  },
  'POST /trigger': {
    body: { ruleId: id, taskId: id, recordId: id },
    /**
     * Whoever made the rule gets what can be done of it; only when that is nothing, he is told why. Answers how often it
     * has run: asked twice for one thing, it ran once.
     */
    prepare: async call => {
      const { user, body } = call
      const { ruleId, taskId, recordId } = body
      const { isEnabled, trigger, ...rule } = rules.first(user, { id: ruleId }) ?? refuse('自动化规则已删除')
      if (!isEnabled) refuse('规则已停用')
      const triggers: Trigger[] = []
      const results = await carryOut(call, rule, { type: trigger, taskId, recordId }, triggers)
      // he ticked off a task, say: the words have to tell that it was the rule that failed
      if (!results.includes('')) refuse(`规则"${rule.name}"没有执行：${results[0] ?? '规则里没有可以执行的动作'}`)
      await runRules(call, triggers, new Set([ruleId]))
      return () => count(user, ruleId)
    },
  },
})

import { automationActions, parseRuleData, type RuleAction } from '#core/automationRule'
import { actions, type Trigger } from '../actions'
import { dateTime, flag, id, text, whole } from '../fields'
import type { Owner } from '../owner'
import { records } from '../records'
import { Refusal, refuse } from '../refusal'
import { routes } from '../routes'

const rules = records('automationRule', {
  name: text(50).named('规则名称').required,
  description: text(200).named('规则描述'),
  trigger: text(50).named('触发器').required,
  // JSON, as the app writes it
  triggerConfig: text(5000).named('触发器设置'),
  actions: text(50_000).named('动作'),
  conditions: text(5000).named('条件'),
  isEnabled: flag.or(true),
  sortOrder: whole,
  lastTriggered: dateTime.locked,
  triggerCount: whole.locked,
})

/** Does what one action says, all of it or nothing; answers why it couldn't. */
function attempt(user: Owner, { type, config }: RuleAction, trigger: Trigger) {
  const { name = '执行这个动作' } = automationActions.find(({ id }) => id === type) ?? {}
  try {
    const run = actions.get(type) ?? refuse(`暂不支持自动${name}`)
    user.db.transaction(() => run(user, config, trigger))
  } catch (error) {
    if (error instanceof Refusal) return error.message
    throw error
  }
}

/** Whoever made the rule gets what can be done of it; only when that is nothing, he is told why. */
function runRule(user: Owner, ruleId: number, taskId: number) {
  const rule = rules.get(user, ruleId)
  if (!rule.isEnabled) refuse('规则已停用')
  const results = parseRuleData(rule).actions.map(action => attempt(user, action, { type: rule.trigger, taskId }))
  if (!results.includes(undefined)) refuse(results[0] ?? '规则里没有可以执行的动作')
  return !!rules.update(user, rule.id, { lastTriggered: user.now, triggerCount: rule.triggerCount + 1 })
}

export default routes('/tallora/automation-rule', rules.crud, {
  'PUT /enable': {
    query: { id, enabled: flag },
    run: ({ user, query }) => !!rules.update(user, query.id, { isEnabled: query.enabled }),
  },
  'POST /trigger': {
    body: { ruleId: id, taskId: id },
    run: ({ user, body }) => runRule(user, body.ruleId, body.taskId),
  },
})

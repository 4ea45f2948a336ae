// The user's automation rules. When something happens here that a rule waits for, the server carries out what it says.
import { shallowReactive } from 'vue'
import type { AutomationAction, AutomationRule, AutomationTrigger } from '#core/automationRule'
import { automationActions, automationTriggers, canRunAfter, formatRuleData, parseRuleData } from '#core/automationRule'
import type { Draft, Envelope, Fields, Id } from '#core/value'
import { isOk, rowsOf, toNumber } from '#core/value'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { today } from '@/marlo/helper/today'
import { kinds } from '@/marlo/offline/kinds'
import { together } from '@/marlo/offline/together'
import type { CallOptions } from '@/marlo/request'
import { userChanged } from '@/marlo/seams'
import { ofKind } from '@/marlo/store/kind-of-record'
import { OneWrite } from '@/marlo/store/one-write'
import { toast } from '@/phone/feedback'

interface ServiceResult {
  success: boolean
  /** Of a save: what the server answered. */
  data?: unknown
  error?: string
}
interface TriggerResult {
  success: boolean
  triggered: number
  /** How many rules wait for the trigger. */
  total?: number
  message: string
}

/** The clock fires these each minute, and on each device: by this id the server knows what it has done today. */
function dailyRun(trigger: string, { countdownId, scheduleId }: Fields, rule: Id): { changeId?: string } {
  const about = countdownId ?? scheduleId
  return about === undefined ? {} : { changeId: [trigger, about, today.value, rule].join(' ') }
}

const api = CustomizationApi.automationRule
const outcomeOf = (reply: Envelope | false, failure: string): ServiceResult =>
  isOk(reply) ? { success: true } : { success: false, error: failure }
const isMissing = (value: unknown) => !value || (Array.isArray(value) && !value.length)

export class AutomationService {
  rules: AutomationRule[] = []
  /** Both catalogues are empty until `init`. */
  availableTriggers: readonly AutomationTrigger[] = []
  availableActions: readonly AutomationAction[] = []
  rulesLoaded = false
  /** The runs of today that the server has answered. */
  private readonly answered = new Set<string>()
  /** The server knows no rules; it isn't asked again in this run. */
  remoteUnsupported = false
  private newestLoad?: Promise<AutomationRule[]> | undefined
  /** Runs on their way, thousands after a long selection was ticked, and whether one of them has changed something. */
  private underway = 0
  private hasChanged = false

  readonly parseRuleData = parseRuleData
  readonly formatRuleData = formatRuleData
  readonly createEmptyRule = () => parseRuleData()

  init() {
    this.availableTriggers = automationTriggers
    this.availableActions = automationActions
  }
  getAvailableTriggers() {
    return this.availableTriggers
  }
  getAvailableActions() {
    return this.availableActions
  }
  getTriggerById(id: string) {
    return this.availableTriggers.find(trigger => trigger.id === id)
  }
  getActionById(id: string) {
    return this.availableActions.find(action => action.id === id)
  }

  /** Where the server can't be had, the rules that were loaded before stay, and go on firing. */
  loadRules() {
    if (this.remoteUnsupported) return Promise.resolve(this.rules)
    const load: Promise<AutomationRule[]> = api.list({ silent: true }).then(reply => {
      if (this.newestLoad !== load) return this.newestLoad ?? this.rules
      this.newestLoad = undefined
      if (reply && (reply.code === 0 || reply.code === 404)) this.take(reply)
      return this.rules
    })
    this.newestLoad = load
    return load
  }
  private take({ code, data }: Envelope) {
    this.remoteUnsupported = code === 404
    if (this.remoteUnsupported) console.info('[Automation] 后端自动化规则功能暂未实现，使用本地规则')
    this.rules = rowsOf(data).map(row => ofKind('automationRule', parseRuleData(row)))
    this.rulesLoaded = true
  }
  /** For another user. */
  reset() {
    Object.assign(this, { rules: [], rulesLoaded: false, remoteUnsupported: false, newestLoad: undefined })
  }

  getRules() {
    return this.rules
  }
  getRuleById(id: Id) {
    return this.rules.find(rule => rule.id === id)
  }
  getEnabledRules() {
    return this.rules.filter(rule => rule.isEnabled)
  }
  getRuleSummary() {
    const total = this.rules.length
    const enabled = this.getEnabledRules().length
    const totalTriggers = this.rules.reduce((sum, rule) => sum + rule.triggerCount, 0)
    return { total, enabled, disabled: total - enabled, totalTriggers }
  }

  validateRule({ name, trigger, actions }: AutomationRule) {
    const missing = actions.flatMap(({ type, config }, i) =>
      (this.getActionById(type)?.configSchema ?? [])
        .filter(({ key, required }) => required && isMissing(config[key]))
        .map(({ label }) => `动作 ${i + 1} 缺少必填项: ${label}`),
    )
    const impossible = actions.flatMap(({ type }, i) =>
      canRunAfter(type, trigger) ? [] : `动作 ${i + 1} 不能用于这个触发器: ${this.getActionById(type)?.name}`,
    )
    const errors = [
      ...(name.trim() ? [] : ['规则名称不能为空']),
      ...(trigger ? [] : ['请选择触发器']),
      ...(actions.length ? missing : ['请至少添加一个动作']),
      ...impossible,
    ]
    return { isValid: !errors.length, errors }
  }

  /** A form also gives the rule that it opened with (`before`): another device may have changed it since. */
  async saveRule(
    { before, ...rule }: Draft<AutomationRule> & { before?: object },
    write = new OneWrite(),
  ): Promise<ServiceResult> {
    const body = formatRuleData(rule)
    const former = Object.entries(formatRuleData({ ...before })).filter(([name]) => name !== 'id' && name in body)
    const changes = before ? { ...body, before: Object.fromEntries(former) } : body
    const reply = await (body.id === undefined ? write.make(api, body) : api.update(changes))
    const outcome = outcomeOf(reply, (reply && reply.msg) || '保存失败')
    if (!reply || !outcome.success) return outcome
    await this.loadRules()
    return { ...outcome, data: reply.data }
  }
  async deleteRule(id: Id) {
    const outcome = outcomeOf(await api.delete(id), '删除失败')
    if (outcome.success) this.rules = this.rules.filter(rule => rule.id !== id)
    return outcome
  }
  async setRuleEnabled(id: Id, isEnabled: boolean) {
    const outcome = outcomeOf(await api.setEnabled(id, isEnabled), '操作失败')
    if (outcome.success) this.rules = this.rules.map(rule => (rule.id === id ? { ...rule, isEnabled } : rule))
    return outcome
  }

  async triggerRule(id: Id, about: Fields = {}, options?: CallOptions) {
    const call = { ruleId: id, triggerTime: new Date().toISOString(), ...about }
    const reply = await api.trigger(call, options)
    if (reply && options?.changeId) this.answered.add(options.changeId)
    if (reply && !isOk(reply)) void this.loadRules() // another device may have changed or deleted it
    // a rule that had run for this before, on another device say, didn't run again
    const [before, now] = [this.rules.find(rule => rule.id === id)?.triggerCount ?? 0, toNumber(reply && reply.data)]
    if (isOk(reply) && now > before) {
      this.rules = this.rules.map(rule => (rule.id === id ? { ...rule, triggerCount: now } : rule))
      if (!options?.silent) toast('规则已触发')
    }
    return outcomeOf(reply, '触发失败')
  }

  /** Runs the rules that wait for this trigger. Of what set them off the server is told which record it was. */
  async triggerByType(trigger: string, about: Fields = {}): Promise<TriggerResult> {
    const nothing = (message: string) => ({ success: true, triggered: 0, message })
    // who did it before the rules were there, or began without a network, has rules all the same
    if (!this.rulesLoaded) await (this.newestLoad ?? this.loadRules())
    if (!this.rulesLoaded) return nothing('自动化规则未初始化')
    if (this.remoteUnsupported) return nothing('自动化规则功能未启用')
    const matching = this.getEnabledRules().filter(rule => rule.trigger === trigger)
    const total = matching.length
    if (!total) return nothing('没有匹配的自动化规则')
    // whoever ticks a task in a tunnel has done it all the same: he isn't held up, or told that the network is gone
    const options = { isUncovered: true, isKept: true, via: together, silent: this.underway > 0 }
    const runs = matching
      .map(({ id }) => ({ id, options: { ...options, ...dailyRun(trigger, about, id) } }))
      .filter(({ options }) => !this.answered.has(options.changeId ?? ''))
    const { taskId, recordId } = about
    const which = { ...(taskId ? { taskId } : {}), ...(recordId ? { recordId } : {}) }
    this.underway++
    const outcomes = await Promise.all(runs.map(({ id, options }) => this.triggerRule(id, which, options)))
    const triggered = outcomes.filter(outcome => outcome.success).length
    this.hasChanged ||= triggered > 0
    // what the rules changed must be known here, or the next edit writes over it
    if (!--this.underway && this.hasChanged) {
      this.hasChanged = false
      for (const kind of kinds.values()) void kind.refresh()
    }
    return { success: true, triggered, total, message: `已触发 ${triggered}/${total} 条自动化规则` }
  }
  triggerTaskCompleted(taskId: Id, extra: Fields = {}) {
    return this.triggerByType('task_completed', { taskId, ...extra })
  }
  triggerTaskCreated(taskId: Id, extra: Fields = {}) {
    return this.triggerByType('task_created', { taskId, ...extra })
  }
  triggerCountdownReached(countdownId: Id, extra: Fields = {}) {
    return this.triggerByType('countdown_reached', { countdownId, ...extra })
  }
  triggerScheduleStart(scheduleId: Id, extra: Fields = {}) {
    return this.triggerByType('schedule_start', { scheduleId, ...extra })
  }
}

/** Pages follow it. */
export const automationService = shallowReactive(new AutomationService())
userChanged.join(() => automationService.reset())

// Brings back what a backup holds and its user no longer has. One refusal stops nothing else.
import { flawOf } from '#core/backup'
import type { DataType } from '#core/change'
import { parseLayoutConfig } from '#core/dashboardLayout'
import { declaredKinds, listNameOf } from '#core/kinds'
import { type Envelope, type Fields, fieldsOf, groupBy, isOk, isRecord, listOf, textOf } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { BackupApi } from '@/marlo/api/tallora/backup'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { allKinds, type KnownKind } from '@/marlo/offline/kinds'
import { useUserStore } from '@/marlo/store/user'
import { automationService } from './automation'
import { accountOf, fail, heard, options, sendWaiting, told, unreachable } from './backup'
import { customThemeService } from './custom-theme'
import { dashboardLayoutService } from './dashboard-layout'
import { setDisplay } from './display'
import { saveSetting } from './profile-settings'
import { themeService } from './theme'

type Reply = Promise<Envelope | false>

/** A part can come back only into its whole: each kind stands after those that its records name. */
function wholesFirst(kinds: ReadonlyMap<DataType, KnownKind>) {
  const seen = new Set<DataType>()
  const ordered = new Map<DataType, KnownKind>()
  function place(type: DataType) {
    const kind = kinds.get(type)
    if (!kind || seen.has(type)) return
    seen.add(type)
    kind.named.forEach(place)
    ordered.set(type, kind)
  }
  for (const type of kinds.keys()) place(type)
  return ordered
}

/** So many go in one call. */
const few = 50
/** The oldest first: a record may name an earlier one. Answers what was refused, and why. */
async function restoreList(dataType: DataType, saved: readonly unknown[], list: () => Reply, account: string) {
  const label = declaredKinds.get(dataType)?.label ?? '自动化规则'
  const present = new Set(account ? [] : (await told(list())).map(({ id }) => id))
  const missing = saved.filter(record => !present.has(fieldsOf(record).id))
  const refused: unknown[] = []
  while (missing.length) {
    const some = missing.splice(-few).reverse()
    const reply = await heard(BackupApi.restoreRecords(dataType, some, account || undefined, options))
    refused.push(...(isOk(reply) ? listOf(fieldsOf(reply.data).refused) : some.map(() => reply)))
  }
  return refused.map(each => `${label}：${textOf(fieldsOf(each).msg)}`)
}
async function refusalOf(what: string, call: Reply) {
  const reply = await heard(call)
  return isOk(reply) ? [] : [`${what}：${reply.msg}`]
}

async function restoreProfile({ avatar, nickname }: Fields) {
  const patch = { ...(avatar ? { avatar } : {}), ...(nickname ? { nickname } : {}) }
  const refusals = Object.keys(patch).length ? await refusalOf('头像和昵称', UserApi.updateUser(patch, options)) : []
  await useUserStore().getInfo()
  return refusals
}

async function restoreOwn({ customThemes, dashboardLayout, automationRules }: Fields, account: string) {
  const { automationRule, customTheme } = CustomizationApi
  const rules = listOf(automationRules)
  const refusals = await restoreList('automationRule', rules, () => automationRule.list(options), account)
  await automationService.loadRules()
  // one that is still there stays as it is
  for (const theme of listOf(customThemes).map(fieldsOf).reverse())
    refusals.push(...(await refusalOf('自定义主题', customTheme.create(theme, options))))
  await customThemeService.loadCustomThemes()
  if (!isRecord(dashboardLayout)) return refusals
  const { success } = await dashboardLayoutService.saveLayout(parseLayoutConfig(dashboardLayout))
  return success ? refusals : [...refusals, '首页布局：保存失败']
}

/** The switches of the reminder settings that are backed up. */
const reminders = ['taskEnabled', 'anniversaryEnabled', 'scheduleEnabled']
async function restoreSetting({ theme, syncEnabled, reminderConfig, homeWidgets }: Fields) {
  const kept = fieldsOf(reminderConfig)
  const switches = Object.fromEntries(reminders.map(name => [name, kept[name] !== false]))
  const { language } = fieldsOf(homeWidgets)
  const isThemeKnown = themeService.switchTheme(textOf(theme))
  setDisplay({ language })
  const isSaved = await saveSetting(current => ({
    ...(isThemeKnown && { theme: textOf(theme) }),
    syncEnabled: syncEnabled !== false,
    reminderConfig: { ...current.reminderConfig, ...switches },
    homeWidgets: { ...current.homeWidgets, ...(language ? { language } : {}) },
  }))
  return isSaved ? [] : ['设置：保存失败']
}

/** Answers, for the user, how much was refused and why; '' when nothing was. Throws why it can't go on. */
export async function restoreBackup(backup: Fields) {
  const flaw = flawOf(backup)
  if (flaw) fail(flaw)
  if (!useUserStore().isLogin) fail('恢复头像和昵称需要先登录')
  await sendWaiting()
  const user = (await useUserStore().getInfo()) ?? fail(unreachable)
  const madeOf = textOf(fieldsOf(backup.meta).account)
  const account = madeOf === accountOf(user) ? '' : madeOf

  const refusals: string[] = []
  for (const [type, kind] of wholesFirst(new Map(await allKinds()))) {
    const saved = listOf(fieldsOf(backup.data)[listNameOf(type)])
    if (!saved.length) continue
    refusals.push(...(await restoreList(type, saved, () => kind.calls.list({}, options), account)))
    await kind.refresh()
  }
  refusals.push(...(await restoreProfile(fieldsOf(backup.profile))))
  refusals.push(...(await restoreOwn(fieldsOf(backup.customizations), account)))
  if (isRecord(backup.setting)) refusals.push(...(await restoreSetting(backup.setting)))

  const reasons = groupBy(refusals, reason => reason).map(([reason, { length }]) => `${length} 条${reason}`)
  return refusals.length ? `有 ${refusals.length} 条未能恢复：\n${reasons.join('\n')}` : ''
}

// One backup on the device: all lists, the profile, the settings and what the user made himself, as the server has them.
import type { DataType } from '#core/change'
import { parseLayoutConfig } from '#core/dashboardLayout'
import { listNameOf } from '#core/kinds'
import type { User } from '#core/session'
import { type Envelope, type Fields, fieldsOf, isOk, isRecord, listOf, rowsOf, textOf } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { BackupApi } from '@/marlo/api/tallora/backup'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { keep, ownKey } from '@/marlo/offline/keep'
import { allKinds } from '@/marlo/offline/kinds'
import { changes } from '@/marlo/offline/outbox'
import { useUserStore } from '@/marlo/store/user'
import { kept } from '@/phone/kept'
import { automationService } from './automation'
import { customThemeService } from './custom-theme'
import { dashboardLayoutService } from './dashboard-layout'
import { setDisplay } from './display'
import { queueManager } from './offline-queue-manager'
import { fetchSetting, saveSetting } from './profile-settings'
import { themeService } from './theme'

const slot = 'tallora-local-backup'
const unreachable = '连接不上服务器，请稍后再试'
/** The switches of the reminder settings that are backed up. */
const reminders = ['taskEnabled', 'anniversaryEnabled', 'scheduleEnabled']

/** Its message is for the user. */
export class Complaint extends Error {}
const fail = (message: string): never => {
  throw new Complaint(message)
}
/** What the server answers. Where it refuses, or isn't heard, nothing goes on. */
async function taken(reply: Promise<Envelope | false>) {
  const answer = await reply
  return isOk(answer) ? answer.data : fail((answer && answer.msg) || unreachable)
}
const told = async (list: Promise<Envelope | false>) => rowsOf(await taken(list)).map(fieldsOf)
const options = { silent: true, isKept: true, timeout: 30_000 }

/** What was done without a network has to be there first: a backup would lack it, a restore would be undone by it. */
async function sendWaiting() {
  await queueManager.processQueue()
  if (changes().some(change => change.status !== 'failed')) fail('还有改动没有同步，请稍后再试')
}

/** Whose backup it is: ids mean nothing in another account. */
const accountOf = ({ id, createTime }: Pick<User, 'id' | 'createTime'>) => `${id} ${createTime}`

const backup = async () => fieldsOf(await kept.get(ownKey(slot)))
/** When the backup was made, as ISO text; '' when there is none. */
export const backupTime = async () => textOf(fieldsOf((await backup()).meta).backupTime)

/** Replaces the backup, once all that belongs into it is there; throws what the user has to know otherwise. */
export async function makeBackup(version: string) {
  await sendWaiting()
  const kinds = await allKinds()
  const [user, setting, rules, themes, layout, ...lists] = await Promise.all([
    useUserStore().getInfo(),
    fetchSetting(),
    told(CustomizationApi.automationRule.list(options)),
    told(CustomizationApi.customTheme.list(options)),
    taken(CustomizationApi.dashboardLayout.get(options)),
    ...kinds.map(([, kind]) => told(kind.calls.list({}, options))),
  ])
  if (!user || !setting) return fail(unreachable)
  const { theme, syncEnabled, reminderConfig, homeWidgets } = setting
  const record = {
    meta: {
      app: 'Tallora',
      version,
      backupTime: new Date().toISOString(),
      formatVersion: '1.0.0',
      account: accountOf(user),
    },
    profile: { avatar: user.avatar, nickname: user.nickname },
    setting: { theme, syncEnabled, reminderConfig, homeWidgets },
    data: Object.fromEntries(kinds.map(([type], i) => [listNameOf(type), lists[i]])),
    customizations: {
      customThemes: themes,
      dashboardLayout: layout && parseLayoutConfig(layout),
      automationRules: rules,
    },
  }
  try {
    await keep([[ownKey(slot), record]])
  } catch {
    fail('手机存储空间不足，未能备份')
  }
}

/** So many go in one call. */
const few = 50
/** The oldest first: a record may belong to an earlier one. Answers what the server said of those that it refused. */
async function restoreList(dataType: DataType, records: unknown[], present: Promise<Fields[]>, account: string) {
  const ids = new Set(account ? [] : (await present).map(({ id }) => id))
  const missing = records.filter(record => !ids.has(fieldsOf(record).id)).reverse()
  const refusals: string[] = []
  for (let i = 0; i < missing.length; i += few) {
    const some = missing.slice(i, i + few)
    const reply = await BackupApi.restoreRecords(dataType, some, account || undefined, options)
    if (!reply) fail(unreachable)
    else if (!isOk(reply)) refusals.push(...some.map(() => reply.msg))
    else refusals.push(...listOf(fieldsOf(reply.data).refused).map(each => textOf(fieldsOf(each).msg)))
  }
  return refusals
}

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
  if (!isSaved) fail('恢复设置失败')
}

/** Brings back what is gone and leaves what is there; throws what the user has to know. */
export async function restoreBackup() {
  const { meta, data, profile, setting, customizations } = await backup()
  if (!isRecord(data)) return fail((await backupTime()) ? '备份文件缺少数据' : '没有可恢复的备份')
  if (!useUserStore().isLogin) fail('恢复头像和昵称需要先登录')
  await sendWaiting()
  const user = (await useUserStore().getInfo()) ?? fail(unreachable)
  const madeOf = textOf(fieldsOf(meta).account)
  const account = madeOf === accountOf(user) ? '' : madeOf
  const refusals: string[] = []
  for (const [type, kind] of await allKinds()) {
    const records = listOf(data[listNameOf(type)])
    refusals.push(...(await restoreList(type, records, told(kind.calls.list({}, options)), account)))
    if (records.length) await kind.refresh()
  }

  const { avatar, nickname } = fieldsOf(profile)
  const patch = { ...(avatar ? { avatar } : {}), ...(nickname ? { nickname } : {}) }
  if (Object.keys(patch).length) await taken(UserApi.updateUser(patch, options))
  await useUserStore().getInfo()

  const { customThemes, dashboardLayout, automationRules } = fieldsOf(customizations)
  // one that is still there stays as it is
  for (const theme of listOf(customThemes).map(fieldsOf).reverse())
    await taken(CustomizationApi.customTheme.create(theme, options))
  await customThemeService.loadCustomThemes()
  if (isRecord(dashboardLayout)) {
    const { success } = await dashboardLayoutService.saveLayout(parseLayoutConfig(dashboardLayout))
    if (!success) fail(unreachable)
  }
  const rules = told(CustomizationApi.automationRule.list(options))
  refusals.push(...(await restoreList('automationRule', listOf(automationRules), rules, account)))
  await automationService.loadRules()
  await restoreSetting(fieldsOf(setting))
  if (refusals.length) fail(`有 ${refusals.length} 条记录未能恢复：${refusals[0]}`)
}

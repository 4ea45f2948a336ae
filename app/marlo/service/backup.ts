// One backup on the device, and files for whoever loses it: all that the server has of the user's.
import { backupFormat, backupStart } from '#core/backup'
import { parseLayoutConfig } from '#core/dashboardLayout'
import { toDateString } from '#core/date'
import { listNameOf } from '#core/kinds'
import type { User } from '#core/session'
import { type Envelope, type Fields, fieldsOf, isOk, isRecord, parseJson, rowsOf, textOf } from '#core/value'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { isAnswered } from '@/marlo/offline/delivery'
import { keep, ownKey } from '@/marlo/offline/keep'
import { allKinds } from '@/marlo/offline/kinds'
import { changes } from '@/marlo/offline/outbox'
import { useUserStore } from '@/marlo/store/user'
import { saveFile } from '@/phone/files'
import { kept } from '@/phone/kept'
import { queueManager } from './offline-queue-manager'
import { fetchSetting } from './profile-settings'

export const backupSlot = 'tallora-local-backup'
export const unreachable = '连接不上服务器，请稍后再试'

/** Its message is for the user. */
export class Complaint extends Error {}
export const fail = (message: string): never => {
  throw new Complaint(message)
}
/** Without an answer nothing goes on. */
export async function heard(reply: Promise<Envelope | false>) {
  const answer = await reply
  return isAnswered(answer) ? answer : fail(textOf(fieldsOf(answer).msg) || unreachable)
}
async function taken(reply: Promise<Envelope | false>) {
  const answer = await heard(reply)
  return isOk(answer) ? answer.data : fail(answer.msg)
}
export const told = async (list: Promise<Envelope | false>) => rowsOf(await taken(list)).map(fieldsOf)
export const options = { silent: true, isKept: true, timeout: 30_000 }

/** What was done without a network has to be there first: a backup would lack it, a restore would be undone by it. */
export async function sendWaiting() {
  await queueManager.processQueue()
  if (changes().some(change => change.status !== 'failed')) fail('还有改动没有同步，请稍后再试')
}

/** Whose backup it is: ids mean nothing in another account. */
export const accountOf = ({ id, createTime }: Pick<User, 'id' | 'createTime'>) => `${id} ${createTime}`

/** The one on the device; nothing is in it when there is none. */
export const keptBackup = async () => fieldsOf(await kept.get(ownKey(backupSlot)))
/** When it was made, as ISO text; '' for none. */
export const backupTime = ({ meta }: Fields) => textOf(fieldsOf(meta).backupTime)

/** All there is now; throws what the user has to know when it can't be had. */
export async function collectBackup(version: string): Promise<Fields> {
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
  return {
    meta: {
      app: 'Tallora',
      version,
      backupTime: new Date().toISOString(),
      formatVersion: backupFormat,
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
}

/** Replaces the one on the device, once all that belongs into it is there. */
export async function makeBackup(version: string) {
  const place = ownKey(backupSlot) // another window may let someone else in meanwhile
  const backup = await collectBackup(version)
  await keep([[place, backup]]).catch(() => fail('手机存储空间不足，可以保存为备份文件'))
}

export function writeBackup(backup: Fields) {
  const day = toDateString(backupTime(backup)).replaceAll('-', '')
  saveFile(`tallora_backup_${day}.json`, JSON.stringify(backup))
}
export async function readBackup(file: Blob) {
  // a film that was chosen by mistake would be too much to read
  if (!backupStart.test(await file.slice(0, 200).text())) return fail('这不是备份文件')
  const backup = parseJson(await file.text())
  return isRecord(backup) ? backup : fail('备份文件不完整，请换一份')
}

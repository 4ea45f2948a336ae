// One backup on the device, and files for whoever loses it: all that the server has of the user's.
import { backupFormat, backupStart, mostTogether } from '#core/backup'
import type { DataType } from '#core/change'
import { parseLayoutConfig } from '#core/dashboardLayout'
import { listNameOf } from '#core/kinds'
import type { User } from '#core/session'
import { type Envelope, type Fields, fieldsOf, isOk, isRecord, parseJson, rowsOf, textOf, toNumber } from '#core/value'
import { BackupApi } from '@/marlo/api/tallora/backup'
import { CustomizationApi } from '@/marlo/api/tallora/customization'
import { isAnswered } from '@/marlo/offline/delivery'
import { ownKey } from '@/marlo/offline/keep'
import { changes } from '@/marlo/offline/outbox'
import { useUserStore } from '@/marlo/store/user'
import { backupSlot, keepBackup } from './backup-copy'
import { writtenBio } from './bio'
import { queueManager } from './offline-queue-manager'
import { fetchSetting } from './profile-settings'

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

/** What belongs to a backup, each kind behind those that its records name. */
export const backupKinds = async () =>
  (await told(BackupApi.getKinds(options))).map(({ dataType, label, room }) => ({
    dataType: textOf(dataType) as DataType,
    label: textOf(label),
    room: toNumber(room),
  }))
/** The user's records of a kind, as the server has them. */
export async function recordsOf(dataType: DataType) {
  const records: Fields[] = []
  for (;;) {
    const some = await told(BackupApi.getRecords(dataType, records.at(-1)?.id, { ...options, timeout: 120_000 }))
    records.push(...some)
    if (some.length < mostTogether) return records
  }
}
/** The layout that the user has arranged, if he has. */
export async function fetchLayout() {
  const layout = await taken(CustomizationApi.dashboardLayout.get(options))
  return layout ? parseLayoutConfig(layout) : null
}

/** All there is now; throws what the user has to know when it can't be had. */
export async function collectBackup(version: string): Promise<Fields> {
  await sendWaiting()
  const kinds = await backupKinds()
  const [user, setting, dashboardLayout, ...lists] = await Promise.all([
    useUserStore().getInfo(),
    fetchSetting(),
    fetchLayout(),
    ...kinds.map(({ dataType }) => recordsOf(dataType)),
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
    profile: { avatar: user.avatar, nickname: user.nickname, bio: writtenBio() },
    setting: { theme, syncEnabled, reminderConfig, homeWidgets },
    customizations: { dashboardLayout },
    data: Object.fromEntries(kinds.map(({ dataType }, i) => [listNameOf(dataType), lists[i]])),
  }
}

/** Replaces the one on the device, once all that belongs into it is there. */
export async function makeBackup(version: string) {
  const place = ownKey(backupSlot) // another window may let someone else in meanwhile
  const backup = await collectBackup(version)
  await keepBackup(backup, place).catch(() => fail('手机存储空间不足，可以保存为备份文件'))
}

export async function readBackup(file: Blob) {
  // a film that was chosen by mistake would be too much to read
  if (!backupStart.test(await file.slice(0, 200).text())) return fail('这不是备份文件')
  const backup = parseJson(await file.text())
  return isRecord(backup) ? backup : fail('备份文件不完整，请换一份')
}

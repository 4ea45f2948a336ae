// Brings back what a backup holds: at once what its user no longer has, and what he has changed since only if he wants that.
// One refusal stops nothing else.
import { flawOf, listsOf } from '#core/backup'
import type { DataType } from '#core/change'
import { parseLayoutConfig } from '#core/dashboardLayout'
import { listNameOf } from '#core/kinds'
import { type Fields, fieldsOf, groupBy, isEqual, isOk, isRecord, listOf, textOf } from '#core/value'
import { BackupApi } from '@/marlo/api/tallora/backup'
import { allKinds, type KnownKind } from '@/marlo/offline/kinds'
import { useUserStore } from '@/marlo/store/user'
import { automationService } from './automation'
import { accountOf, backupKinds, fail, heard, options, recordsOf, sendWaiting, unreachable } from './backup'
import { customThemeService } from './custom-theme'
import {
  compareBio,
  compareLayout,
  compareProfile,
  compareSetting,
  type Difference,
  type Outcome,
  type Refusals,
} from './restore-settings'

interface List {
  dataType: DataType
  label: string
  /** So many more the user may own. */
  room: number
  store: KnownKind | undefined
  /** The one that the backup is of, if it isn't the user's own. */
  account: string
}

/** So many go in one call, and so many characters: the server takes four times as much. */
const [few, long] = [50, 1_000_000]
function takeSome(waiting: Fields[]) {
  const some: Fields[] = []
  for (let length = 0; waiting.length && some.length < few && length < long; ) {
    some.push(waiting.pop()!)
    length += JSON.stringify(some.at(-1)).length
  }
  return some
}

/** The oldest first: a record may name an earlier one. */
async function sendRecords({ dataType, label, account }: List, records: readonly Fields[], isOver: boolean) {
  const [refused, lost, differing]: [Refusals, Refusals, Set<unknown>] = [[], [], new Set()]
  const waiting = [...records]
  while (waiting.length) {
    const some = takeSome(waiting)
    const reply = await heard(BackupApi.restoreRecords(dataType, some, account || undefined, isOver, options))
    const told = fieldsOf(isOk(reply) ? reply.data : { refused: some.map(() => reply) })
    refused.push(...listOf(told.refused).map(each => `${label}：${textOf(fieldsOf(each).msg)}`))
    for (const { title, msg } of listOf(told.lost).map(fieldsOf))
      lost.push(`在${label}${title ? `“${textOf(title)}”` : ''}里：${textOf(msg)}`)
    for (const id of listOf(told.differing)) differing.add(id)
  }
  return { refused, lost, differing }
}

async function restoreList(list: List, saved: readonly Fields[]): Promise<Outcome> {
  const { dataType, store, account } = list
  // of the user's own most are as they were
  const present = new Map(account ? [] : (await recordsOf(dataType)).map(record => [record.id, record]))
  const wanted = saved.filter(record => !isEqual(present.get(record.id), record))
  // of too many the newest come back: all others find no room after them
  const sent = [...wanted.slice(list.room), ...wanted.slice(0, list.room)]
  const { refused, lost, differing } = await sendRecords(list, sent, false)
  if (sent.length) await store?.refresh()
  const older = sent.filter(({ id }) => differing.has(id))
  async function bringOver() {
    const again = await sendRecords(list, older, true)
    await store?.refresh()
    lost.push(...again.lost.filter(each => !lost.includes(each)))
    return again.refused
  }
  return { refused, lost, differences: older.length ? [{ count: older.length, hasHistory: !!store, bringOver }] : [] }
}

function questionOf(differences: readonly Difference[]) {
  const count = differences.reduce((sum, each) => sum + (each.name ? 0 : each.count), 0)
  const names = differences.flatMap(({ name }) => name ?? [])
  return [
    count ? `有 ${count} 条内容在备份之后改过。` : '',
    names.length ? `${names.join('、')}和备份里不同。` : '',
    '要换成备份里的样子吗？',
    differences.some(({ hasHistory }) => hasHistory) ? '换下的文字留在历史版本里。' : '',
  ].join('')
}

/** Alike ones are counted; of many the first are named. */
function summaryOf(what: string, reasons: Refusals) {
  const lines = groupBy(reasons, reason => reason).map(([reason, { length }]) => `${length} ${what[0]}${reason}`)
  const rest = lines.length > 20 ? ['……'] : []
  return reasons.length ? [[`有 ${reasons.length} ${what}：`, ...lines.slice(0, 20), ...rest].join('\n')] : []
}

/**
 * Answers, for the user, how much couldn't come back and why; '' when all did. Throws why it can't go on. `isWanted` asks
 * him whether what he has changed since is to be as in the backup.
 */
export async function restoreBackup(backup: Fields, isWanted: (question: string) => Promise<boolean>) {
  if (!useUserStore().isLogin) fail('恢复头像和昵称需要先登录')
  const kinds = await backupKinds()
  const names = kinds.map(({ dataType }) => listNameOf(dataType))
  const flaw = flawOf(backup, names)
  if (flaw) fail(flaw)
  await sendWaiting()
  const user = (await useUserStore().getInfo()) ?? fail(unreachable)
  const madeOf = textOf(fieldsOf(backup.meta).account)
  const account = madeOf === accountOf(user) ? '' : madeOf

  const [stores, lists] = [new Map(await allKinds()), listsOf(backup)]
  const outcomes: Outcome[] = []
  for (const kind of kinds) {
    const saved = listOf(lists[listNameOf(kind.dataType)]).map(fieldsOf)
    const list = { ...kind, store: stores.get(kind.dataType), account }
    if (saved.length) outcomes.push(await restoreList(list, saved))
  }
  await automationService.loadRules()
  await customThemeService.loadCustomThemes()
  const { dashboardLayout } = fieldsOf(backup.customizations)
  outcomes.push(await compareProfile(fieldsOf(backup.profile), user), await compareBio(fieldsOf(backup.profile)))
  if (isRecord(dashboardLayout)) outcomes.push(await compareLayout(parseLayoutConfig(dashboardLayout)))
  if (isRecord(backup.setting)) outcomes.push(await compareSetting(backup.setting))

  const refused = outcomes.flatMap(outcome => outcome.refused)
  const differences = outcomes.flatMap(outcome => outcome.differences)
  if (differences.length && (await isWanted(questionOf(differences))))
    for (const { bringOver } of differences) refused.push(...(await bringOver()))
  const lost = outcomes.flatMap(outcome => outcome.lost)
  return [...summaryOf('条未能恢复', refused), ...summaryOf('个图片或录音未能恢复', lost)].join('\n\n')
}

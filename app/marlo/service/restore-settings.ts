// What a backup holds beside records: there is one of each, so what is here either is the same or would give way.
import type { DashboardLayout } from '#core/dashboardLayout'
import type { User } from '#core/session'
import type { Setting } from '#core/setting'
import { type Envelope, type Fields, fieldsOf, isEqual, isOk, textOf } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { BackupApi } from '@/marlo/api/tallora/backup'
import { useUserStore } from '@/marlo/store/user'
import { fail, fetchLayout, heard, options, unreachable } from './backup'
import { keepBio, writtenBio } from './bio'
import { dashboardLayoutService } from './dashboard-layout'
import { setDisplay } from './display'
import { fetchSetting, saveSetting } from './profile-settings'
import { themeService } from './theme'

/** Why something couldn't come back, for the user. */
export type Refusals = string[]
/** What is here and isn't as in the backup. */
export interface Difference {
  /** Of the one record that there is: 'the settings'. Others are counted. */
  name?: string
  count: number
  /** Texts that give way stay in its history. */
  hasHistory?: boolean
  bringOver(): Promise<Refusals>
}
export interface Outcome {
  refused: Refusals
  /** Pictures and recordings, each with its record. */
  lost: Refusals
  differences: Difference[]
}

async function refusalOf(what: string, call: Promise<Envelope | false>) {
  const reply = await heard(call)
  return isOk(reply) ? [] : [`${what}：${reply.msg}`]
}
const confirmed = (what: string, isDone: boolean) => (isDone ? [] : [`${what}：没有得到确认`])

export async function compareProfile({ avatar, nickname }: Fields, user: User): Promise<Outcome> {
  const taken = avatar && avatar !== user.avatar ? await heard(BackupApi.takeFile(textOf(avatar), options)) : undefined
  const own = { ...(isOk(taken) && { avatar: taken.data }), ...(nickname ? { nickname } : {}) }
  const patch = Object.fromEntries(Object.entries(own).filter(([name, value]) => value !== fieldsOf(user)[name]))
  async function bringOver() {
    const refused = await refusalOf('头像和昵称', UserApi.updateUser(patch, options))
    await useUserStore().getInfo()
    return refused
  }
  return {
    refused: [],
    lost: taken && !isOk(taken) ? [`是头像：${taken.msg}`] : [],
    differences: Object.keys(patch).length ? [{ name: '头像或昵称', count: 1, bringOver }] : [],
  }
}

export async function compareBio({ bio }: Fields): Promise<Outcome> {
  const [saved, present] = [textOf(bio), writtenBio()]
  async function save() {
    try {
      keepBio(saved)
      return []
    } catch {
      return ['个性签名：手机存储空间不足']
    }
  }
  const isOther = saved !== '' && saved !== present
  return {
    refused: isOther && !present ? await save() : [],
    lost: [],
    differences: isOther && present ? [{ name: '个性签名', count: 1, bringOver: save }] : [],
  }
}

export async function compareLayout(layout: DashboardLayout): Promise<Outcome> {
  const present = await fetchLayout()
  const save = async () => confirmed('首页布局', (await dashboardLayoutService.saveLayout(layout)).success)
  const isSame = isEqual(present, layout)
  return {
    refused: present ? [] : await save(),
    lost: [],
    differences: present && !isSame ? [{ name: '首页布局', count: 1, bringOver: save }] : [],
  }
}

/** The switches of the reminder settings that are backed up. */
const reminders = ['taskEnabled', 'anniversaryEnabled', 'scheduleEnabled']
/** What a backup brings back of the settings; a switch that nobody has touched is on. */
const chosenIn = ({ theme, syncEnabled, reminderConfig, homeWidgets }: Fields) => ({
  theme: textOf(theme),
  syncEnabled: syncEnabled !== false,
  switches: Object.fromEntries(reminders.map(name => [name, fieldsOf(reminderConfig)[name] !== false])),
  language: textOf(fieldsOf(homeWidgets).language),
})
export async function compareSetting(setting: Fields): Promise<Outcome> {
  const present = chosenIn({ ...((await fetchSetting()) ?? fail(unreachable)) })
  const saved = chosenIn(setting)
  const { theme, syncEnabled, switches, language } = {
    ...saved,
    theme: saved.theme || present.theme,
    language: saved.language || present.language,
  }
  async function bringOver() {
    setDisplay({ language })
    const isKnown = themeService.switchTheme(theme)
    const change = ({ reminderConfig, homeWidgets }: Setting) => ({
      ...(isKnown && { theme }),
      syncEnabled,
      reminderConfig: { ...reminderConfig, ...switches },
      homeWidgets: { ...homeWidgets, ...(language && { language }) },
    })
    return confirmed('设置', await saveSetting(change, { isKept: true }))
  }
  const isSame = isEqual({ theme, syncEnabled, switches, language }, present)
  return { refused: [], lost: [], differences: isSame ? [] : [{ name: '设置', count: 1, bringOver }] }
}

// What the profile says of its user, in words and figures.
import type { UserStats } from './experience'
import { maskMobile } from './session'
import { hashPasscode, isLockOn, type PrivacyConfig, type ReminderConfig } from './setting'
import type { Task } from './task'

export const accountSummary = (mobile: string) =>
  mobile.length < 7 ? '待绑定手机号与登录密码' : `手机号 ${maskMobile(mobile)}`

/** By minutes. */
export const reminderLeads: Record<number, string> = { 5: '5分钟前', 10: '10分钟前', 30: '30分钟前', 60: '1小时前' }
export const reminderLead = (minutes: number) => reminderLeads[minutes] ?? '10分钟前'
/** `heard`: 'heard' where they come with the app closed, too, 'offline' where nobody can tell, '' until it was tried. */
export function reminderState({ globalEnabled, dndEnabled }: ReminderConfig, heard = '') {
  if (!globalEnabled) return '已关闭'
  if (dndEnabled) return '免打扰'
  if (!heard) return '--'
  return heard === 'heard' || heard === 'offline' ? '已开启' : '仅打开时'
}
export function reminderSummary(config: ReminderConfig, heard?: string) {
  const state = reminderState(config, heard)
  return state === '已开启' ? `${state} · ${reminderLead(config.reminderAdvance)}` : state
}

/** How long the app stays open without its passcode, in seconds. */
export const autoLockTimes = [
  { value: 0, text: '立即' },
  { value: 30, text: '30秒' },
  { value: 300, text: '5分钟' },
] as const
const autoLockText = (seconds: number) => autoLockTimes.find(({ value }) => value === seconds)?.text ?? '30秒'

export function lockSummary(config: PrivacyConfig) {
  if (!isLockOn(config)) return '未开启'
  const text = autoLockText(config.autoLockSeconds)
  return text === '立即' ? '立即锁定' : `${text}后锁定`
}
export function lockExplanation(config: PrivacyConfig) {
  if (!isLockOn(config)) return '设置后，重新回到 App 时会弹出隐私密码校验页。'
  const text = autoLockText(config.autoLockSeconds)
  return `当前已开启隐私密码，回到 App 后会${text === '立即' ? text : `在 ${text} 内`}触发解锁校验。`
}

/** Why the lock can't be changed with this passcode; nothing when it can. */
export function passcodeFault(config: PrivacyConfig, passcode: string) {
  if (!isLockOn(config)) return undefined
  if (!passcode) return '请输入当前隐私密码'
  return hashPasscode(passcode) === config.passcodeHash ? undefined : '当前隐私密码不正确'
}
export function newPasscodeFault(passcode: string, repeated: string) {
  if (!/^\d{4,6}$/.test(passcode)) return '请输入 4 到 6 位数字密码'
  return passcode === repeated ? undefined : '两次输入的密码不一致'
}

/** What the device can count by itself. */
export function countTasks(tasks: readonly Task[]): Partial<UserStats> {
  const completed = tasks.filter(task => task.completed).length
  return {
    created: tasks.length,
    completed,
    pending: tasks.length - completed,
    task: tasks.length,
    repeat: tasks.filter(task => task.repeatType > 0).length,
  }
}

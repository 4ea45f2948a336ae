/*
 * Checks the profile's short texts on account, reminders and lock, the faults found in passcodes,
 * and the counts of tasks. The two helpers below build whole settings from the few values that a
 * case is about.
 */
import { expect, test } from 'vitest'
import * as profile from './profile'
import { hashPasscode, mergePrivacyConfig, mergeReminderConfig } from './setting'
import { normalizeTask } from './task'

/**
 * A lock that is on with the passcode 1234, unless `config` says otherwise.
 */
const lock = (config = {}) => mergePrivacyConfig({ enabled: true, passcodeHash: hashPasscode('1234'), ...config })
const reminder = (config: object, heard?: string) => profile.reminderSummary(mergeReminderConfig(config), heard)

// Times that aren't on offer read as the usual ones: 15 minutes as 10, and 60 seconds as 30.
test.each([
  [profile.accountSummary('13900139001'), '手机号 139****9001'],
  [profile.accountSummary(''), '待绑定手机号与登录密码'],
  [reminder({ reminderAdvance: 60 }, 'heard'), '已开启 · 1小时前'],
  [reminder({ reminderAdvance: 15 }, 'offline'), '已开启 · 10分钟前'],
  [reminder({ globalEnabled: false }), '已关闭'],
  [reminder({ dndEnabled: true }, 'heard'), '免打扰'],
  [reminder({}, 'notAsked'), '仅打开时'],
  [reminder({}), '--'], // a new phone has yet to find out
  [profile.lockSummary(lock({ autoLockSeconds: 300 })), '5分钟后锁定'],
  [profile.lockSummary(lock({ autoLockSeconds: 60 })), '30秒后锁定'],
  [profile.lockSummary(lock({ autoLockSeconds: 0 })), '立即锁定'],
  [profile.lockSummary(lock({ passcodeHash: '' })), '未开启'],
])('%s', (text, expected) => expect(text).toBe(expected))

test('whoever changes the lock knows its passcode, and gives the new one twice', () => {
  const faults = ['', '1235', '1234'].map(passcode => profile.passcodeFault(lock(), passcode))
  expect(faults).toEqual(['请输入当前隐私密码', '当前隐私密码不正确', undefined])
  // Where the lock is off, there is no passcode to ask for.
  expect(profile.passcodeFault(lock({ enabled: false }), '')).toBeUndefined()
  // Too short, with a letter, too long, and in full-width digits, which `\d` doesn't match. Both
  // entries are equal, so only the form can be at fault.
  for (const passcode of ['123', '12a4', '1234567', '１２３４'])
    expect(profile.newPasscodeFault(passcode, passcode), passcode).toBe('请输入 4 到 6 位数字密码')
  expect(profile.newPasscodeFault('123456', '123457')).toBe('两次输入的密码不一致')
  expect(profile.newPasscodeFault('0000', '0000')).toBeUndefined()
})

test('the device counts its tasks', () => {
  // The third record has no status and counts as pending.
  const tasks = [{ status: 2 }, { status: 2 }, { repeatType: 1 }].map(normalizeTask)
  expect(profile.countTasks(tasks)).toEqual({ created: 3, completed: 2, pending: 1, task: 3, repeat: 1 })
})

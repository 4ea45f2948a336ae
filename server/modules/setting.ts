import { mergePrivacyConfig, withoutLock } from '#core/setting'
import { isRecord, parseJson } from '#core/value'
import { Field, flag, oneOf, text } from '../fields'
import { checkCode } from '../member/codes'
import { code, users } from '../member/users'
import { records } from '../records'
import { routes } from '../routes'

/** The text of a JSON object in which several pages keep what is theirs. */
const pageSettings = new Field<string>(
  'TEXT',
  value => (typeof value === 'string' && value.length <= 10_000 && isRecord(parseJson(value)) ? value : undefined),
  '{}',
).json

export const settings = records(
  'setting',
  {
    themeCode: text(100).named('主题'),
    theme: text(100).or('light').named('主题'),
    weekStart: oneOf('mon', 'sun').named('每周起始日'),
    syncEnabled: flag.or(true).named('同步开关'),
    notifyEnabled: flag.or(true).named('通知开关'),
    privacyMode: flag.named('隐私密码'),
    reminderConfig: pageSettings.named('提醒设置'),
    homeWidgets: pageSettings.named('显示设置'),
    privacyConfig: pageSettings.named('隐私设置'),
  },
  { backup: false },
)

export default routes('/tallora/setting', {
  'GET /get': { run: ({ user }) => settings.own(user) },
  'PUT /update': {
    body: settings.sent,
    run: ({ user, body }) => !!settings.update(user, settings.own(user).id, body),
  },
  /** For who forgot his passcode: a code that was sent to his number takes the lock off, on all his devices. */
  'PUT /reset-passcode': {
    body: { code },
    run: ({ user, house, body }) => {
      checkCode(house, users.get(house, user.id).mobile, 'resetPasscode', body.code, String(user.id))()
      const { id, privacyConfig } = settings.own(user)
      const config = JSON.stringify(withoutLock(mergePrivacyConfig(privacyConfig)))
      return !!settings.update(user, id, { privacyMode: false, privacyConfig: config })
    },
  },
})

// The three forms of the sign-in page: what they ask for, what they accept and where they send it.
import { defaultNickname, isMobile, type Lacking, type SmsScene } from '#core/session'
import { AuthApi } from '@/marlo/api/member/auth'
import { keptPledge } from '@/marlo/store/user'

export interface Form {
  mobile: string
  code: string
  secondCode: string
  nickname: string
  password: string
}
export const emptyForm = (): Form => ({ mobile: '', code: '', secondCode: '', nickname: '', password: '' })

export interface Field {
  name: keyof Form
  label: string
  placeholder: string
  type: 'tel' | 'text' | 'password'
  /** What password managers and the keyboard offer here. */
  autocomplete: string
  max?: number
  /** Of the text message that brings it. */
  scene?: SmsScene | undefined
  isValid?: (text: string) => boolean
  complaint?: string
}

export interface Way {
  title: string
  icon: string
  fields: Field[]
  button: string
  busy: string
  send: (form: Form) => ReturnType<typeof AuthApi.login>
  failure: string
}

const mobile = (autocomplete: string): Field => ({
  name: 'mobile',
  label: '手机号',
  placeholder: '请输入手机号',
  type: 'tel',
  autocomplete,
  max: 11,
  isValid: isMobile,
  complaint: '请输入正确的手机号',
})

const code = (scene: SmsScene): Field => ({
  name: 'code',
  label: '验证码',
  placeholder: '请输入验证码',
  type: 'tel',
  autocomplete: 'one-time-code',
  max: 6,
  scene,
  isValid: text => text.length === 6,
  complaint: '请输入 6 位验证码',
})

export const wayNames = ['sms', 'password', 'register'] as const
export type WayName = (typeof wayNames)[number]

export const ways: Record<WayName, Way> = {
  sms: {
    title: '验证码登录',
    icon: '/static/tallo/auth/icon-sms.svg',
    fields: [mobile('tel'), code('smsLogin')],
    button: '登录',
    busy: '登录中...',
    send: ({ mobile, code, secondCode }) =>
      AuthApi.smsLogin({ mobile, code, ...(secondCode && { secondCode }), pledge: keptPledge() }),
    failure: '验证码登录失败，请稍后再试',
  },
  password: {
    title: '密码登录',
    icon: '/static/tallo/auth/icon-lock.svg',
    fields: [
      mobile('username'),
      {
        name: 'password',
        label: '密码',
        placeholder: '请输入密码',
        type: 'password',
        autocomplete: 'current-password',
        max: 16, // a new one is cut there, too
        isValid: text => text !== '',
        complaint: '请输入密码',
      },
    ],
    button: '登录',
    busy: '登录中...',
    send: ({ mobile, password, code }) =>
      AuthApi.login({ mobile, password, ...(code && { code }), pledge: keptPledge() }),
    failure: '登录失败，请检查手机号和密码',
  },
  register: {
    title: '注册账号',
    icon: '/static/tallo/auth/icon-user-add.svg',
    fields: [
      mobile('username'),
      { name: 'nickname', label: '昵称', placeholder: '请输入昵称', type: 'text', autocomplete: 'nickname', max: 30 },
      {
        name: 'password',
        label: '密码',
        placeholder: '请输入 4-16 位密码',
        type: 'password',
        autocomplete: 'new-password',
        max: 16,
        isValid: text => text.length >= 4,
        complaint: '请输入 4-16 位密码',
      },
    ],
    button: '注册并登录',
    busy: '提交中...',
    send: ({ mobile, password, nickname }) =>
      AuthApi.register({ mobile, password, nickname: nickname.trim() || defaultNickname, pledge: keptPledge() }),
    failure: '注册失败，请稍后再试',
  },
}

/** Somebody has tried too often with a wrong password or code: whoever brings this, too, gets in all the same. */
const more: Record<Lacking, Field> = {
  code: code('passwordLogin'),
  secondCode: {
    ...code('smsLogin'),
    name: 'secondCode',
    label: '第二个验证码',
    placeholder: '请输入第二个验证码',
    scene: undefined,
    isValid: () => true, // another number may need none
  },
}
export const withMore = (way: Way, lacking: Lacking): Way => ({ ...way, fields: [...way.fields, more[lacking]] })

/** The first field that can't be sent as it is. */
export const faultOf = (way: Way, form: Form) => way.fields.find(({ name, isValid }) => isValid && !isValid(form[name]))

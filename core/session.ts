import type { DateTime } from './date'
import { type Envelope, fieldsOf, type Id, isRecord } from './value'

/** What every successful sign-in and every refresh answers. */
export interface Session {
  accessToken: string
  refreshToken: string
  /** Milliseconds since the epoch. */
  expiresTime: number
  userId: Id
  /** The first code showed whose number it is: a password that may have been someone else's is gone. */
  isPasswordDropped?: boolean
  /** So may be what the account holds: its user is asked whether it is his. */
  isUnsure?: boolean
  /** Of social sign-ins only. */
  openid?: string
}

export const isSession = (value: unknown): value is Session => isRecord(value) && typeof value.accessToken === 'string'

/** What a refused sign-in has to bring besides: a code beside the password, or another one that the first has brought. */
export type Lacking = 'code' | 'secondCode'
export const lackingIn = (reply: Envelope | false) =>
  reply ? (fieldsOf(reply.data).lacks as Lacking | undefined) : undefined

/** What the numbers of a text message's scene stand for. */
export const smsScenes = {
  smsLogin: 1,
  changeMobile: 2,
  changePassword: 3,
  resetPassword: 4,
  resetPasscode: 5,
  /** Beside a password, after too many wrong ones. */
  passwordLogin: 6,
  /** To the number that is left. */
  leaveMobile: 7,
  deleteAccount: 8,
} as const
export type SmsScene = keyof typeof smsScenes

/** Of everybody who hasn't chosen a name. */
export const defaultNickname = '澄序记用户'

export interface User {
  id: Id
  avatar: string
  nickname: string
  gender: number
  mobile: string
  point: number
  email: string
  /** A mere mark, not empty when a password is set. */
  password: string
  /** On how many devices, or in how many browsers, the user is signed in. */
  sessionCount: number
  /** When the account was opened. With the id it tells it from the accounts of other servers. */
  createTime: DateTime
  /** The server's word on whose the account is: with it he gets it again where the server has lost it. */
  pledge: string
  /** Somebody else may have filled the account, and its user hasn't said yet whether what it holds is his. */
  isUnsure?: boolean
}

/** What a device is told that asks for a new session. */
export interface Ended {
  /** Its user has closed his account elsewhere. An account that the server merely lacks isn't closed. */
  isClosed: true
}

/** Mainland mobile numbers: 11 digits, the second of them 3 to 9. */
export const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** "139****9001" */
export const maskMobile = (mobile: string) => `${mobile.slice(0, 3)}****${mobile.slice(-4)}`

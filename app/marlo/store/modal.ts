import { defineStore } from 'pinia'
import type { SmsScene } from '#core/session'

export type AuthPane =
  | 'accountLogin'
  | 'smsLogin'
  | 'resetPassword'
  | 'changeMobile'
  | 'changePassword'
  | 'deleteAccount'
  | 'mpAuthorization'

/** Which of the shared popups is open; the steps in helper/modal write it. */
export const useModalStore = defineStore('modal', {
  state: () => ({
    auth: '' as AuthPane | '',
    share: false,
    menu: false,
    onboardingTip: null,
    advHistory: [] as unknown[],
    /** When a code was last asked for, by scene. */
    lastTimer: {
      smsLogin: 0,
      changeMobile: 0,
      resetPassword: 0,
      changePassword: 0,
      resetPasscode: 0,
      passwordLogin: 0,
      leaveMobile: 0,
      deleteAccount: 0,
    } satisfies Record<SmsScene, number>,
  }),
})

export default useModalStore

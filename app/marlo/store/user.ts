import { defineStore } from 'pinia'
import type { User } from '#core/session'
import type { Id } from '#core/value'
import { fieldsOf, isOk, sameId, textOf } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { PayWalletApi } from '@/marlo/api/pay/wallet'
import { forgetLinks, keepingLinks, linkedPage } from '@/marlo/helper/link'
import { closeSignIn } from '@/marlo/helper/modal'
import { exchangeStorage, giveBack, startOver } from '@/marlo/session/device'
import { dropSession, lastUser, storedToken, storeSession } from '@/marlo/session/session'
import { fetchOnce } from '@/phone/early'
import { relaunch } from '@/phone/nav'
import { useCartStore } from './cart'
import { resetStore } from './setup'
import { getStorageSync, removeStorageSync, setStorageSync } from './storage'

const noUser = (): Partial<User> & Pick<User, 'avatar' | 'nickname' | 'gender' | 'mobile' | 'point'> => ({
  avatar: '',
  nickname: '',
  gender: 0,
  mobile: '',
  point: 0,
})
const noNumbers = () => ({
  unusedCouponCount: 0,
  orderCount: {
    allCount: 0,
    unpaidCount: 0,
    undeliveredCount: 0,
    deliveredCount: 0,
    uncommentedCount: 0,
    afterSaleCount: 0,
  },
})

/** The device knows its user without a network too. */
const copyKey = 'user-store'
function keptUser() {
  const kept = fieldsOf(getStorageSync(copyKey))
  const isHis = storedToken() !== '' && sameId(kept.id, lastUser())
  return isHis ? { ...noUser(), ...kept } : noUser()
}
/** The session has ended by itself: whoever signs out takes the copy with him. */
export function isAway() {
  const { id } = fieldsOf(getStorageSync(copyKey))
  return storedToken() === '' && id !== undefined && sameId(id, lastUser()) // a new device knows nobody
}
/** The server's word on the account that this device knows: it may have lost it, and has to open it again. */
export const keptPledge = () => textOf(fieldsOf(getStorageSync(copyKey)).pledge)
export function keepUser(user: Partial<User>) {
  try {
    if (user.id) setStorageSync(copyKey, { ...user })
    else removeStorageSync(copyKey)
  } catch {} // a full device asks again
}

let asked: { token: string; at: number; reply: ReturnType<typeof UserApi.getUserInfo> } | undefined
/** The server's word on who the user is, if it was asked just now: the first pages need no other than the start's. */
export const latestWord = () =>
  asked?.token === storedToken() && Date.now() - asked.at < 5000 ? asked.reply : undefined

export const useUserStore = defineStore('user', {
  state: () => ({
    userInfo: keptUser(),
    userWallet: { balance: 0 },
    isLogin: storedToken() !== '',
    /** His session has ended, by its age or from elsewhere: behind the sign-in page everything is as it was. */
    isAway: isAway(),
    numData: noNumbers(),
    lastUpdateTime: 0,
  }),
  getters: {
    /** What pages show is his own; samples are for those who never signed in here. */
    isKnown: state => state.isLogin || state.isAway,
  },
  actions: {
    async getInfo() {
      asked = { token: storedToken(), at: Date.now(), reply: UserApi.getUserInfo({ via: fetchOnce }) }
      const reply = await asked.reply
      if (!isOk(reply)) return
      this.userInfo = reply.data
      return reply.data
    },

    /** Answers whether the server told it. */
    async getWallet() {
      const reply = await PayWalletApi.getPayWallet()
      if (isOk(reply)) this.userWallet = reply.data
      return isOk(reply)
    },

    getNumData() {
      this.numData = noNumbers()
    },

    /** Stores a session, or ends it when there is no token. */
    setToken(token = '', refreshToken = '', expiresTime = 0, userId?: Id) {
      this.isLogin = token !== ''
      if (!token) {
        dropSession()
        this.isAway = isAway()
        return false
      }
      this.isAway = false
      const former = lastUser()
      const isOther = userId !== undefined && former !== undefined && !sameId(former, userId)
      // who came by a link, and signs in on its page, stays there, though somebody else had used the device before
      const linked = isOther && !storedToken() ? linkedPage() : ''
      // before the session: other windows look for the user's things as soon as they hear of him
      if (isOther) keepingLinks(() => exchangeStorage(former, userId))
      else if (userId !== undefined) giveBack(userId)
      storeSession({ accessToken: token, refreshToken, expiresTime, ...(userId !== undefined && { userId }) })
      if (isOther) startOver()
      if (linked) void relaunch(linked)
      closeSignIn()
      void this.loginAfter()
      return true
    },

    /** Fetches the user's own data, at most once in five seconds. */
    async updateUserData() {
      if (this.isAway) return
      if (!this.isLogin) {
        this.resetUserData()
        return
      }
      if (this.lastUpdateTime + 5000 > Date.now()) return
      this.lastUpdateTime = Date.now()
      await this.getInfo()
      return this.userInfo
    },

    resetUserData() {
      dropSession()
      keepUser({})
      this.$reset()
      useCartStore().emptyList()
    },

    async loginAfter() {
      await this.updateUserData()
    },

    logout() {
      forgetLinks()
      this.resetUserData()
      resetStore('onboarding')
      return !this.isLogin
    },
  },
})

export default useUserStore

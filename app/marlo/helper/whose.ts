// Somebody else may have registered the user's number, and filled the account, before he first proved that it is his.
import type { Session } from '#core/session'
import { isOk } from '#core/value'
import { UserApi } from '@/marlo/api/member/user'
import { userChanged } from '@/marlo/seams'
import { forgetFormer } from '@/marlo/session/device'
import { lastUser } from '@/marlo/session/session'
import { useUserStore } from '@/marlo/store/user'
import { dialog } from '@/phone/feedback'
import { push } from '@/phone/nav'
import { showAuthModal } from './modal'

let asking: Promise<void> | undefined
/** Asks him whether what the account holds is his, until the server has his answer. */
export function askWhose() {
  asking ??= askOn().finally(() => {
    asking = undefined
  })
  return asking
}
// the question has gone with the one who was asked
userChanged.join(() => {
  asking = undefined
})

async function askOn() {
  const user = useUserStore()
  do {
    const contents = await UserApi.getContents()
    if (!isOk(contents)) return // nobody can take his answer now: the next start asks
    const former = lastUser()
    const isMine = await decide(contents.data.join('、'))
    const reply = await UserApi.claim(isMine)
    if (isOk(reply) && !isMine && former !== undefined) forgetFormer(former)
    await user.getInfo()
  } while (user.userInfo.isUnsure)
}

/**
 * After a sign-in: asks him, and tells who signed in with a code for the first time that his password is gone, if it is, and
 * leads to a new one.
 */
export async function explainProof({ isUnsure, isPasswordDropped }: Session) {
  if (isUnsure) await askWhose()
  if (!isPasswordDropped) return
  const content = '这个手机号第一次通过验证。之前设置的密码没有验证过，为了安全已经停用。'
  const question = { title: '提示', content, confirmText: '设置新密码', cancelText: '以后再说' }
  if (!(await dialog(question))) return
  await push('/pages/user/info')
  await showAuthModal('changePassword')
}

/** Nothing is deleted that he hasn't been told by name. */
async function decide(held: string): Promise<boolean> {
  const isMine = await dialog({
    title: '这些是你记的吗？',
    content: `这个手机号以前注册过，但没有验证过是谁的。账号里有${held}。在你回答之前，别人看不到这些内容。`,
    confirmText: '是我的',
    cancelText: '不是我的',
  })
  if (isMine) return true
  const isSure = await dialog({
    title: '全部删除？',
    content: `${held}，以及账号里的其他内容都会永久删除，无法恢复。之后你从一个空的账号开始。`,
    confirmText: '全部删除',
    cancelText: '返回',
    danger: true,
  })
  return isSure ? false : decide(held)
}

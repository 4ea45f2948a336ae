import { computed, ref } from 'vue'
import type { User } from '#core/session'
import { isOk } from '#core/value'
import { FileApi } from '@/marlo/api/infra/file'
import { UserApi } from '@/marlo/api/member/user'
import { useBusy } from '@/marlo/page/busy'
import { keepBio, writtenBio } from '@/marlo/service/bio'
import { lastUser } from '@/marlo/session/session'
import { useUserStore } from '@/marlo/store/user'
import { complain, toast } from '@/phone/feedback'
import { onShow } from '@/phone/hooks'
import { pickPictures } from '@/phone/pictures'

const defaultBio = '用心生活，高效工作 ✨'

/** Who the profile is about, and what he can change of that. */
export function usePerson() {
  const user = useUserStore()
  const id = computed(() => user.userInfo.id ?? lastUser()) // known without a network too
  const shownBio = () => writtenBio() || defaultBio
  const bio = ref(shownBio())
  onShow(() => {
    bio.value = shownBio() // a backup may have brought another one back
  })

  /** Answers whether the server took it; the user knows why it didn't. */
  async function update(change: Partial<User>, failed: string) {
    if (!isOk(await UserApi.updateUser(change))) {
      complain(failed)
      return false
    }
    user.$patch({ userInfo: change })
    return true
  }

  const [changeAvatar, isUploading] = useBusy(async () => {
    const [picture] = await pickPictures({ count: 1 })
    if (!picture) return
    const reply = await FileApi.uploadFile(picture, 'tallora/avatar')
    if (!isOk(reply)) return toast((reply && reply.msg) || '头像没有传上去，请检查网络后重试')
    await update({ avatar: reply.data }, '头像更新失败')
  })

  /** Gets what the user changed; answers nothing when it wasn't saved. */
  async function save(changes: { nickname?: string; bio?: string }) {
    const nickname = changes.nickname?.trim()
    if (nickname === '') return toast('请输入昵称')
    if (nickname && !(await update({ nickname }, '保存失败'))) return
    try {
      if (changes.bio !== undefined) keepBio(changes.bio.trim() || defaultBio)
    } catch {
      return toast('保存失败') // the device is full
    }
    bio.value = shownBio()
    toast('资料已保存', { icon: 'success' })
    return true
  }

  return { id, bio, changeAvatar, isUploading, update, save }
}

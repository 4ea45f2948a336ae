import { computed, ref } from 'vue'
import type { User } from '#core/session'
import { isOk, textOf } from '#core/value'
import { FileApi } from '@/marlo/api/infra/file'
import { UserApi } from '@/marlo/api/member/user'
import { useBusy } from '@/marlo/page/busy'
import { lastUser } from '@/marlo/session/session'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'
import { useUserStore } from '@/marlo/store/user'
import { complain, toast } from '@/phone/feedback'
import { pickPictures } from '@/phone/pictures'

/** Only this device knows the bio, until its user signs out. */
const bioKey = 'tallora-profile-bio'
const defaultBio = '用心生活，高效工作 ✨'

/** Who the profile is about, and what he can change of that. */
export function usePerson() {
  const user = useUserStore()
  const id = computed(() => user.userInfo.id ?? lastUser()) // known without a network too
  const bio = ref(textOf(getStorageSync(bioKey)) || defaultBio)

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
    const text = changes.bio === undefined ? bio.value : changes.bio.trim() || defaultBio
    try {
      setStorageSync(bioKey, text)
    } catch {
      return toast('保存失败') // the device is full
    }
    bio.value = text
    toast('资料已保存', { icon: 'success' })
    return true
  }

  return { id, bio, changeAvatar, isUploading, update, save }
}

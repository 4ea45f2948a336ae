/*
 * Measures what the device keeps and clears it once the user agrees. `measure` has to run before
 * `clear`, whose question quotes `size` as it was last measured. `clear` looks up what there is,
 * asks only if it found something, then removes it and measures again.
 */
import { ref } from 'vue'
import { listClearableKeys } from '#core/storage-keys'
import { copiesOf, sentFiles } from '@/marlo/offline/keep'
import { useBusy } from '@/marlo/page/busy'
import { getCacheSize } from '@/marlo/service/profile-settings'
import { lastUser } from '@/marlo/session/session'
import { dialog, loading, toast } from '@/phone/feedback'
import { kept } from '@/phone/kept'
import { keptFiles } from '@/phone/kept-files'
import { storage } from '@/phone/storage'

const explain = (size: string) => `当前缓存大小：${size}

清理后将删除：
· 离线数据和临时文件
· 图片和视频缓存
· 搜索历史

以下内容会保留：
· 账号登录信息
· 隐私密码设置
· 用户偏好设置`

/** What the device keeps although the server has it, and how the user gets rid of it. */
export function useCache() {
  const size = ref('')
  const measure = async () => {
    size.value = await getCacheSize()
  }

  const [clear] = useBusy(async () => {
    const keys = listClearableKeys(storage.keys())
    const copies = copiesOf(lastUser() ?? '')
    const files = await keptFiles.size(sentFiles)
    // `kept.size` is waited for only where there are neither keys nor files: one find is reason
    // enough to ask.
    if (!keys.length && !files && !(await kept.size(...copies)))
      return toast('当前没有可清理的缓存', { icon: 'success', duration: 2000 })
    const question = { title: '清除缓存', content: explain(size.value), confirmText: '立即清理', cancelText: '再想想' }
    if (!(await dialog({ ...question, danger: true }))) return
    loading.show('清理中...', { mask: true })
    // Until the user agrees nothing is removed; what goes now was listed before the question.
    keys.forEach(storage.remove)
    await kept.clear(...copies)
    if (files) await keptFiles.clear(sentFiles)
    await new Promise(done => setTimeout(done, 500)) // long enough to be seen
    loading.hide()
    await measure()
    toast('缓存已全部清除', { icon: 'success', duration: 2000 })
  })
  return { size, measure, clear }
}

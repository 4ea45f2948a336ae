import { ownKey } from '@/marlo/offline/keep'
import { backupSlot, keptBackup, writeBackup } from '@/marlo/service/backup-copy'
import { signOut } from '@/marlo/session/sign-out'
import { useOfflineQueueStore } from '@/marlo/store/offline-queue'
import { actionSheet, dialog, toast } from '@/phone/feedback'
import { kept } from '@/phone/kept'
import { storage } from '@/phone/storage'
import { useBusy } from './busy'

/** What exists on this device alone, by the beginnings of its keys. */
const words = {
  [backupSlot]: '备份',
  tallora_version_history_list: '历史版本',
  'tallora-profile-bio': '个性签名',
  'tallora-app-settings': '应用排列',
  'tallora-icon-': '图标样式',
  plugin_config_: '插件配置',
}
const wordFor = (key: string) => Object.entries(words).find(([beginning]) => key.startsWith(beginning))?.[1]

async function findOwn() {
  const place = ownKey('')
  // whatever else stands there are forms that were left with text in them
  const own = (await kept.keys(place)).map(key => wordFor(key.slice(place.length)) ?? '没写完的内容')
  return [...new Set([...own, ...storage.keys().flatMap(key => wordFor(key) ?? [])])]
}

/**
 * Asks before it signs out, names what goes for good with that and what only this device will send, and offers the backup
 * as a file.
 */
export const useSignOut = (question: string) =>
  useBusy(async () => {
    const lost = await findOwn()
    const waiting = useOfflineQueueStore().totalCount
    const content = [
      question,
      waiting ? `有 ${waiting} 项改动还没有同步，下次在这台设备上登录后才会上传。` : '',
      lost.length ? `只保存在这台设备上的${lost.join('、')}会永久删除。` : '',
    ].join('')
    if (!lost.includes(words[backupSlot])) {
      if (await dialog({ title: '退出登录', content, danger: waiting + lost.length > 0 })) await signOut()
      return
    }
    for (;;) {
      const chosen = await actionSheet(['先保存备份文件', '退出登录'], { title: content })
      if (chosen !== 0) return chosen === 1 && signOut()
      await writeBackup(await keptBackup())
      toast('备份文件已保存', { icon: 'success' })
    }
  })

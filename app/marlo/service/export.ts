// Writes the user's records into a file of his own.
import { type ExportedData, type ExportFormat, exportFile, exportFormats } from '#core/export'
import { listNameOf } from '#core/kinds'
import { isOwn } from '#core/rights'
import { today } from '@/marlo/helper/today'
import { allKinds } from '@/marlo/offline/kinds'
import { actionSheet, dialog, loading, toast } from '@/phone/feedback'
import { saveFile } from '@/phone/files'

/** All lists of his own, as the server or the device has them; nothing when one of them can't be had. */
async function collectUserData(): Promise<ExportedData | undefined> {
  const kinds = await allKinds()
  const loaded = await Promise.all(kinds.map(([, kind]) => kind.openList()))
  if (!loaded.every(Boolean)) return
  return Object.fromEntries(kinds.map(([type, kind]) => [listNameOf(type), kind.read().filter(isOwn)]))
}

export async function executeExport() {
  const formats = Object.keys(exportFormats) as ExportFormat[]
  const format = formats[await actionSheet(formats.map(key => exportFormats[key].name))]
  if (!format) return
  loading.show('正在导出...', { mask: true })
  try {
    const data = await collectUserData().catch(() => undefined)
    if (!data) return toast('数据没有全部加载，请检查网络后再试')
    const { name, text } = exportFile(format, data, new Date(), today.value)
    saveFile(name, text)
    loading.hide()
    await dialog({ title: '导出成功', content: `文件已保存到：${name}`, showCancel: false })
    toast('导出成功', { icon: 'success' })
  } catch (error) {
    console.error('导出数据失败:', error)
    toast('文件保存失败')
  } finally {
    loading.hide()
  }
}

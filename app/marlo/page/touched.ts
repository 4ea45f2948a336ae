import { dialog } from '@/phone/feedback'

/** Asks before what someone wrote is lost. */
export const mayThrowAway = () =>
  dialog({ title: '提示', content: '内容还没有保存，要放弃吗？', confirmText: '放弃', cancelText: '继续编辑' })

import { showAuthModal } from '@/marlo/helper/modal'
import { dialog } from '@/phone/feedback'
import { useBusy } from './busy'

/** Asks twice, and then who it is that asks. */
export const useDeleteAccount = () =>
  useBusy(async () => {
    const questions = [
      {
        title: '注销账号',
        content:
          '账号注销后，所有数据将被永久删除且无法恢复。你共享给家庭和团队的任务、课程和开支，家人和队友也不再看到。请谨慎操作！',
        confirmText: '确定注销',
      },
      { title: '二次确认', content: '您确定要注销账号吗？此操作不可撤销！', confirmText: '我确定' },
    ]
    for (const question of questions) if (!(await dialog({ ...question, danger: true }))) return
    await showAuthModal('deleteAccount')
  })

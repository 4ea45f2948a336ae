/*
 * Exports memos both as spreadsheet rows and as entries of the Markdown document.
 */
import type { Exported } from '../export'
import { bold, plain } from '../markdown'
import type { Memo } from '../memo'

export default {
  row: memo => ({
    ID: memo.id,
    标题: memo.title,
    内容: memo.content,
    颜色: memo.color,
    创建时间: memo.createTime,
  }),
  heading: '## 📝 备忘录',
  // Without a title, the plain content itself becomes the entry's numbered first line.
  lines: ({ title, content }) => [...(title ? [bold(title)] : []), plain(content)],
} satisfies Exported<Memo>

/** What users often ask, told by the profile tab and by the knowledge base. */
export const helpArticles = [
  {
    id: 1,
    category: '日程',
    featured: true,
    title: '如何创建日程？',
    content: '点击日程页面右下角的 + 按钮，填写日程信息后确认即可。',
  },
  {
    id: 2,
    category: '日程',
    featured: true,
    title: '四象限视图如何使用？',
    content: '点击顶部左上角切换按钮，可在列表和四象限视图之间切换。',
  },
  {
    id: 3,
    category: '日程',
    featured: false,
    title: '如何设置重复日程？',
    content: '在添加日程时，选择「重复」时间类型，设置重复周期即可。',
  },
  {
    id: 4,
    category: '规划',
    featured: true,
    title: '规划与日程有什么区别？',
    content: '日程管理短期任务（按天），规划面向周/月/年/五年长期目标。',
  },
  {
    id: 5,
    category: '日程',
    featured: false,
    title: '批量编辑怎么用？',
    content: '点击日程页面右上角三点菜单，选择「批量编辑」即可多选操作。',
  },
]

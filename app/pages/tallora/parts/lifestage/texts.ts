import { type LifeStage, lifeStages, migrationDataTypes, stageText } from '#core/lifestage'

export const stepsTo = (stage: string) => [
  {
    name: '选择阶段',
    icon: '🌱',
    title: '人生阶段转换',
    text: '选择你当前的人生阶段，我们将为你定制功能配置',
    hint: '💡 你可以在之后创建多个档案，切换不同的阶段配置',
  },
  {
    name: '配置档案',
    title: '配置档案',
    text: '为这个人生阶段创建个性化配置',
    hint: 'ℹ️ 主档案会在首页优先显示，你可以随时在设置中更换',
  },
  { name: '选择功能', title: '选择功能模块', text: '根据你的需求启用功能模块，推荐模块已预选' },
  {
    name: '数据迁移',
    title: '数据迁移',
    text: '选择是否将现有数据迁移到新档案',
    hint: '🔒 数据迁移不会删除原始数据，你可以随时在历史记录中查看',
  },
  {
    name: '完成',
    icon: '🎉',
    title: '配置完成！',
    text: `你已准备好开始使用 Tallora ${stageText(stage)}`,
    ideas: ['✨ 探索为你推荐的功能模块', '📝 创建第一个任务或日记', '⚙️ 在设置中调整模块配置'],
  },
]

const choicesOf = <Code extends string>(table: Record<Code, { name: string; icon: string; description: string }>) =>
  (Object.keys(table) as Code[]).map(value => {
    const { name: text, icon, description: note } = table[value]
    return { value, text, icon, note }
  })
export const stageChoices = choicesOf<LifeStage>(lifeStages)
export const dataChoices = choicesOf<string>(migrationDataTypes)

/*
 * Supplies the wording of a five-step change of life stage and the options to choose from, taking
 * names, icons and descriptions from the core's life stages.
 */
import { lifeStages, stageText } from '#core/lifestage'

/**
 * Built by a function because the closing step names the chosen stage.
 */
export const stepsTo = (stage: string) => [
  {
    name: '选择阶段',
    icon: '🌱',
    title: '人生阶段转换',
    text: '选择你当前的人生阶段，我们将为你定制功能配置',
  },
  {
    name: '配置档案',
    title: '配置档案',
    text: '为这个人生阶段创建个性化配置',
    hint: 'ℹ️ “人生档案”页显示的是主档案',
  },
  { name: '选择功能', title: '选择功能模块', text: '根据你的需求启用功能模块，推荐模块已预选' },
  {
    name: '已有记录',
    title: '已有记录',
    text: '换一个人生阶段，不会动你的任何记录',
  },
  {
    name: '完成',
    icon: '🎉',
    title: '配置完成！',
    text: `你已准备好开始使用 Tallora ${stageText(stage)}`,
    ideas: ['✨ 探索为你推荐的功能模块', '📝 创建第一个任务或日记'],
  },
]

export const stageChoices = Object.entries(lifeStages).map(([value, { name, icon, description }]) => ({
  value,
  text: name,
  icon,
  note: description,
}))

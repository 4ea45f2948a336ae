/*
 * Holds the wording of the onboarding wizard: its steps in order, the levels of complexity to
 * choose from, and the tips. Fields such as `icon`, `hint` and `ideas` exist on some steps only,
 * so whoever shows a step has to allow for their absence.
 */
import { complexityLevel } from '#core/onboarding'

export const steps = [
  {
    name: '欢迎使用',
    icon: '👋',
    title: '欢迎使用 Tallora',
    text: '让我们帮你快速上手，选择适合你的使用模式',
    hint: '💡 不用担心，之后随时可以在“应用”页的“应用管理”中调整',
  },
  { name: '选择功能', title: '选择要启用的功能', text: '根据你的需求启用功能模块，之后也可以调整' },
  {
    name: '使用技巧',
    title: '开始使用',
    text: '这里有几个小贴士，帮助你快速上手',
    hint: '🎯 没有选的功能也都在“应用”页，随时可以打开',
  },
  {
    name: '完成',
    icon: '🎉',
    title: '设置完成！',
    text: '你已准备好开始使用 Tallora',
    ideas: ['✨ 创建你的第一个任务', '📝 写一篇日记记录今天', '🎯 设定一个长期目标'],
  },
]

export const levels = [
  { value: complexityLevel.simple, text: '简单模式', icon: '🌱', note: '只显示基础功能，适合快速上手' },
  { value: complexityLevel.standard, text: '标准模式', icon: '🌿', note: '显示常用功能，适合日常使用' },
  { value: complexityLevel.advanced, text: '高级模式', icon: '🌳', note: '显示所有功能，适合进阶用户' },
]
/**
 * `null` or a number that no level has gives '标准模式'.
 */
export const levelTitle = (level: number | null) => levels.find(({ value }) => value === level)?.text ?? '标准模式'

export const tips = [
  { icon: '📱', title: '从简单开始', text: '先选择1-2个最需要的功能，用熟练后再逐步探索其他功能' },
  { icon: '☁️', title: '数据自动同步', text: '登录后你的数据会自动同步到云端，换设备也能无缝衔接' },
  { icon: '🔔', title: '及时提醒', text: '重要日期和任务会自动提醒，不错过任何重要事项' },
]

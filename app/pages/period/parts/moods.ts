/**
 * Six moods as value, emoji and label, numbered 1 to 6.
 */
export const periodMoods = [
  { value: 1, icon: '😊', text: '开心' },
  { value: 2, icon: '😌', text: '平静' },
  { value: 3, icon: '😢', text: '难过' },
  { value: 4, icon: '😠', text: '烦躁' },
  { value: 5, icon: '😰', text: '焦虑' },
  { value: 6, icon: '🤩', text: '兴奋' },
]

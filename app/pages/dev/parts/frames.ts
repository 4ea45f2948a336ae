/*
 * Holds sample settings for the page frame, keyed by the label of each form. They range from a
 * bare title to decorated bars, coloured grounds and a bottom navigation.
 */
import type { BarStyle, Ground } from '@/marlo/components/m-layout/frame'

/**
 * Every setting is optional, so an example names just what sets it apart.
 */
interface Example {
  title?: string
  navbar?: 'normal' | 'custom' | 'inner' | 'goods'
  tools?: 'title' | 'search'
  defaultSearch?: string
  bgStyle?: Ground
  navbarStyle?: BarStyle
  tabbar?: string
}

/**
 * One item of each of three kinds, image, search and text, so that a single bar shows them side by
 * side.
 */
const decorated: BarStyle = {
  styleType: 'normal',
  color: '#1f2937',
  list: [
    { type: 'image', imgUrl: '/icons/app-180.png', url: '/pages/index/index', text: '首页' },
    { type: 'search', placeholder: '搜索好物', showScan: true, backgroundColor: '#ffffff' },
    { type: 'text', text: '客服', textColor: '#ffffff', url: '/pages/chat/index' },
  ],
}

/** The frame's forms; grounds and decorated bars are what a record would say. */
export const examples: Record<string, Example> = {
  标准标题栏: { title: '任务详情' },
  很长的标题: { title: '第二季度个人知识管理与阅读计划的整理' },
  搜索框: { tools: 'search', defaultSearch: '咖啡' },
  页面底色: { navbar: 'custom', title: '编辑备忘录', bgStyle: { color: '#F4F8FC' } },
  装修标题栏: { navbar: 'custom', navbarStyle: decorated },
  浮在页面上: { navbar: 'inner', title: '分销中心', bgStyle: { color: '#F7D598' } },
  浮在色带上: { navbar: 'inner', title: '申请提现' },
  页面自己的标题栏: { navbar: 'goods' },
  带底部导航: { title: '事项', navbar: 'custom', tabbar: '/pages/index/todo' },
}

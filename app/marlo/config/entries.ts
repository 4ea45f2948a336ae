// Where the app can be entered: its home tabs, and the features that the apps tab leads to. Any other address stands in
// the page that opens it.
import { getFeatureIcon, pictureOf } from './feature-icon'

export const homeTabRoute = '/pages/index/schedule'
export const planningTabRoute = '/pages/index/planning'
export const appsTabRoute = '/pages/index/apps'
export const profileTabRoute = '/pages/index/profile'

export const memoListRoute = '/pages/memo/list'
export const diaryListRoute = '/pages/diary/list'
export const todoListRoute = '/pages/todo/list'
export const goalListRoute = '/pages/goal/list'

/** Of `icon`, `uniIcon` and `emoji` the first that there is gets drawn. */
export interface AppEntry {
  id: string
  name: string
  emoji: string
  /** Address of a picture. */
  icon: string
  /** Name of an <m-tallo-icon>, drawn in `color`. */
  uniIcon: string
  color: string
  /** The ground that the icon stands on, and its shadow. */
  gradient: string
  glow: string
  route: string
}

/** Under which the device keeps how the user arranged them. */
export const appSettingsKey = 'tallora-app-settings-v2'

/** Their order is the apps tab's, until the user makes his own. What it keeps refers to them by `id`. */
export const appEntries: readonly AppEntry[] = [
  {
    id: 'memo',
    name: '备忘录',
    emoji: '📝',
    icon: getFeatureIcon('memo'),
    uniIcon: 'compose',
    color: '#F59E0B',
    gradient: '#FFFBEB',
    glow: 'none',
    route: memoListRoute,
  },
  {
    id: 'anniversary',
    name: '纪念日',
    emoji: '❤️',
    icon: getFeatureIcon('countdown'),
    uniIcon: 'heart-filled',
    color: '#EF4444',
    gradient: '#FEF2F2',
    glow: 'none',
    route: '/pages/countdown/list',
  },
  {
    id: 'accounting',
    name: '记账',
    emoji: '💰',
    icon: getFeatureIcon('account'),
    uniIcon: 'wallet-filled',
    color: '#10B981',
    gradient: '#ECFDF5',
    glow: 'none',
    route: '/pages/account/home',
  },
  {
    id: 'diary',
    name: '日记',
    emoji: '📖',
    icon: getFeatureIcon('diary'),
    uniIcon: 'book-open',
    color: '#8B5CF6',
    gradient: '#F5F3FF',
    glow: 'none',
    route: diaryListRoute,
  },
  {
    id: 'period',
    name: '生理期',
    emoji: '🌙',
    icon: getFeatureIcon('period'),
    uniIcon: 'activity',
    color: '#EC4899',
    gradient: '#FDF2F8',
    glow: 'none',
    route: '/pages/period/home',
  },
  {
    id: 'timetable',
    name: '课程表',
    emoji: '📅',
    icon: pictureOf('schedule'),
    uniIcon: '',
    color: '#2563EB',
    gradient: '#EFF6FF',
    glow: 'none',
    route: '/pages/schedule/week',
  },
  {
    id: 'habit',
    name: '习惯打卡',
    emoji: '✓',
    icon: getFeatureIcon('habit'),
    uniIcon: 'checkmarkempty',
    color: '#4F46E5',
    gradient: '#ECFEFF',
    glow: 'none',
    route: '/pages/habit/list',
  },
  {
    id: 'goal',
    name: '目标',
    emoji: '🎯',
    icon: getFeatureIcon('goal'),
    uniIcon: 'target',
    color: '#8B5CF6',
    gradient: '#EEF2FF',
    glow: 'none',
    route: goalListRoute,
  },
  {
    id: 'todo',
    name: '事项',
    emoji: '✅',
    icon: getFeatureIcon('todo'),
    uniIcon: 'checkbox-filled',
    color: '#3B82F6',
    gradient: '#EFF6FF',
    glow: 'none',
    route: '/pages/index/todo',
  },
]

/*
 * Brings product APIs together so that callers can import them from one place, by name or as one
 * default object with the same names as keys. The selection is partial: backup, bank, community,
 * customization and habits, for example, are imported from their own modules.
 */
import AccountApi from './account'
import AssignmentApi from './assignment'
import CalendarApi from './calendar'
import CountdownApi from './countdown'
import DashboardApi from './dashboard'
import DiaryApi from './diary'
import ExamApi from './exam'
import FamilyApi from './family'
import FocusSessionApi from './focus'
import GoalApi from './goal'
import InsightsApi from './insights'
import LifeStageApi from './lifestage'
import MemoApi from './memo'
import NotificationApi from './notification'
import OnboardingApi from './onboarding'
import PeriodApi from './period'
import PluginApi from './plugin'
import ScheduleApi from './schedule'
import SettingApi from './setting'
import TaskApi from './task'
import TeamApi from './team'

/**
 * The imports, this object and the export list hold the same 21 names. An API added to just one of
 * the two lists below the imports would be reachable in one way only.
 */
const productApis = {
  TaskApi,
  MemoApi,
  CountdownApi,
  GoalApi,
  ScheduleApi,
  AccountApi,
  PeriodApi,
  DiaryApi,
  DashboardApi,
  SettingApi,
  PluginApi,
  TeamApi,
  CalendarApi,
  FamilyApi,
  InsightsApi,
  FocusSessionApi,
  AssignmentApi,
  ExamApi,
  NotificationApi,
  OnboardingApi,
  LifeStageApi,
}

export {
  AccountApi,
  AssignmentApi,
  CalendarApi,
  CountdownApi,
  DashboardApi,
  DiaryApi,
  ExamApi,
  FamilyApi,
  FocusSessionApi,
  GoalApi,
  InsightsApi,
  LifeStageApi,
  MemoApi,
  NotificationApi,
  OnboardingApi,
  PeriodApi,
  PluginApi,
  ScheduleApi,
  SettingApi,
  TaskApi,
  TeamApi,
}
export default productApis

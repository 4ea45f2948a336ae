/*
 * Describes the stages of life, the profiles made for them, and the transitions between them. What
 * the server sends goes through the `normalize...` functions, so that pages work with one shape
 * whatever names a record used. The draft of a transition becomes a `LifeStageWizard`;
 * `wizardChoices` picks from it what the page changes, and `buildTransitionRequest` gives those
 * choices the names that the server expects. The other functions put transitions in order and turn
 * codes and times into words. Nothing here keeps state.
 */
import { type DateTime, type Day, dayInWords, toDateString, toDateTimeString } from './date'
import { limitTexts } from './limits'
import {
  cleaned,
  compareTexts,
  type Fields,
  fieldsOf,
  type Id,
  idOf,
  lookUp,
  parseList,
  textOf,
  toNumber,
} from './value'

/**
 * The keys are the codes that records carry, such as 'PARENT' in `toStage`. If one is renamed,
 * `stageText` shows the bare code for records that still hold the old one.
 */
export const lifeStages = {
  STUDENT: { name: '学生', icon: '📚', description: '管理学习任务、课程表和考试安排' },
  PROFESSIONAL: { name: '职场人士', icon: '💼', description: '管理工作项目、日程和职业目标' },
  COUPLE: { name: '情侣/已婚', icon: '💑', description: '共享纪念日、目标和财务管理' },
  PARENT: { name: '父母', icon: '👨‍👩‍👧', description: '记录育儿历程、家庭日程和健康' },
} as const
/**
 * Follows the keys above, so a stage added there belongs to the type and to `stageCodes` at once.
 */
export type LifeStage = keyof typeof lifeStages
/**
 * `Object.keys` is typed as plain strings, hence the cast. The order is the one in which the
 * stages are written above.
 */
export const stageCodes = Object.keys(lifeStages) as LifeStage[]
/** A stage that nobody knows shows as it was written. */
export const stageText = (stage: string) => lookUp(lifeStages, stage)?.name ?? stage

/**
 * The keys go to the server in `dataToMigrate`, so renaming one changes the request.
 */
export const migrationDataTypes = {
  schedule: { name: '课程表/日程', icon: '📅', description: '每周课程和固定安排' },
  tasks: { name: '任务', icon: '✅', description: '待办事项和任务列表' },
  goals: { name: '目标', icon: '🎯', description: '长期目标和里程碑' },
  diary: { name: '日记', icon: '📔', description: '日记记录和心情' },
  memos: { name: '备忘录', icon: '📝', description: '想法、灵感和清单' },
} as const

const transitionTypes = {
  GRADUATION: '毕业',
  CAREER_CHANGE: '职业转换',
  MARRIAGE: '结婚',
  PARENTING: '育儿',
  MANUAL: '手动转换',
}
/**
 * 'MARRIAGE' gives '结婚'; a type without an entry comes back as it is.
 */
export const transitionText = (type: string) => lookUp(transitionTypes, type) ?? type

export const lifeStageTexts = limitTexts('lifeStageProfile', {
  profileName: { name: '档案名称', longest: 20 },
  profileDescription: { name: '档案描述', longest: 100 },
})

/** A stage of life with the modules that suit it. */
export interface LifeStageProfile {
  /** '' as long as there is no profile. */
  id: Id
  /**
   * A plain string and not a `LifeStage`, because a record may hold a stage that isn't in
   * `lifeStages`.
   */
  lifeStage: string
  profileName: string
  profileDescription: string
  isPrimary: boolean
  /** Codes of `featureModules`. */
  enabledModules: string[]
  moduleSettings: Fields
  startDate: Day
  archiveDate: Day
  createTime: DateTime
}

/**
 * A missing `isPrimary` means false here, unlike in `normalizeWizard`, where it means true.
 */
export function normalizeProfile(value?: unknown): LifeStageProfile {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    lifeStage: textOf(record.lifeStage),
    profileName: textOf(record.profileName),
    profileDescription: textOf(record.profileDescription),
    isPrimary: Boolean(record.isPrimary),
    enabledModules: parseList(record.enabledModules),
    moduleSettings: fieldsOf(record.moduleSettings),
    startDate: toDateString(record.startDate),
    archiveDate: toDateString(record.archiveDate),
    createTime: toDateTimeString(record.createTime),
  })
}

/** A module as the server recommends or offers it for a stage. */
export interface LifeStageModule {
  code: string
  name: string
  icon: string
}
export function normalizeModule(value?: unknown): LifeStageModule {
  const record = fieldsOf(value)
  return cleaned(record, { code: textOf(record.code), name: textOf(record.name), icon: textOf(record.icon) })
}

/** A change from one stage to another. */
export interface LifeStageTransition {
  id: Id
  fromStage: string
  toStage: string
  transitionType: string
  createTime: DateTime
}

export function normalizeTransition(value?: unknown): LifeStageTransition {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    fromStage: textOf(record.fromStage),
    toStage: textOf(record.toStage),
    transitionType: textOf(record.transitionType),
    createTime: toDateTimeString(record.createTime),
  })
}

/**
 * Sorts a copy, since `sort` would reorder the caller's list. Comparing `b` with `a` puts the
 * later time first, and as the sort is stable, equal times keep their order: 2, 3 and 2 January
 * come out as the places 1, 0, 2.
 */
export const newestFirst = (transitions: readonly LifeStageTransition[]) =>
  [...transitions].sort((a, b) => compareTexts(b.createTime, a.createTime))

/** Of the wizard that leads from one stage to the next. */
export const wizardStepCount = 5

/** The draft of a transition: what its wizard has been told so far. */
export interface LifeStageWizard {
  /** '' as long as the server has no draft. */
  transitionId: Id
  fromStage: string
  toStage: string
  transitionType: string
  /** 0 to `totalSteps`. */
  currentStep: number
  /**
   * Comes from `wizardStepCount`, whatever the record says.
   */
  totalSteps: number
  profileName: string
  profileDescription: string
  /**
   * True unless the record holds exactly `false`.
   */
  isPrimary: boolean
  selectedModules: string[]
  moduleConfigs: Fields
  /**
   * Sent beside `dataToMigrate`, which keeps its codes even when this is false.
   */
  migrateData: boolean
  /** Codes of `migrationDataTypes`. */
  dataToMigrate: string[]
  /**
   * Not among the `wizardChoices`, so it is read from a draft but isn't part of the request.
   */
  skippedModules: string[]
  /**
   * Like `isPrimary`, true unless the record holds exactly `false`: a draft that doesn't mention
   * it archives the current profile.
   */
  archiveCurrentProfile: boolean
  isCompleted: boolean
  /**
   * Taken from the record's `createTime` where it has no `startTime`.
   */
  startTime: DateTime
  updateTime: DateTime
}

/** The server calls some of it otherwise. */
export function normalizeWizard(value?: unknown): LifeStageWizard {
  // Where a field has two names, the first one counts unless it is null or missing. `wizardStep:
  // 3` becomes `currentStep` 3, and because `??` decides and not `||`, a `wizardStep` of 0 also
  // wins over a `currentStep` beside it.
  const record = fieldsOf(value)
  return {
    transitionId: idOf(record.transitionId ?? record.id),
    fromStage: textOf(record.fromStage),
    toStage: textOf(record.toStage),
    transitionType: textOf(record.transitionType),
    currentStep: toNumber(record.wizardStep ?? record.currentStep),
    totalSteps: wizardStepCount,
    profileName: textOf(record.newProfileName ?? record.profileName),
    profileDescription: textOf(record.newProfileDescription ?? record.profileDescription),
    isPrimary: record.isPrimary !== false,
    selectedModules: parseList(record.selectedModules),
    moduleConfigs: fieldsOf(record.moduleConfigs),
    migrateData: Boolean(record.migrateData),
    dataToMigrate: parseList(record.dataToMigrate),
    skippedModules: parseList(record.skippedModules),
    archiveCurrentProfile: record.archiveCurrentProfile !== false,
    isCompleted: Boolean(record.isCompleted),
    startTime: toDateTimeString(record.startTime ?? record.createTime),
    updateTime: toDateTimeString(record.updateTime),
  }
}

/** What the wizard's page changes; the rest is the server's. */
export const wizardChoices = ({
  currentStep,
  toStage,
  profileName,
  profileDescription,
  isPrimary,
  selectedModules,
  migrateData,
  dataToMigrate,
  archiveCurrentProfile,
}: LifeStageWizard) => ({
  currentStep,
  toStage,
  profileName,
  profileDescription,
  isPrimary,
  selectedModules,
  migrateData,
  dataToMigrate,
  archiveCurrentProfile,
})

/** What the server is sent to carry out a draft. */
export function buildTransitionRequest(wizard: LifeStageWizard) {
  // Takes out the step, which the request doesn't carry, and the two texts that get other names in
  // it. The rest passes through as `choices`, so a field added to `wizardChoices` is sent as well.
  const { currentStep: _, profileName, profileDescription, ...choices } = wizardChoices(wizard)
  // These last three values are the same for every request. A `transitionType` in the draft has no
  // effect on them, as it isn't among the choices.
  return {
    ...choices,
    newProfileName: profileName,
    newProfileDescription: profileDescription,
    createNewProfile: true,
    transitionType: 'MANUAL',
    transitionReason: '用户主动转换',
  }
}

/** "3天前", "2周前", "5个月前" */
export const sinceInWords = (time: DateTime, today: Day) =>
  dayInWords(time.slice(0, 10), today, days => {
    // `days` is negative for the past. Down to -6, `undefined` leaves the words to `dayInWords`,
    // as in '6天前'; from -7 on, weeks begin.
    if (days > -7) return undefined
    if (days > -30) return `${Math.floor(-days / 7)}周前`
    // Months count 30 days and years 365, both rounded down: 45 days are '1个月前', 364 days '12个月前'
    // and 365 days '1年前'.
    return days > -365 ? `${Math.floor(-days / 30)}个月前` : `${Math.floor(-days / 365)}年前`
  }) || '-'

/*
 * Keeps two kinds of records: the profiles of a user's stages of life, and the transitions between
 * them, each either an open wizard draft or a completed change. The wizard route saves into the
 * draft step by step. The transition route takes the profile in use, archives it if wanted, begins
 * the new one, drops the draft and writes a completed transition. Which profile is in use isn't
 * stored; it follows from archiveDate, isPrimary and id.
 */
import { featureModules, type ModuleCode } from '#core/feature-modules'
import { type LifeStage, lifeStageTexts, migrationDataTypes, stageCodes, wizardStepCount } from '#core/lifestage'
import { sql } from '../database'
import { anything, day, flag, id, limited, list, oneOf, text, within } from '../fields'
import type { Row } from '../kinds'
import type { Owner } from '../owner'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'
import { modules } from './onboarding'

const stage = oneOf(...stageCodes).named('人生阶段')
/**
 * Empty stands for no stage: that of a draft which hasn't chosen one yet, or the origin of a
 * user's first transition.
 */
const noStage = oneOf('', ...stageCodes).named('人生阶段')
const texts = {
  profileName: limited(lifeStageTexts.profileName),
  profileDescription: limited(lifeStageTexts.profileDescription),
}
const settings = anything(10_000).or({}).named('模块配置')

const profiles = records(
  'lifeStageProfile',
  {
    lifeStage: noStage,
    ...texts,
    isPrimary: flag,
    enabledModules: modules,
    moduleSettings: settings,
    startDate: day,
    archiveDate: day,
  },
  { backup: '人生阶段', most: 1000 },
)

/**
 * Shared by the stored transition and the body of the request that makes one, so that both have
 * the same limits and defaults. If nothing is said, the new profile becomes primary and the one in
 * use is archived.
 */
const choices = {
  transitionType: text(30),
  isPrimary: flag.or(true),
  selectedModules: modules,
  migrateData: flag,
  dataToMigrate: list(text(30), Object.keys(migrationDataTypes).length).named('数据类型'),
  archiveCurrentProfile: flag.or(true),
}
/**
 * Drafts and completed transitions have the same fields. That is why toStage may be empty here,
 * while the route that completes a transition requires it.
 */
const fields = {
  fromStage: noStage.locked,
  toStage: noStage,
  ...texts,
  ...choices,
  transitionReason: text(200),
  currentStep: within(0, wizardStepCount).named('步骤'),
  moduleConfigs: settings,
  skippedModules: modules,
  isCompleted: flag,
}
/** Changes from one stage to another. The one that isn't completed is a draft, and a user has one at most. */
const transitions = records('lifeStageTransition', fields, { backup: '人生阶段转换', most: 1000 })

/** Clients know some of it by either of two names. */
const about = (transition: Row<typeof fields>) => ({
  ...transition,
  wizardStep: transition.currentStep,
  newProfileName: transition.profileName,
  newProfileDescription: transition.profileDescription,
})
/**
 * Adds the second names row by row as the caller walks the transitions.
 */
function* find(user: Owner, isCompleted: boolean) {
  for (const transition of transitions.each(user, { isCompleted })) yield about(transition)
}
/**
 * One that is completed, another user's or unknown isn't found, and all of these get the same
 * refusal.
 */
const draftOf = (user: Owner, id: number) =>
  transitions.first(user, { id, isCompleted: false }) ?? refuse('这次转换已经完成或取消了')
const dropDrafts = (user: Owner) => {
  for (const { id } of transitions.find(user, { isCompleted: false })) transitions.remove(user, id)
}

/** The profile in use. */
const current = (user: Owner) =>
  profiles.find(user, { archiveDate: null }, { order: sql`isPrimary DESC, id DESC`, limit: 1 })[0]
const primary = (user: Owner) => profiles.first(user, { isPrimary: true })

/**
 * The primary mark goes along with it, since the lookup of the primary profile doesn't ask whether
 * that one is archived.
 */
const archive = (user: Owner, id: number, archiveDate = user.today) =>
  profiles.update(user, id, { archiveDate, isPrimary: false })

/** A user has one primary profile at most. */
function begin(user: Owner, profile: Parameters<typeof profiles.create>[1]) {
  // Looked up before the new profile is created; afterwards there would be two with the mark. A
  // profile that isn't to be primary leaves the former one alone.
  const former = profile.isPrimary && primary(user)
  if (former) profiles.update(user, former.id, { isPrimary: false })
  // A startDate that comes with the profile replaces today.
  return profiles.get(user, profiles.create(user, { startDate: user.today, ...profile }))
}

const recommended: Record<LifeStage, ModuleCode[]> = {
  STUDENT: ['schedule', 'todo', 'memo'],
  PROFESSIONAL: ['todo', 'schedule', 'goal'],
  COUPLE: ['countdown', 'goal', 'account'],
  PARENT: ['diary', 'schedule', 'countdown'],
}
/**
 * Turns the codes into full module entries, in the order of the table above rather than that of
 * featureModules.
 */
const recommendedFor = (stage: LifeStage) =>
  recommended[stage].map(code => featureModules.find(module => module.code === code))
const ofStage = { lifeStage: stage.required }

export default routes('/tallora/lifestage', {
  'GET /profile': { run: ({ user }) => current(user) },
  'GET /profile/primary': { run: ({ user }) => primary(user) },
  'GET /profile/list': { run: ({ user }) => profiles.each(user) },
  'POST /profile/create': { body: profiles.sent, run: ({ user, body }) => begin(user, body) },
  'PUT /profile/archive': {
    query: { profileId: id, archiveDate: day },
    // A default parameter applies to undefined but not to null. Without the conversion, a null
    // date would be written and the profile would stay unarchived.
    run: ({ user, query }) => !!archive(user, query.profileId, query.archiveDate ?? undefined),
  },

  'GET /transition/history': { run: ({ user }) => find(user, true) },
  'GET /transition/incomplete': { run: ({ user }) => find(user, false) },
  'GET /transition/:id': { query: { id }, run: ({ user, query }) => about(draftOf(user, query.id)) },
  'POST /transition/:id/cancel': {
    query: { id },
    run: ({ user, query }) => transitions.remove(user, draftOf(user, query.id).id),
  },
  'POST /wizard': {
    body: transitions.sent,
    // The flag is taken out of what is saved. Were it stored, the next save wouldn't find the
    // draft, and a wizard could write history without a profile having begun.
    run: ({ user, body: { isCompleted = false, ...draft } }) => {
      const known = transitions.first(user, { isCompleted: false })?.id
      // Only the first save creates a row, with the stage that the user is in at that moment.
      // Later ones update it, which keeps the user to one draft and keeps fields that a save
      // leaves out.
      const id = known ?? transitions.create(user, { fromStage: current(user)?.lifeStage ?? '' })
      transitions.device.update(user, id, draft)
      // Read before the row may be removed, as the answer still needs it.
      const saved = about(transitions.get(user, id))
      // Ending the wizard just drops its draft. The completed transition is written by the route
      // below.
      if (isCompleted) transitions.remove(user, id)
      return { ...saved, isCompleted }
    },
  },
  /** What the user has belongs to him, not to a profile: nothing has to be moved. */
  'POST /transition': {
    body: {
      ...choices,
      toStage: stage.required,
      transitionReason: fields.transitionReason,
      newProfileName: texts.profileName,
      newProfileDescription: texts.profileDescription,
    },
    run: ({ user, body: { newProfileName: profileName, newProfileDescription: profileDescription, ...chosen } }) => {
      // Has to be read before anything changes: once the new profile has begun, it may itself be
      // the one in use, and the former stage would be lost.
      const former = current(user)
      if (former && chosen.archiveCurrentProfile) archive(user, former.id)
      const { toStage: lifeStage, isPrimary, selectedModules: enabledModules } = chosen
      // If the former profile wasn't archived, it stays open, but loses its primary mark when the
      // new one is primary.
      begin(user, { lifeStage, profileName, profileDescription, isPrimary, enabledModules })
      dropDrafts(user)
      // Taken from the profile in use now, not from the draft, which may have been started in
      // another stage.
      const fromStage = former?.lifeStage ?? ''
      const made = { ...chosen, profileName, profileDescription, fromStage, isCompleted: true }
      return about(transitions.get(user, transitions.create(user, made)))
    },
  },

  'GET /modules/recommended': { query: ofStage, run: ({ query }) => recommendedFor(query.lifeStage) },
  'GET /modules/available': { query: ofStage, run: () => featureModules },
  'PUT /modules/config': {
    body: profiles.sent,
    run: ({ user, body: { enabledModules, moduleSettings } }) => {
      // The client doesn't choose the profile; the settings go to the one in use, and without one
      // there is nothing to configure.
      const { id } = current(user) ?? refuse('还没有人生档案')
      // Passes on just what was sent, so settings alone leave the modules as they are. An empty
      // list of modules counts as sent and switches them all off.
      return profiles.update(user, id, {
        ...(enabledModules && { enabledModules }),
        ...(moduleSettings !== undefined && { moduleSettings }),
      })
    },
  },
  'GET /template': {
    query: ofStage,
    run: ({ query }) => ({ ...query, modules: recommendedFor(query.lifeStage) }),
  },
})

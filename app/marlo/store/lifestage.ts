/*
 * Holds the current life stage profile, the other profiles, past transitions and what the server
 * offers for each stage, and takes in the draft of the next transition. Loads replace a value only
 * after a successful answer, so a failure leaves what was there. The current profile goes through
 * `seldom`, which spares repeated calls; successful writes and an initiated transition call
 * `forget`, so that the next load asks the server again. The lookups by stage are cached until
 * they are cleared.
 */
import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import {
  type LifeStageProfile,
  type LifeStageTransition,
  newestFirst,
  normalizeModule,
  normalizeProfile,
  normalizeTransition,
  normalizeWizard,
  stageText,
} from '#core/lifestage'
import { type Envelope, type Fields, type Id, isOk, rowsOf, sameId } from '#core/value'
import { LifeStageApi } from '@/marlo/api/tallora/lifestage'
import type { CallOptions } from '@/marlo/request'
import { recordFrom, rowsFrom } from './answers'
import { guideCalls, seldom } from './guide'
import { transitionDraft } from './lifestage-draft'

/** The user's stage of life with the modules that suit it, and his way from one stage to the next. */
export const useLifeStageStore = defineStore('lifestage', () => {
  const currentProfile = shallowRef(normalizeProfile())
  const profiles = shallowRef<LifeStageProfile[]>([])
  const transitionHistory = shallowRef<LifeStageTransition[]>([])
  // Made once, so the calls from here carry the user who was known when the store was set up.
  const options = guideCalls()

  const { isLoading, lastFetchTime, fetch, forget } = seldom(async () => {
    const reply = await LifeStageApi.getCurrentProfile(options)
    // A good reply without a profile counts too: it replaces the old one with what
    // `normalizeProfile` makes of no data. `fetchPrimaryProfile` differs and keeps the old one
    // then.
    if (isOk(reply)) currentProfile.value = normalizeProfile(reply.data)
    return isOk(reply)
  })
  // Once a transition has made a new profile, the one held here is out of date; through `forget`
  // the draft lets the next `fetch` load within the five seconds, too.
  const draft = transitionDraft(forget)

  // Gives the last known profile even when the load failed; whether it did can't be told from the
  // result.
  async function fetchCurrentProfile() {
    await fetch()
    return currentProfile.value
  }
  async function fetchPrimaryProfile() {
    const record = await recordFrom(LifeStageApi.getPrimaryProfile(options))
    if (record) currentProfile.value = normalizeProfile(record)
    return record && currentProfile.value
  }
  async function fetchUserProfiles() {
    const rows = await rowsFrom(LifeStageApi.getUserProfiles(options))
    if (rows) profiles.value = rows.map(normalizeProfile)
    // After a failure the caller gets an empty array, while `profiles` keeps the rows from before.
    return rows ? profiles.value : []
  }
  /** Another profile may be in use after a write. */
  async function write(call: Promise<Envelope | false>) {
    if (!isOk(await call)) return false
    // Must come before `fetch`: with a profile loaded two seconds ago, `fetch` would hand back
    // that earlier load and the write wouldn't show.
    forget()
    await Promise.all([fetch(), fetchUserProfiles()])
    // Speaks of the write alone; it is `true` even if loading afresh failed.
    return true
  }
  // Sends nothing: it chooses among `profiles`, which must have been fetched before, and answers
  // `false` for an id that isn't there.
  function switchProfile(profileId: Id) {
    const found = profiles.value.find(({ id }) => sameId(id, profileId))
    if (found) currentProfile.value = found
    return found !== undefined
  }
  async function updateModuleConfig(config: Fields) {
    const saved = await recordFrom(LifeStageApi.updateModuleConfig(config, options))
    // Laid over the current profile, so fields that the answer leaves out keep their values.
    if (saved) currentProfile.value = normalizeProfile({ ...currentProfile.value, ...saved })
    return saved !== null
  }

  async function fetchTransitionHistory() {
    const rows = await rowsFrom(LifeStageApi.getTransitionHistory(options))
    if (rows) transitionHistory.value = rows.map(normalizeTransition)
    // An empty history is `[]` and thus truthy, so `openProfile` takes it for a success; only a
    // failed call makes this falsy.
    return rows && transitionHistory.value
  }
  /** For their pages; both answer `false` when the server couldn't be asked. */
  const openProfile = async () => (await Promise.all([fetch(), fetchTransitionHistory()])).every(Boolean)
  const openWizard = async () => (await Promise.all([fetch(), draft.fetchIncompleteTransitions()])).every(Boolean)

  /** What the server says of a stage is asked once. */
  function ofStage<T>(
    call: (stage: string, options: CallOptions) => Promise<Envelope | false>,
    clean: (data: unknown) => T,
  ) {
    const cache = shallowRef<Record<string, T>>({})
    async function get(stage: string) {
      // An empty stage or one in the cache stops before the call. A failure leaves no entry, so
      // the next one to ask tries again.
      const reply = stage && !cache.value[stage] && (await call(stage, options))
      // A new object each time, since a `shallowRef` notices only that its value was replaced. An
      // empty module list is truthy and is kept like any other.
      if (isOk(reply) && reply.data) cache.value = { ...cache.value, [stage]: clean(reply.data) }
      return cache.value[stage]
    }
    return { cache, get }
  }
  const modulesIn = (data: unknown) => rowsOf(data).map(normalizeModule)
  const recommended = ofStage(LifeStageApi.getRecommendedModules, modulesIn)
  const available = ofStage(LifeStageApi.getAvailableModules, modulesIn)
  // Kept just as the server sent it, unlike the modules, which are normalized row by row.
  const templates = ofStage(LifeStageApi.getLifeStageTemplate, template => template)
  function clearCache() {
    for (const { cache } of [recommended, available]) cache.value = {}
    templates.cache.value = {}
  }

  function resetToDefault() {
    currentProfile.value = normalizeProfile()
    profiles.value = []
    transitionHistory.value = []
    draft.wizardProgress.value = normalizeWizard()
    // Without this, a `fetch` within five seconds of the last load would skip the server and leave
    // the default profile standing.
    forget()
    clearCache()
  }

  const isStage = (stage: string) => computed(() => currentProfile.value.lifeStage === stage)
  // The draft's refs and functions are spread in first, so the wizard's page finds them on this
  // store; a name repeated below would replace the draft's.
  return {
    ...draft,
    currentProfile,
    profiles,
    transitionHistory,
    recommendedModulesCache: recommended.cache,
    availableModulesCache: available.cache,
    templateCache: templates.cache,
    isLoading,
    lastFetchTime,
    lifeStageText: computed(() => stageText(currentProfile.value.lifeStage)),
    isStudent: isStage('STUDENT'),
    isProfessional: isStage('PROFESSIONAL'),
    isCouple: isStage('COUPLE'),
    isParent: isStage('PARENT'),
    hasActiveProfile: computed(() => currentProfile.value.id !== ''),
    enabledModules: computed(() => currentProfile.value.enabledModules),
    // Reads the profile on each call, so a template that uses it follows a switch of profile.
    isModuleEnabled: (code: string) => currentProfile.value.enabledModules.includes(code),
    sortedTransitionHistory: computed(() => newestFirst(transitionHistory.value)),
    hasTransitionHistory: computed(() => transitionHistory.value.length > 0),
    fetchCurrentProfile,
    fetchPrimaryProfile,
    fetchUserProfiles,
    createProfile: (profile: Fields) => write(LifeStageApi.createProfile(profile, options)),
    archiveProfile: (profileId: Id, archiveDate: string) =>
      write(LifeStageApi.archiveProfile(profileId, archiveDate, options)),
    switchProfile,
    updateModuleConfig,
    fetchTransitionHistory,
    openProfile,
    openWizard,
    getRecommendedModules: recommended.get,
    getAvailableModules: available.get,
    getLifeStageTemplate: templates.get,
    clearCache,
    resetToDefault,
  }
})

export default useLifeStageStore

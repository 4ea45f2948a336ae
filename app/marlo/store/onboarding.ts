/*
 * Follows a user through the first-run guide and keeps what was chosen there, along with feature
 * usage and the tips already given. Progress starts from the device's copy, is replaced or merged
 * when the server answers, and is written back to the device at each change. Reads and writes of
 * progress share one queue, `inTurn`; usage and tips go outside it and have caches of their own.
 * The wizard's step, module and level actions change only the local progress, and `updateProgress`
 * is what sends it.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import {
  complexityLevel,
  complexityText,
  isOnboardingDone,
  normalizeOnboarding,
  type Onboarding,
  stepAfter,
  stepBefore,
} from '#core/onboarding'
import { type Fields, fieldsOf, isOk, textOf, toggled } from '#core/value'
import { OnboardingApi } from '@/marlo/api/tallora/onboarding'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { recordFrom, rowsFrom } from './answers'
import { guideCalls, layAnswer, seldom } from './guide'
import { getStorageSync, setStorageSync } from './storage'

const copyKey = 'tallora-onboarding-store'

/** The signed-in user's first-run guidance, as the server keeps it. */
export const useOnboardingStore = defineStore('onboarding', () => {
  // Until the server has answered, pages work with the copy from the last run. The ref is shallow,
  // so only a new object updates them and sets off the watcher that saves it.
  const progress = shallowRef(normalizeOnboarding(getStorageSync(copyKey)))
  // what was chosen arranges the apps tab, which doesn't wait for an answer
  watch(progress, now => {
    try {
      setStorageSync(copyKey, now)
    } catch {} // a full device does without the copy
  })
  /** The guide is finished, as far as this run of the app knows. */
  const hasShownWizard = ref(false)
  // By feature code, with the server's latest record for each.
  const featureUsageCache = ref<Record<string, Fields>>({})
  /** The tips that were given: each comes once. */
  const tipCache = ref<Record<string, Fields>>({})

  const options = guideCalls()
  const quietly = { silent: true, owner: options.owner }
  /** What was chosen last is what the server keeps. */
  const inTurn = callsInTurn()

  // Makes a new object on purpose: a field written in place would neither show nor be saved.
  const change = (part: Partial<Onboarding>) => void (progress.value = { ...progress.value, ...part })
  const isOnboardingCompleted = computed(() => isOnboardingDone(progress.value))
  const markWizardShown = () => void (hasShownWizard.value = true)

  const { isLoading, lastFetchTime, fetch, forget } = seldom(async () => {
    // Takes its turn with the writes, so that reading doesn't run across a choice that is still
    // being sent.
    const reply = await inTurn(() => OnboardingApi.getProgress({ ...options, isKept: true }))
    if (!isOk(reply)) return false
    progress.value = normalizeOnboarding(reply.data)
    // A guide that the server knows as done counts as shown in this run as well. The reverse
    // doesn't hold: an unfinished one leaves the flag as it is.
    if (isOnboardingCompleted.value) markWizardShown()
    return true
  })
  // Gives the progress whether or not the fetch succeeded, so a failure can't be told from the
  // result; `openProgress` tells it.
  async function fetchProgress() {
    await fetch()
    return progress.value
  }
  function updateProgress(sent: Partial<Onboarding>) {
    // Taken at the call, before waiting for a turn, while `now` is read when the answer is there.
    // A module toggled in between is in `now` but not in `before`, which lets `layAnswer` tell it
    // from what was sent.
    const before = progress.value
    return inTurn(async () => {
      const saved = await recordFrom(OnboardingApi.updateProgress({ ...sent }, options))
      // Nothing of what was sent is shown before this point, and a failed call leaves the progress
      // alone.
      if (saved) progress.value = layAnswer(normalizeOnboarding(saved), { before, now: progress.value, sent })
      return saved !== null
    })
  }
  async function skipOnboarding() {
    if (!isOk(await inTurn(() => OnboardingApi.skipOnboarding(options)))) return false
    // The answer's own record isn't used here; the two fields are set by hand once the server has
    // agreed.
    change({ skipped: true, completionPercentage: 100 })
    markWizardShown()
    return true
  }
  async function resetOnboarding() {
    const reply = await inTurn(() => OnboardingApi.resetOnboarding(options))
    if (!isOk(reply)) return false
    // Here the server's record replaces the progress whole, without merging. The caches of usage
    // and tips stay.
    progress.value = normalizeOnboarding(reply.data)
    // Lets the guide be shown again in this run.
    hasShownWizard.value = false
    return true
  }

  // A record without a feature code has no key and is dropped; one with a known code replaces the
  // older record.
  const keepUsage = (usage: unknown) => {
    const { featureCode } = fieldsOf(usage)
    if (featureCode) featureUsageCache.value[textOf(featureCode)] = fieldsOf(usage)
  }
  async function trackFeatureAccess(featureCode: string) {
    // An empty code sends no request.
    const reply = featureCode && (await OnboardingApi.trackFeatureAccess(featureCode, quietly))
    if (isOk(reply)) keepUsage(reply.data)
  }
  async function getFeatureUsage(featureCode: string) {
    const known = featureUsageCache.value[featureCode]
    // A known record is returned without asking the server. An empty code gives `null`, also
    // without a request.
    if (known || !featureCode) return known ?? null
    const reply = await OnboardingApi.getFeatureUsage(featureCode, quietly)
    if (isOk(reply)) keepUsage(reply.data)
    // Read from the cache, not from the reply, so a failed call gives `null`. Nothing is kept of
    // the failure, and the next call asks again.
    return featureUsageCache.value[featureCode] ?? null
  }
  async function getAllFeatureUsage() {
    // A failed call looks like an empty list to the caller and leaves the cache as it was.
    const usages = (await rowsFrom(OnboardingApi.getAllFeatureUsage(quietly))) ?? []
    usages.forEach(keepUsage)
    return usages
  }
  async function markFeatureAsDiscovered(featureCode: string) {
    const reply = featureCode && (await OnboardingApi.markFeatureAsDiscovered(featureCode, quietly))
    if (!isOk(reply)) return false
    const known = featureUsageCache.value[featureCode]
    // Only a record that is already here is changed. For an unknown feature no partial record is
    // made up, since `getFeatureUsage` would then return it instead of asking.
    if (known) keepUsage({ ...known, isDiscovered: true })
    return true
  }
  const getUndiscoveredFeatures = async () => (await rowsFrom(OnboardingApi.getUndiscoveredFeatures(quietly))) ?? []
  /** The tip of a feature, for whoever hasn't had it yet. */
  async function getOnboardingTip(featureCode: string, triggerType = 'FIRST_ACCESS') {
    // The same feature can have one tip for each trigger: 'habit' gives the key
    // 'habit_FIRST_ACCESS' by default.
    const key = `${featureCode}_${triggerType}`
    if (tipCache.value[key]) return null
    const tip = await recordFrom(OnboardingApi.getOnboardingTip(featureCode, triggerType, quietly))
    // Only a tip that came is noted. After a failure or an empty answer the next call asks again,
    // whereas a second call after a tip gives `null`.
    if (tip) tipCache.value[key] = tip
    return tip
  }

  // Afterwards tips that were already given can come once more.
  function clearCache() {
    featureUsageCache.value = {}
    tipCache.value = {}
  }
  // Sends nothing, so the server's progress stays. The watcher does see the new object and writes
  // the default state over the device's copy.
  function resetToDefault() {
    progress.value = normalizeOnboarding()
    hasShownWizard.value = false
    clearCache()
    isLoading.value = false
    forget()
  }

  return {
    progress,
    hasShownWizard,
    featureUsageCache,
    tipCache,
    isLoading,
    lastFetchTime,
    complexityLevelText: computed(() => complexityText(progress.value.complexityLevel)),
    isSimpleMode: computed(() => progress.value.complexityLevel === complexityLevel.simple),
    isStandardMode: computed(() => progress.value.complexityLevel === complexityLevel.standard),
    isAdvancedMode: computed(() => progress.value.complexityLevel === complexityLevel.advanced),
    isOnboardingCompleted,
    /** The server has told that the guide waits: it was neither begun nor closed. */
    isWaiting: computed(
      () => progress.value.userId !== '' && progress.value.currentStep === 'welcome' && !isOnboardingCompleted.value,
    ),
    isSkipped: computed(() => progress.value.skipped),
    enabledModules: computed(() => progress.value.selectedModules),
    // Reads the progress at each call, so a template that uses it follows later changes.
    isModuleEnabled: (code: string) => progress.value.selectedModules.includes(code),
    nextStep: computed(() => stepAfter(progress.value.currentStep)),
    prevStep: computed(() => stepBefore(progress.value.currentStep)),
    hasPrevStep: computed(() => progress.value.currentStep !== 'welcome'),
    hasNextStep: computed(() => progress.value.currentStep !== 'complete'),
    /** For the guide's page: answers `false` when the progress could not be had. */
    openProgress: fetch,
    fetchProgress,
    updateProgress,
    skipOnboarding,
    resetOnboarding,
    trackFeatureAccess,
    getFeatureUsage,
    getAllFeatureUsage,
    getOnboardingTip,
    markFeatureAsDiscovered,
    getUndiscoveredFeatures,
    // Moves only here, without a request; the same goes for the three actions below.
    nextWizardStep: () => change({ currentStep: stepAfter(progress.value.currentStep) }),
    prevWizardStep: () => change({ currentStep: stepBefore(progress.value.currentStep) }),
    // A chosen module is taken out and another put in, as a new list.
    toggleModule: (code: string) => change({ selectedModules: toggled(progress.value.selectedModules, code) }),
    setComplexityLevel(level: number) {
      // A number that isn't one of the known levels is ignored, and the earlier level stays.
      if (Object.values<number>(complexityLevel).includes(level)) change({ complexityLevel: level })
    },
    markWizardShown,
    clearCache,
    resetToDefault,
    $reset: resetToDefault,
  }
})

export default useOnboardingStore

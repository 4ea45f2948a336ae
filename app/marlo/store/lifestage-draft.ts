import { computed, ref, shallowRef } from 'vue'
import { type LifeStageWizard, normalizeTransition, normalizeWizard, wizardChoices } from '#core/lifestage'
import { changedFields, type Fields, fieldsOf, type Id, isEqual, isOk, percentOf, toggled } from '#core/value'
import { LifeStageApi } from '@/marlo/api/tallora/lifestage'
import { callsInTurn } from '@/marlo/helper/in-turn'
import { recordFrom, rowsFrom } from './answers'
import { guideCalls, layAnswer } from './guide'
import { ofKind } from './kind-of-record'

/** The way from one stage of life to the next, as far as it was thought out; the wizard's page writes into it. */
export function transitionDraft(stageChanged: () => unknown) {
  const wizardProgress = ref(normalizeWizard())
  /** What the server holds of it, as far as that is known: only what differs is sent, another device may write the rest. */
  const toldProgress = shallowRef<Partial<LifeStageWizard>>(normalizeWizard())
  /** As the server has it, with the texts that gave way there: by its mark the way to them is found. */
  const savedDraft = shallowRef<object>()
  const keepSaved = (draft: unknown) => {
    savedDraft.value = ofKind('lifeStageTransition', { ...fieldsOf(draft) })
  }
  function take(draft: unknown) {
    keepSaved(draft)
    toldProgress.value = normalizeWizard(draft)
    wizardProgress.value = normalizeWizard(draft)
  }
  const options = guideCalls()
  /** What was chosen last is what the server keeps. */
  const inTurn = callsInTurn()

  const hasIncompleteWizard = computed(
    () => wizardProgress.value.transitionId !== '' && !wizardProgress.value.isCompleted,
  )

  /** Nothing, when the server couldn't be asked. What was written meanwhile stays. */
  function fetchIncompleteTransitions() {
    const before = wizardChoices(wizardProgress.value)
    return inTurn(async () => {
      const drafts = await rowsFrom(LifeStageApi.getIncompleteTransitions(options))
      if (drafts && isEqual(before, wizardChoices(wizardProgress.value))) take(drafts[0])
      return drafts
    })
  }
  const resumeTransition = (transitionId: Id) =>
    inTurn(async () => {
      const draft = await recordFrom(LifeStageApi.resumeTransition(transitionId, options))
      if (draft) take(draft)
      return draft
    })
  function saveWizardProgress(sent: Partial<LifeStageWizard>) {
    const before = { ...wizardProgress.value }
    const changes = changedFields(toldProgress.value, sent)
    // until it has answered, nobody knows what it has of these
    const unknown = Object.fromEntries(Object.keys(changes).map(name => [name, undefined]))
    const former = Object.fromEntries(Object.entries(toldProgress.value).filter(([name]) => name in changes))
    const told = (toldProgress.value = { ...toldProgress.value, ...unknown })
    return inTurn(async () => {
      if (wizardProgress.value.isCompleted) return false // it would make a draft anew
      const saved = await recordFrom(LifeStageApi.saveWizardProgress({ ...changes, before: former }, options))
      if (saved) wizardProgress.value = layAnswer(normalizeWizard(saved), { before, now: wizardProgress.value, sent })
      if (saved) keepSaved(saved)
      if (saved && toldProgress.value === told) toldProgress.value = normalizeWizard(saved)
      return saved !== null
    })
  }

  /** What was chosen stays on screen while the page says goodbye; the next opening begins anew. */
  const endingDraft = <Result>(call: () => Promise<Result>) =>
    inTurn(async () => {
      const result = await call()
      if (result) wizardProgress.value = { ...wizardProgress.value, transitionId: '', isCompleted: true }
      return result
    })
  const completeWizard = (changes: Partial<LifeStageWizard>) =>
    endingDraft(async () => isOk(await LifeStageApi.completeWizard({ ...changes }, options)))
  /** The draft at hand, if no other is named; where there is none, the server needn't be asked. */
  const cancelTransition = (transitionId?: Id) =>
    endingDraft(async () => {
      const id = transitionId ?? wizardProgress.value.transitionId
      return !id || isOk(await LifeStageApi.cancelTransition(id, options))
    })
  /** Makes the profile of the new stage, and answers the transition to it. */
  const initiateTransition = (request: Fields) =>
    endingDraft(async () => {
      const made = await recordFrom(LifeStageApi.initiateTransition(request, options))
      if (made) stageChanged()
      return made && normalizeTransition(made)
    })

  const change = (part: Partial<LifeStageWizard>) => void Object.assign(wizardProgress.value, part)
  function goToWizardStep(step: number) {
    if (step >= 0 && step <= wizardProgress.value.totalSteps) change({ currentStep: step })
  }

  return {
    wizardProgress,
    toldProgress,
    savedDraft,
    activeWizard: hasIncompleteWizard,
    hasIncompleteWizard,
    wizardCompletionPercentage: computed(() =>
      percentOf(wizardProgress.value.currentStep, wizardProgress.value.totalSteps),
    ),
    fetchIncompleteTransitions,
    resumeTransition,
    saveWizardProgress,
    completeWizard,
    cancelTransition,
    initiateTransition,
    nextWizardStep: () => goToWizardStep(wizardProgress.value.currentStep + 1),
    prevWizardStep: () => goToWizardStep(wizardProgress.value.currentStep - 1),
    goToWizardStep,
    toggleModule: (code: string) => change({ selectedModules: toggled(wizardProgress.value.selectedModules, code) }),
    setMigrateData: (migrateData: boolean) => change({ migrateData }),
  }
}

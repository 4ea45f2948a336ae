import { computed, watch } from 'vue'
import { normalizeWizard, wizardChoices } from '#core/lifestage'
import { changedFields, fieldsOf, sameId } from '#core/value'
import { useLifeStageStore } from '@/marlo/store/lifestage'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora-lifestage-draft'

/** The wizard's draft: the server has it as of the last move, and the device what was typed and chosen since. */
export function useDraft() {
  const store = useLifeStageStore()
  const choices = computed(() => wizardChoices(store.wizardProgress))
  const changes = computed(() => changedFields(store.toldProgress, choices.value))

  async function open() {
    const kept = fieldsOf(getStorageSync(key))
    if (!(await store.openWizard())) return false
    const { transitionId } = store.wizardProgress
    // before the first answer it had no id; an older app kept all choices
    if (!kept.transitionId || sameId(kept.transitionId, transitionId)) {
      const left = fieldsOf(kept.written ?? kept.choices)
      Object.assign(store.wizardProgress, wizardChoices(normalizeWizard({ ...store.wizardProgress, ...left })))
    }
    return true
  }
  watch(changes, () => {
    const { transitionId, isCompleted } = store.wizardProgress
    if (isCompleted) return removeStorageSync(key)
    try {
      setStorageSync(key, { transitionId, written: changes.value })
    } catch {} // a full device does without
  })

  return {
    open,
    /** In its history the user may have brought an earlier text back. */
    async refresh() {
      if (!Object.keys(changes.value).length) await store.fetchIncompleteTransitions()
    },
    move(go: () => void) {
      go()
      void store.saveWizardProgress(choices.value)
    },
  }
}

import { computed, watch } from 'vue'
import { normalizeWizard, wizardChoices } from '#core/lifestage'
import { fieldsOf } from '#core/value'
import { useLifeStageStore } from '@/marlo/store/lifestage'
import { getStorageSync, removeStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora-lifestage-draft'

/** The wizard's draft: the server has it as of the last move, and the device what was typed and chosen since. */
export function useDraft() {
  const store = useLifeStageStore()
  const choices = computed(() => wizardChoices(store.wizardProgress))
  /** Another one after each save, from whatever device. */
  const version = computed(() => `${store.wizardProgress.transitionId} ${store.wizardProgress.updateTime}`)

  async function open() {
    const kept = fieldsOf(getStorageSync(key))
    if (!(await store.openWizard())) return false
    if (store.hasIncompleteWizard && kept.version === version.value)
      Object.assign(store.wizardProgress, wizardChoices(normalizeWizard(kept.choices)))
    return true
  }
  watch([choices, version], () => {
    if (!store.hasIncompleteWizard) return removeStorageSync(key)
    try {
      setStorageSync(key, { version: version.value, choices: choices.value })
    } catch {} // a full device does without
  })

  return {
    open,
    move(go: () => void) {
      go()
      void store.saveWizardProgress(choices.value)
    },
  }
}

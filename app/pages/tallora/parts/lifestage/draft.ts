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
  /** What the last move saved. Its answer may never come: then the server's draft is known by this alone. */
  let sent = ''

  async function open() {
    const kept = fieldsOf(getStorageSync(key))
    if (!(await store.openWizard())) return false
    if (kept.version === version.value || kept.sent === JSON.stringify(choices.value))
      Object.assign(store.wizardProgress, wizardChoices(normalizeWizard(kept.choices)))
    return true
  }
  watch([choices, version], () => {
    if (store.wizardProgress.isCompleted) return removeStorageSync(key)
    try {
      setStorageSync(key, { version: version.value, sent, choices: choices.value })
    } catch {} // a full device does without
  })

  return {
    open,
    move(go: () => void) {
      go()
      sent = JSON.stringify(choices.value)
      void store.saveWizardProgress(choices.value)
    },
  }
}

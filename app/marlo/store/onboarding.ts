import { defineStore } from 'pinia'
import type { Fields } from '#core/value'

const firstProgress = () => ({
  userId: null,
  currentStep: 'welcome',
  completedSteps: [] as string[],
  selectedModules: [] as string[],
  complexityLevel: 1,
  completionPercentage: 0,
  skipped: false,
  completedAt: null,
  createTime: null,
  updateTime: null,
})

/** The signed-in user's first-run guidance, as the server keeps it. */
export const useOnboardingStore = defineStore('onboarding', {
  state: () => ({
    progress: firstProgress(),
    hasShownWizard: false,
    featureUsageCache: {} as Record<string, Fields>,
    tipCache: {} as Record<string, Fields>,
    isLoading: false,
    lastFetchTime: 0,
  }),
  actions: {
    resetToDefault() {
      this.$reset()
    },
  },
})

export default useOnboardingStore

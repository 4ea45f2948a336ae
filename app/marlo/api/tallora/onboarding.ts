import { fields, get, post, productApi, put } from '../table'

export const OnboardingApi = productApi({
  getProgress: get('/tallora/onboarding/progress'),
  updateProgress: put('/tallora/onboarding/progress', { body: fields }),
  trackFeatureAccess: post('/tallora/onboarding/track', { query: ['featureCode'] }),
  getFeatureUsage: get('/tallora/onboarding/feature-usage', { query: ['featureCode'] }),
  getAllFeatureUsage: get('/tallora/onboarding/feature-usage/all'),
  getOnboardingTip: get('/tallora/onboarding/tips', { query: ['featureCode', 'triggerType'] }),
  skipOnboarding: post('/tallora/onboarding/skip', { toast: '已跳过引导' }),
  resetOnboarding: post('/tallora/onboarding/reset', { toast: '引导已重置' }),
  getUndiscoveredFeatures: get('/tallora/onboarding/undiscovered'),
  getMostUsedFeatures: get('/tallora/onboarding/most-used', {
    query: ['limit?'],
    sends: given => ({ limit: 5, ...given }),
  }),
  getRecentlyAccessedFeatures: get('/tallora/onboarding/recent-access', {
    query: ['limit?'],
    sends: given => ({ limit: 5, ...given }),
  }),
  markFeatureAsDiscovered: post('/tallora/onboarding/discover', { query: ['featureCode'] }),
  isOnboardingCompleted: get('/tallora/onboarding/completed'),
})

export default OnboardingApi

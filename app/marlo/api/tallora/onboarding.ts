/*
 * Carries the guide's progress and the record of which features were used or found. Progress is
 * read and written on one route, by GET and PUT. Updating, skipping and resetting all spread in
 * the shared setting below, so changing it changes the three together, while trackFeatureAccess
 * and markFeatureAsDiscovered go without it. The feature calls name their feature by featureCode
 * in the query.
 */
import { fields, get, post, productApi, put } from '../table'

/** What became of it the guide itself shows: nobody is asked about a step when he opens the app next. */
const shown = { outcome: false } as const

export const OnboardingApi = productApi({
  getProgress: get('/tallora/onboarding/progress'),
  updateProgress: put('/tallora/onboarding/progress', { body: fields, ...shown }),
  trackFeatureAccess: post('/tallora/onboarding/track', { query: ['featureCode'] }),
  getFeatureUsage: get('/tallora/onboarding/feature-usage', { query: ['featureCode'] }),
  getAllFeatureUsage: get('/tallora/onboarding/feature-usage/all'),
  getOnboardingTip: get('/tallora/onboarding/tips', { query: ['featureCode', 'triggerType'] }),
  skipOnboarding: post('/tallora/onboarding/skip', { toast: '已跳过引导', ...shown }),
  resetOnboarding: post('/tallora/onboarding/reset', { toast: '引导已重置', ...shown }),
  getUndiscoveredFeatures: get('/tallora/onboarding/undiscovered'),
  getMostUsedFeatures: get('/tallora/onboarding/most-used', {
    query: ['limit?'],
    // The caller's values are spread over the default: {} becomes { limit: 5 }, and { limit: 20 }
    // stays 20.
    sends: given => ({ limit: 5, ...given }),
  }),
  getRecentlyAccessedFeatures: get('/tallora/onboarding/recent-access', {
    query: ['limit?'],
    // This default is separate from the one for the most used features, so the length of either
    // list can be changed alone.
    sends: given => ({ limit: 5, ...given }),
  }),
  markFeatureAsDiscovered: post('/tallora/onboarding/discover', { query: ['featureCode'] }),
  isOnboardingCompleted: get('/tallora/onboarding/completed'),
})

export default OnboardingApi

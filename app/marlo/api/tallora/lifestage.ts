/*
 * Maps life stage profiles, transitions, the wizard and the module lists to their routes. A
 * transition begins with initiateTransition; resumeTransition and cancelTransition then take its
 * id in the path, the first as a plain GET and the second as a POST. Both wizard calls post to one
 * route and differ in the isCompleted they send.
 */
import { fields, get, post, productApi, put } from '../table'

export const LifeStageApi = productApi({
  getCurrentProfile: get('/tallora/lifestage/profile', { loading: true }),
  getPrimaryProfile: get('/tallora/lifestage/profile/primary', { loading: true }),
  getUserProfiles: get('/tallora/lifestage/profile/list', { loading: true }),
  createProfile: post('/tallora/lifestage/profile/create', { body: fields, toast: '生命周期档案已创建' }),
  archiveProfile: put('/tallora/lifestage/profile/archive', {
    query: ['profileId', 'archiveDate'],
    toast: '生命周期档案已归档',
  }),
  initiateTransition: post('/tallora/lifestage/transition', { body: fields, toast: '生命周期转换已发起' }),
  saveWizardProgress: post('/tallora/lifestage/wizard', {
    body: fields,
    // Only the boolean true picks the finished message. A missing isCompleted, false or the string
    // 'true' takes the other branch, so a saved draft is not announced as done.
    toast: sent => (sent.isCompleted === true ? '向导已完成' : ''),
    outcome: false, // there is one draft, however often it is saved
  }),
  completeWizard: post('/tallora/lifestage/wizard', {
    body: fields,
    // The flag comes after the spread, so it wins over the caller's own: { step: 3, isCompleted:
    // false } goes out as { step: 3, isCompleted: true }.
    sends: progress => ({ ...progress, isCompleted: true }),
    toast: '向导已完成',
  }),
  getTransitionHistory: get('/tallora/lifestage/transition/history', { loading: true }),
  getIncompleteTransitions: get('/tallora/lifestage/transition/incomplete', { loading: true }),
  getRecommendedModules: get('/tallora/lifestage/modules/recommended', { query: ['lifeStage'], loading: true }),
  getAvailableModules: get('/tallora/lifestage/modules/available', { query: ['lifeStage'], loading: true }),
  updateModuleConfig: put('/tallora/lifestage/modules/config', { body: fields, toast: '模块配置已更新' }),
  resumeTransition: get('/tallora/lifestage/transition/<id>', { loading: true }),
  cancelTransition: post('/tallora/lifestage/transition/<id>/cancel', { toast: '转换已取消' }),
  getLifeStageTemplate: get('/tallora/lifestage/template', { query: ['lifeStage'], loading: true }),
})

export default LifeStageApi

export { Refusal, refuse } from '#core/refusal'

/**
 * Says both at once, so whoever refuses needn't find out which holds.
 */
export const missing = '记录不存在或已删除'

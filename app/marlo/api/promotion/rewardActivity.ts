import { get } from '../table'

export const RewardActivityApi = {
  getRewardActivity: get('/promotion/reward-activity/get', { query: ['id'] }),
}

export default RewardActivityApi

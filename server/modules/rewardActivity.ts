import { id } from '../fields'
import { routes } from '../routes'
import { runningReward, shownReward } from '../shop/rewards'

export default routes('/promotion/reward-activity', {
  /** No data says that there is none, or that it is over. */
  'GET /get': {
    open: true,
    query: { id },
    run({ house, query }) {
      const reward = runningReward(house, query.id)
      return reward && shownReward(reward)
    },
  },
})

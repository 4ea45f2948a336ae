/*
 * Serves the sign-in routes: an open list of the points for each day, and a member's summary and
 * daily sign-in, both left to `shop/signIns`.
 */
import { type SignInConfig, signInPoints } from '#core/signIn'
import { routes } from '../routes'
import { signIn, signInSummary } from '../shop/signIns'
import { memberOf } from '../valued'

export default routes('/member/sign-in', {
  'GET /config/list': {
    open: true,
    run: () => signInPoints.map((point, i): SignInConfig => ({ day: i + 1, point })),
  },
  'GET /record/get-summary': { run: ({ user, house }) => signInSummary(memberOf(house, user.id)) },
  'POST /record/create': { valued: true, run: ({ user }) => signIn(user) },
})

import { refuse } from '../refusal'
import { routes } from '../routes'

export default routes('/member/social-user', {
  /** Nobody signs in through another service, so nothing can be bound. */
  'DELETE /unbind': { run: () => refuse('这个账号没有绑定第三方登录') },
})

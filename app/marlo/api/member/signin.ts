import { fields, get, post } from '../table'

export const SignInApi = {
  getSignInConfigList: get('/member/sign-in/config/list'),
  getSignInRecordSummary: get('/member/sign-in/record/get-summary'),
  createSignInRecord: post('/member/sign-in/record/create'),
  getSignRecordPage: get('/member/sign-in/record/page', { query: fields }),
}

export default SignInApi

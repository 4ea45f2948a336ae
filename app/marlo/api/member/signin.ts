/*
 * Reads the sign-in configuration, summary and records, and creates a record. Creating takes no
 * values: the server gets a request without a body.
 */
import type { SignInConfig, SignInRecord, SignInSummary } from '#core/signIn'
import { fields, get, of, post } from '../table'

export const SignInApi = {
  getSignInConfigList: get('/member/sign-in/config/list', { reply: of<SignInConfig[]> }),
  getSignInRecordSummary: get('/member/sign-in/record/get-summary', { reply: of<SignInSummary> }),
  createSignInRecord: post('/member/sign-in/record/create', { reply: of<SignInRecord> }),
  getSignRecordPage: get('/member/sign-in/record/page', { query: fields }),
}

export default SignInApi

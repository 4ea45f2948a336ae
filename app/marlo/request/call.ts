// What a call says of itself.
import type { Fields, Id } from '#core/value'
import { AppConfig } from '@/marlo/config'

/** How a call behaves towards the user; each API object names only what differs from the defaults. */
export interface Custom {
  showLoading: boolean
  loadingMsg: string
  showError: boolean
  showSuccess: boolean
  successMsg: string
  /** The call needs a signed-in user. */
  auth: boolean
  /** The call carries the access token. */
  isToken: boolean
  timeout: number
  /** Whoever makes this write gets to know what became of it, even if its answer gets lost. */
  hasOutcome: boolean
}
export const defaults: Custom = {
  showLoading: true,
  loadingMsg: '加载中...',
  showError: true,
  showSuccess: false,
  successMsg: '',
  auth: false,
  isToken: true,
  timeout: AppConfig.networkTimeout.request,
  hasOutcome: true,
}

/** What a single caller asks for, after a method's own arguments. */
export interface CallOptions {
  /** The id of this write, where its caller keeps that himself: the server counts one that comes twice once. */
  changeId?: string | undefined
  /** No loading indicator, no toast and no popup to sign in, whatever the method says. */
  silent?: boolean
  /**
   * The device has what the caller needs when nobody answers, be it the write or the record: a write isn't handed off,
   * and the network's silence isn't told.
   */
  isKept?: boolean
  /** What is told after a success, in place of the method's words. */
  says?: string | undefined
  /** The page shows by itself that it is loading. */
  isUncovered?: boolean
  /** Whether the caller still waits: who has gone on hears of a refusal, but of no success. */
  isAwaited?: () => boolean
  /** What else the server is told of the call. */
  headers?: Record<string, string>
  /** Takes the call to the server in place of `fetch`. */
  via?: ((url: string, init: RequestInit) => Promise<Response>) | undefined
  /** Is done with each record of a list while the others are still coming. */
  each?: (record: unknown) => unknown
  /** Whose call it is, where it may not be the present user's: it never goes out in another's name. */
  owner?: Id | null
  /** The session that the call belongs to, where the device no longer has it. */
  token?: string
  timeout?: number
}

export interface RequestConfig {
  url: string
  method: string
  params?: Fields | undefined
  data?: unknown
  header?: Record<string, string>
  custom?: Partial<Custom>
  options?: CallOptions | undefined
}

// What the request client needs of the app around it. The app hands it over, so that the client knows no store and no
// popup; until then nobody is signed in.
import type { Session } from '#core/session'
import type { Envelope, Id } from '#core/value'
import type { RequestConfig } from './call'

type Renewal = 'renewed' | 'refused' | 'unanswered'

interface AppAround {
  /** Answers whether this window still worked for someone who has left the device, and turns to the present user. */
  followUser(): boolean
  /** Who signed in last on this device; stays after the session has ended. */
  user(): Id | undefined
  /** A user is signed in, not a guest. */
  isSignedIn(): boolean
  /** Opens the popup to sign in. */
  askToSignIn(): void
  /** The session's token; an empty text without a session. */
  token(): string
  /** The token, after a renewal if it has run out. */
  freshToken(): Promise<string>
  /** The renewal under way, if there is one: until it ends the token is an old one. */
  pendingRenewal(): Promise<Renewal> | undefined
  renew(): Promise<Renewal>
  /** The server has let someone in; `renewedWith` is the refresh token that he had before, if any. */
  sessionBegan(session: Session, renewedWith: unknown): void
  /** Something made at this address had no answer before: finds out, and asks whether this is to be made as well. */
  mayMakeAnother(url: string): Promise<boolean>
  /** The server doesn't know the session of this token, or wants one; `isTold` as far as the user may hear of it. */
  sessionRefused(token: string, isTold: boolean): void
  /**
   * Takes a write that can't be sent now, and answers in the server's place; nothing when it can't take it. Asked online
   * too: a write may have to wait behind an older one.
   */
  handOff(config: RequestConfig, isOnline: boolean): Promise<Envelope | undefined>
}

export const app: AppAround = {
  followUser: () => false,
  user: () => undefined,
  isSignedIn: () => false,
  askToSignIn() {},
  token: () => '',
  freshToken: async () => '',
  pendingRenewal: () => undefined,
  renew: async () => 'refused',
  sessionBegan() {},
  sessionRefused() {},
  mayMakeAnother: async () => true,
  handOff: async () => undefined,
}

export const giveToRequests = (part: Partial<AppAround>) => void Object.assign(app, part)

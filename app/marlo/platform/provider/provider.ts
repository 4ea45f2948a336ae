import type { Fields } from '#core/value'

/**
 * An outside service that can sign a person in: what the device's own part of it says, turned into a session or a
 * binding by the server. Nothing here rejects; a step that fails answers false, or nothing.
 */
export interface Provider {
  /** Part of each start. */
  load(): Promise<void>
  /** Whether the user is signed in now. */
  login(): Promise<boolean>
  /** The account of the service that belongs to the user. */
  getInfo?(): Promise<Fields | undefined>
  bind?(): Promise<boolean>
  unbind?(openid: string): Promise<boolean>
  /** Both take the service's own answer about the user's phone number. */
  mobileLogin?(answer: PhoneNumber): Promise<boolean>
  bindUserPhoneNumber?(answer: PhoneNumber): Promise<boolean>
  getOpenid?(force?: boolean): Promise<string>
  /** Asks to be allowed messages of the kinds that these words name. */
  subscribeMessage?(words: string | readonly string[], done?: () => void): Promise<void>
  checkUpdate?(): Promise<void>
}

interface PhoneNumber {
  errMsg: string
}

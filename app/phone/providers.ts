// The outside services that can sign a person in from this device. A browser has none: each way refuses.

const refuse = async (): Promise<never> => {
  throw new Error('此设备不支持这种登录方式')
}

export const loginProviders = async (): Promise<string[]> => []

/** Answers the service's one-time code. */
export const authorize: (provider: string, scope?: string) => Promise<string> = refuse

/** The carrier confirms the phone's own number. */
export const oneTap: {
  prepare(): Promise<void>
  open(sheet: object): Promise<Record<string, unknown>>
  close(): void
} = { prepare: refuse, open: refuse, close() {} }

export const callCloud: (name: string, data: object) => Promise<unknown> = refuse

/** Asks the user to allow messages of these kinds. */
export const requestSubscription: (templates: string[]) => Promise<unknown> = refuse

/** What whoever runs the server decides. */
export interface Settings {
  /** Where everything is kept; ':memory:' keeps nothing. */
  dataDir: string
  /** What encrypted records are written with; '' takes the key that lies beside the database. */
  recordKey: string
  /** Addresses of web servers in front: only they are believed where a call comes from. */
  proxy: string
  /** How often an hour one address may try to get in, or open an account. */
  tries: number
  /** How many megabytes of files, and of records, each user has room for. */
  fileRoom: number
  recordRoom: number
  /** Whether whoever buys in the shop can pay without money. It stays so where anybody has. */
  simulatedPayment: boolean
  /** Where messages to phones may be sent: the browsers' makers bring them. `*` stands for any names before the rest. */
  pushServices: readonly string[]
}

export const usual: Settings = {
  dataDir: 'data',
  recordKey: '',
  proxy: '',
  tries: 50,
  fileRoom: 1024,
  recordRoom: 100,
  simulatedPayment: true,
  pushServices: [
    'https://fcm.googleapis.com',
    'https://updates.push.services.mozilla.com',
    'https://*.push.apple.com',
    'https://*.notify.windows.com',
  ],
}

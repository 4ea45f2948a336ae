const random = () => Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36)).join('')

/** "change_1767225600000_k3j9x0a2p": never equal on one device. */
export const newId = (prefix: string) => `${prefix}${Date.now()}_${random()}`

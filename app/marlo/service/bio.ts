// What a user says of himself on his profile. Only this device and his backups know it, until he signs out.
import { textOf } from '#core/value'
import { getStorageSync, setStorageSync } from '@/marlo/store/storage'

const key = 'tallora-profile-bio'

/** '' as long as he has written none. */
export const writtenBio = () => textOf(getStorageSync(key))
/** Throws on a full device. */
export const keepBio = (text: string) => setStorageSync(key, text)

import { storage } from '@/phone/storage'

/** Device storage as stores and services see it: values come back as they were written. */
export const storageAdapter = {
  getItem: (key: string): unknown => storage.get(key),
  setItem: (key: string, value: unknown) => storage.set(key, value),
  removeItem: (key: string) => storage.remove(key),
}

export const getStorageSync = storageAdapter.getItem
export const setStorageSync = storageAdapter.setItem
export const removeStorageSync = storageAdapter.removeItem

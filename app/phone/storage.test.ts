/*
 * Checks which entries the storage module gives up when the browser's storage is full, against a
 * small in-memory store that counts the characters of keys and texts.
 */
import { expect, test, vi } from 'vitest'

/** A browser's storage that holds so many characters. */
function smallStorage(room: number) {
  const items = new Map<string, string>()
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem(key: string, text: string) {
      // The key's old text doesn't count, since the new one replaces it.
      const others = [...items].filter(([other]) => other !== key).flat()
      if (others.join('').length + key.length + text.length > room) throw new DOMException('full', 'QuotaExceededError')
      items.set(key, text)
    },
    removeItem: (key: string) => void items.delete(key),
    key: (index: number) => [...items.keys()][index] ?? null,
    get length() {
      return items.size
    },
  }
}

test('on a full device copies give way, the largest first, and nothing else does; for what can never fit, none', async () => {
  vi.stubGlobal('window', { localStorage: smallStorage(300) })
  // Imported only after the stub, so that even code run on loading meets the small storage.
  const { storage } = await import('./storage')
  storage.set('tallora-shop-cache', 's'.repeat(50))
  storage.set('tallora-region-cache', 'r'.repeat(100))
  storage.set('draft', 'd'.repeat(100))
  storage.set('letter', 'l'.repeat(100))
  // 68 + 120 + 105 characters fit; the letter's 106 would make 399, and without the region copy it
  // is 279.
  expect(storage.keys()).toEqual(['tallora-shop-cache', 'draft', 'letter'])
  expect(() => storage.set('book', 'b'.repeat(200))).toThrow()
  // Draft and letter take 211, so the book's 204 can't fit even without copies. The shop copy
  // stands last because it was removed and put back.
  expect(storage.keys()).toEqual(['draft', 'letter', 'tallora-shop-cache'])
})

import { expect, test, vi } from 'vitest'

/** A browser's storage that holds so many characters. */
function smallStorage(room: number) {
  const items = new Map<string, string>()
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem(key: string, text: string) {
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

test('on a full device old versions go first, then the largest copy, and versions drive nothing out', async () => {
  vi.stubGlobal('window', { localStorage: smallStorage(300) })
  const { storage } = await import('./storage')
  const history = 'tallora_version_history_list'
  storage.set('tallora-memo-cache', 'm'.repeat(100))
  expect(() => storage.set(history, 'v'.repeat(200))).toThrow()
  storage.set(`aside:7:${history}`, 'v'.repeat(100))
  storage.set('draft', 'd'.repeat(100))
  expect(storage.keys()).toEqual(['tallora-memo-cache', 'draft'])
  storage.set('letter', 'l'.repeat(120))
  expect(storage.keys()).toEqual(['draft', 'letter'])
})

/*
 * Checks the theme store against real storage calls with painting mocked: aliases, unknown ids and
 * the cycle of themes.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/phone/storage'
import { useThemeStore } from './theme'

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs `paint` by then.
 */
const paint = vi.hoisted(() => vi.fn())
vi.mock('@/phone/edges', () => ({ paint, matchEdges() {} }))

beforeEach(() => {
  storage.remove('tallora_theme')
  setActivePinia(createPinia())
})

test.each([
  [' BLUE ', 'ocean'],
  [' Default ', 'light'],
  ['midnight', 'midnight'],
])('the theme "%s" is %s, also after a restart', (id, chosen) => {
  useThemeStore().setTheme(id)
  expect(storage.get('tallora_theme')).toBe(chosen)
  // A fresh pinia makes the store run its setup again and read the stored theme, as a restart
  // does.
  setActivePinia(createPinia())
  expect(useThemeStore().currentTheme.id).toBe(chosen)
})

test('an unknown theme changes nothing, neither chosen nor stored', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  storage.set('tallora_theme', 'violet')
  const theme = useThemeStore()
  // Creating the store has already painted once; only calls after this count.
  paint.mockClear()
  theme.setTheme('violet')
  expect([theme.currentTheme.id, storage.get('tallora_theme'), paint.mock.calls.length]).toEqual(['light', 'violet', 0])
})

test('one theme follows the other', () => {
  const theme = useThemeStore()
  const seen = Array.from({ length: 7 }, () => {
    theme.nextTheme()
    return theme.currentThemeId
  })
  // Seven steps from 'light' go once round and end where they began.
  expect(seen).toEqual(['ocean', 'sakura', 'warm', 'nature', 'dark', 'midnight', 'light'])
})

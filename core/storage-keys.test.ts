/*
 * Checks which storage keys a clearing may take, and how a count of characters reads as a size.
 */
import { expect, test } from 'vitest'
import { cacheSizeText, listClearableKeys } from './storage-keys'

test('clearing takes only what can be had again', () => {
  const clearable = ['tallora-todo-cache', 'tallora-memo-store', 'searchHistory', 'tallora_diff_cache']
  // Four of these contain `cache` and stay only because a protecting rule outweighs that;
  // `tallora_theme` matches no clearable pattern at all.
  const kept = [
    'token',
    'tallora_theme',
    'tallora-onboarding-store',
    'tallora-profile-settings-cache',
    'tallora-local-backup',
    'tallora_pending_changes',
    'plugin_config_cache-cleaner',
    'aside:7:tallora-profile-settings-cache',
    'list:7:tallora-todo-cache',
  ]
  expect(listClearableKeys([...kept, ...clearable])).toEqual(clearable)
})

test('sizes', () => {
  expect([0, 12_800, 150_000, 1024 ** 2, 12 * 1024 ** 2].map(cacheSizeText)).toEqual([
    '0.0KB',
    '12.5KB',
    '146KB',
    '1.00MB',
    '12.0MB',
  ])
})

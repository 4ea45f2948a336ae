/*
 * Replaces the router by a mock, so the test sees which address `redirectToPage` hands on and no
 * page really changes.
 */
import { expect, test, vi } from 'vitest'
import { router } from '@/marlo/router'
import { redirectToPage } from './redirect'

vi.mock('@/marlo/router', () => ({ router: { redirect: vi.fn() } }))

test('a route is an address without its first slash; an empty one leads nowhere', () => {
  redirectToPage('pages/memo/list')
  redirectToPage('')
  expect(vi.mocked(router.redirect).mock.calls).toEqual([['/pages/memo/list']])
})

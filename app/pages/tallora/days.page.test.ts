/*
 * Checks that the diary page and the first page follow `today` when it changes while they are
 * open. `open` mounts either one with a page entry provided, and the tests set `today.value` by
 * hand rather than move a clock. Each request answers `false`, so the task in the second test
 * comes from the store alone.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { today } from '@/marlo/helper/today'
import { setDisplay } from '@/marlo/service/display'
import { useTodoStore } from '@/marlo/store/todo'
import { newEntry, newPage, pageKey } from '@/phone/open-pages'
import Diary from './diary.vue'
import Home from './index.vue'

/**
 * Lifted above the imports, since the router's mock hands it out.
 */
const go = vi.hoisted(() => vi.fn())
vi.mock('@/marlo/router', () => ({ router: { go } }))
vi.mock('@/marlo/request', () => ({ request: async () => false }))
vi.mock('../index/parts/apps/app-place.vue', () => ({ default: {} })) // what stands there loads by itself

beforeEach(() => setActivePinia(createPinia()))

function open(component: Component) {
  const page = newPage(newEntry('/pages/tallora/index'), component, { title: '', pullDownRefresh: false })
  const stubs = { MLayout: { template: '<div><slot /></div>' } }
  return mount(component, { global: { stubs, provide: { [pageKey]: page } } })
}

test('an entry is written for today, also on a page that was turned back or stayed open over midnight', async () => {
  // Set before mounting, and on a 31st, because the next month is too short for that day.
  today.value = '2027-01-31'
  const view = open(Diary)
  const press = (label: string) => view.get(`[aria-label=${label}]`).trigger('click')
  const opened = () => go.mock.lastCall
  await press('下个月')
  await press('写日记')
  // February 2027 has no 31st, so its last day is taken.
  expect(opened()).toEqual(['/pages/tallora/diary-edit', { date: '2027-02-28' }])
  await press('上个月')
  await press('写日记')
  // Back in January it is the 31st again: the shorter month must not leave the 28th behind.
  expect(opened()).toEqual(['/pages/tallora/diary-edit', { date: '2027-01-31' }])
  today.value = '2027-02-01'
  await press('写日记')
  // The page still stood on January; the new day has to move it to February.
  expect(opened()).toEqual(['/pages/tallora/diary-edit', { date: '2027-02-01' }])
})

test('the first page tells the present day, and what lasts over it', async () => {
  setDisplay({ language: 'en-US' })
  today.value = '2027-01-31'
  const view = open(Home)
  // Due on January 30 but ending on February 1, so it still has to show after the day has changed.
  useTodoStore().setTasks([{ id: 1, title: '搬家', dueDate: '2027-01-30T00:00:00', endDate: '2027-02-01' }])
  today.value = '2027-02-01'
  // Lets Vue render the new day before the text is read.
  await flushPromises()
  expect(view.text()).toContain('Feb 1, 2027 Mon')
  expect(view.text()).toContain('搬家')
})

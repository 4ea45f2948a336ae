/*
 * Mounts the number box and the tip to check what they emit and show after typing, ticking and
 * tapping, and calls findRegions with and without a stored tree. The tests share the storage, so
 * its area data is removed before each of them.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test } from 'vitest'
import OnboardingTip from '@/marlo/components/onboarding-tip/onboarding-tip.vue'
import { storage } from '@/phone/storage'
import NumberBox from './mu-number-box/mu-number-box.vue'
import { findRegions } from './mu-region-picker/regions'

// findRegions prefers a stored tree, so one left behind would hide the regions that come with the
// app.
beforeEach(() => storage.remove('areaData'))

// a count of 0 throws the goods out of the cart: nobody may come there by emptying the field
test.each([
  ['7', 7],
  ['', 3],
  ['abc', 3],
  ['-1', 3],
  ['0', 0],
  ['500', 12],
])('typing "%s" over 3 of at most 12 gives %i', async (typed, result) => {
  const box = mount(NumberBox, { props: { modelValue: 3, min: 0, max: 12 } })
  await box.get('input').setValue(typed)
  await box.get('input').trigger('change')
  // A result of 3 means that the old count stands, and then no change is emitted; 500 is cut to 12
  // and emitted once.
  expect(box.emitted('change')).toEqual(result === 3 ? undefined : [[result]])
  expect(box.get('input').element.value).toBe(String(result))
})

test('a tip opens unticked each time, and its buttons tell the tick', async () => {
  const tip = mount(OnboardingTip, {
    props: { show: false, tip: { title: '', description: '说明', steps: [] } },
    global: { stubs: { MuPopup: { props: ['show'], template: '<div v-if="show"><slot /></div>' } } },
  })
  const open = () => tip.setProps({ show: true })
  await open()
  expect(tip.text()).toMatch(/新手提示\s*说明/)
  await tip.get('input').setValue(true)
  await tip.get('button').trigger('click')
  await tip.setProps({ show: false })
  await open()
  await tip.setProps({ showSkip: true })
  expect(tip.findAll('button').map(button => button.text())).toEqual(['跳过'])
  await tip.get('button').trigger('click')
  // The lists must match in length too: the tick was reported once, so clearing it for the second
  // opening emits nothing, and skip then tells false.
  expect(tip.emitted()).toMatchObject({
    dontShowAgainChange: [[true]],
    confirm: [[{ dontShowAgain: true }]],
    skip: [[{ dontShowAgain: false }]],
  })
})

test('regions come from the fetched tree; without one, from the app', async () => {
  const [beijing] = await findRegions()
  expect(beijing?.children?.[0]?.children?.[0]).toEqual({ id: 110101, name: '东城区' })
  // The null children of the lowest level are read as an empty list, which the region leaves out.
  storage.set('areaData', [{ id: 1, name: '某省', children: [{ id: 2, name: '某市', children: null }] }])
  expect(await findRegions()).toEqual([{ id: 1, name: '某省', children: [{ id: 2, name: '某市' }] }])
})

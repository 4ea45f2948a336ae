/*
 * Tests the form controls mounted in a real document, mostly through a small page that binds one
 * control to `form.value`. Each test types or taps as a user would and then reads the bound value.
 * Picking pictures, uploading and toasts are replaced by mocks, so no phone or server is needed.
 * Sheets and dialogs are looked up in the whole document and not in the mounted view.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, reactive } from 'vue'
import { today } from '@/marlo/helper/today'
import MChips from './m-chips/m-chips.vue'
import MFormDate from './m-form-date/m-form-date.vue'
import MFormNumber from './m-form-number/m-form-number.vue'
import MFormText from './m-form-text/m-form-text.vue'
import MMonthGrid from './m-month-grid/m-month-grid.vue'
import MPictureTiles from './m-picture-tiles/m-picture-tiles.vue'
import MSheet from './m-sheet/m-sheet.vue'
import MTagEditor from './m-tag-editor/m-tag-editor.vue'

/**
 * `vi.mock` is moved above the imports, so the functions its factories use must be hoisted as
 * well, or they wouldn't exist yet.
 */
const phone = vi.hoisted(() => ({ pickPictures: vi.fn(), uploadFile: vi.fn(), toast: vi.fn() }))
vi.mock('@/phone/pictures', () => ({ pickPictures: phone.pickPictures }))
vi.mock('@/phone/feedback', () => ({ toast: phone.toast }))
vi.mock('@/marlo/api/infra/file', () => ({ FileApi: { uploadFile: phone.uploadFile } }))

// Pages are attached to the body; without unmounting, a dialog of one test could be found by the
// selectors of the next.
enableAutoUnmount(afterEach)

/** A page with one control, bound to `form.value`. */
function page(template: string, value: unknown) {
  // Reactive, so that a write by `v-model` shows in the test and a write by the test reaches the
  // control.
  const form = reactive({ value })
  const components = { MChips, MFormDate, MFormNumber, MFormText, MMonthGrid, MPictureTiles, MSheet, MTagEditor }
  const view = mount(defineComponent({ components, template, setup: () => ({ form }) }), { attachTo: document.body })
  // Finds a button by its `aria-label`, else by its trimmed text. Without such a button it returns
  // `undefined`, which the picture test uses to show that the button is gone.
  const press = (name: string) => {
    const button = view
      .findAll('button')
      .find(({ element }) => (element.getAttribute('aria-label') ?? element.textContent.trim()) === name)
    return button?.trigger('click')
  }
  return { form, view, press }
}

test('chips choose one, or several in the order of the taps', async () => {
  const one = page(`<m-chips v-model="form.value" :options="['餐饮', '交通']" />`, '餐饮')
  await one.press('交通')
  expect(one.form.value).toBe('交通')

  const several = page(
    `<m-chips v-model="form.value" :options="[{ value: 0, text: '日' }, { value: 1, text: '一' }, { value: 2, text: '二' }]" />`,
    [],
  )
  // The value goes from [2] to [2, 0] to [2, 0, 1]; the second tap on `二` takes the 2 out again.
  for (const text of ['二', '日', '一', '二']) await several.press(text)
  expect(several.form.value).toEqual([0, 1])
})

test('a tag is trimmed and never there twice, and counts while it still stands in the field', async () => {
  const { form, view, press } = page('<m-tag-editor v-model="form.value" />', ['早餐'])
  const input = view.get('input')
  await input.setValue(' 公司 ')
  // An Enter while composing belongs to the input method: the text already counts in the value,
  // but no second tag may appear.
  await input.trigger('keydown', { key: 'Enter', isComposing: true })
  expect([form.value, view.findAll('li').length]).toEqual([['早餐', '公司'], 1])
  await input.trigger('keydown', { key: 'Enter' })
  expect(view.findAll('li').length).toBe(2)
  // A tag that exists already stays in the field and isn't added.
  await input.setValue('早餐')
  await press('添加')
  expect([form.value, input.element.value]).toEqual([['早餐', '公司'], '早餐'])
  await press('删除标签早餐')
  expect(form.value).toEqual(['公司'])
})

test.each([
  ['12', 12],
  ['999', 365],
  ['0', 1],
  ['', 5],
])('a number typed as "%s" becomes %i', async (typed, expected) => {
  // 999 is held at 365 and 0 at 1, while an emptied field returns to the 5 it had.
  const { form, view } = page('<m-form-number v-model="form.value" label="每" :min="1" :max="365" />', 5)
  const input = view.get('input')
  await input.setValue(typed)
  await input.trigger('change')
  expect([form.value, input.element.value]).toEqual([expected, String(expected)])
})

test('a text longer than its field takes stays whole, and grows no further', async () => {
  const { form, view } = page('<m-form-text v-model="form.value" :max="3" />', '12345')
  // Waits first, so that a control which shortened the text on mounting would be caught.
  await flushPromises()
  const input = view.get('input')
  expect([form.value, input.element.value]).toEqual(['12345', '12345'])
  // The text starts above its limit of 3, may be shortened to `12`, and is then cut to `123` when
  // four characters are typed.
  for (const typed of ['123456', '12', '1234']) await input.setValue(typed)
  expect(form.value).toBe('123')
})

test('pictures: never more than nine, and what could not be uploaded is told and left out', async () => {
  // Seven pictures are there, so two are asked for, yet the mock returns three. As `b` fails, `a`
  // and `c` fill the nine places.
  phone.pickPictures.mockResolvedValue(['blob:a', 'blob:b', 'blob:c'])
  phone.uploadFile.mockImplementation(async (file: string) =>
    file === 'blob:b' ? { code: 1, msg: '文件太大' } : { code: 0, data: `/files/${file.at(-1)}.jpg` },
  )
  const { form, press } = page('<m-picture-tiles v-model="form.value" directory="diary" />', [...'1234567'])
  await press('添加图片')
  await flushPromises()
  expect(phone.pickPictures).toHaveBeenCalledWith({ count: 2 })
  expect(form.value).toEqual([...'1234567', '/files/a.jpg', '/files/c.jpg'])
  expect(phone.toast.mock.calls).toEqual([['文件太大']])
  expect(press('添加图片')).toBeUndefined()
})

test('a day can be chosen while the one that it must follow is still missing', async () => {
  const { form, press } = page(
    '<m-form-date v-model="form.value" label="结束日期" min="" max="2027-12-31" />',
    '2027-01-05',
  )
  await press('2027-01-05')
  await flushPromises()
  // The first tap opens the dialog; this one confirms the day. The empty `min` stands for the
  // missing earlier date.
  document.querySelector<HTMLElement>('[role="dialog"] .van-button')?.click()
  await flushPromises()
  expect(form.value).toBe('2027-01-05')
})

test('a month that stays open over midnight marks the new day', async () => {
  // Set before mounting, so that the grid opens on January; the later change must reach it without
  // a new mount.
  today.value = '2027-01-01'
  const view = mount(MMonthGrid)
  today.value = '2027-01-02'
  await flushPromises()
  expect(view.get('[aria-current="date"]').text()).toBe('2')
})

test('a month turns without moving the chosen day, and tells every tap', async () => {
  const onPick = vi.fn()
  const view = mount(MMonthGrid, { props: { modelValue: '2027-01-31', onPick } })
  await view.get('[aria-label="下个月"]').trigger('click')
  expect([view.get('h3').text(), view.emitted('update:modelValue')]).toEqual(['2027年2月', undefined])
  // A day in the middle of the month, so its number can't also belong to a neighbouring month.
  const day = view.findAll('.cell').find(cell => cell.text() === '14')
  await day?.trigger('click')
  // The second tap changes nothing in the choice but must still be told.
  await day?.trigger('click')
  expect(onPick.mock.calls).toEqual([['2027-02-14'], ['2027-02-14']])
})

test('a sheet closes by its mask, mark, button and Escape, but not while it is busy', async () => {
  const template = `<m-sheet v-model="form.value.open" :busy="form.value.busy" title="说明" cancel="取消">内容</m-sheet>`
  const { form } = page(template, { open: false, busy: false })
  const find = (selector: string) => document.querySelector<HTMLElement>(selector)
  const ways = {
    mask: () => find('.van-overlay')?.click(),
    mark: () => find('[aria-label="关闭"]')?.click(),
    button: () => find('.van-button')?.click(),
    // This event doesn't bubble, so the dialog element itself has to receive the key.
    escape: () => find('[role="dialog"]')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })),
  }
  const left: Record<string, boolean[]> = {}
  for (const [name, close] of Object.entries(ways)) {
    left[name] = []
    for (const busy of [true, false]) {
      // Opened afresh for each round, as the round before may have closed it.
      form.value = { open: true, busy }
      await flushPromises()
      close()
      // Read without waiting: the way to close must change the model at once. Each way should give
      // `true` while busy and `false` after.
      left[name].push((form.value as { open: boolean }).open)
    }
  }
  const held = [true, false]
  expect(left).toEqual({ mask: held, mark: held, button: held, escape: held })
})

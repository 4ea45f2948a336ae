/*
 * Checks how stored settings and the choices of the first-run guide become an arrangement of apps.
 * Each result is shortened to one line of ids in order, with a dash before the hidden ones, so
 * order and visibility are compared together. Expected lines are built from the real app entries,
 * so a new app needs no change in these cases.
 */
import { expect, test } from 'vitest'
import { normalizeOnboarding } from '#core/onboarding'
import { appEntries } from '@/marlo/config/entries'
import { type AppSettings, chosenInGuide, normalizeAppSettings } from './apps'

/** "-" marks what has no card. */
const shortOf = ({ apps }: AppSettings) => apps.map(({ id, visible }) => (visible ? id : `-${id}`)).join(' ')

/** These first, and then all other apps that there are, in their own order. */
function first(some: string, markOfOthers = '') {
  // The dash is taken off before comparing, so a hidden app named here isn't listed again among
  // the others.
  const ids = some.split(' ').map(id => id.replace('-', ''))
  const others = appEntries.filter(({ id }) => !ids.includes(id)).map(({ id }) => markOfOthers + id)
  return [some, ...others].join(' ')
}
const all = appEntries.map(({ id }) => id).join(' ')

// Unknown ids and entries that are no apps drop out, and a visible that is no boolean counts as
// shown. A stored false for habit or timetable counts only together with allOpen.
test.each([
  ['nothing', undefined, all],
  ['a damaged text', '{"apps":[', all],
  ['no app', { apps: [] }, all],
  [
    'an order of his own, an app that is gone and some that are new',
    { apps: [{ id: 'goal' }, { id: 'gone', visible: true }, { id: 'diary', visible: false }, { id: 'memo' }] },
    first('goal -diary memo'),
  ],
  [
    'one twice, and things that are no apps',
    { apps: [{ id: 'period' }, null, 7, { id: 'period', visible: null }] },
    first('period'),
  ],
  [
    'some as hidden that couldn’t be opened then, and one that was hidden',
    {
      apps: [
        { id: 'habit', visible: false },
        { id: 'timetable', visible: false },
        { id: 'memo', visible: false },
      ],
    },
    first('habit timetable -memo'),
  ],
  ['one of these hidden since', { allOpen: true, apps: [{ id: 'habit', visible: false }] }, first('-habit')],
])('stored: %s', (_what, stored, expected) => expect(shortOf(normalizeAppSettings(stored))).toBe(expected))

const three = 'timetable todo accounting'
// The others stay visible only at the advanced level. A guide that was skipped or left at 75
// percent yields nothing, so the default arrangement applies.
test.each([
  ['simple', { complexityLevel: 0 }, first(three, '-'), true],
  ['usual', { complexityLevel: 1 }, first(three, '-'), false],
  ['advanced', { complexityLevel: 2 }, first(three), false],
  ['skipped', { skipped: true }, all, false],
  ['left in the middle', { completionPercentage: 75 }, all, false],
])('chosen in the guide: three modules, %s', (_what, guide, expected, isSimple) => {
  const selectedModules = ['schedule', 'todo', 'account']
  const settings = normalizeAppSettings(
    chosenInGuide(normalizeOnboarding({ selectedModules, completionPercentage: 100, ...guide })),
  )
  expect([shortOf(settings), settings.isSimple]).toEqual([expected, isSimple])
})

test('every app has its card, and every card its app', () => {
  // Cards are found by file name, so a misnamed file fails here. Both sides are sorted because
  // folder order differs from app order.
  const cards = Object.keys(import.meta.glob('../../../**/parts/apps-tab/*.vue')).map(file => file.split('/').at(-1))
  expect(cards.sort()).toEqual(appEntries.map(({ id }) => `${id}.vue`).sort())
})

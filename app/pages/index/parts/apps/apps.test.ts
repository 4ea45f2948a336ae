import { expect, test } from 'vitest'
import { normalizeOnboarding } from '#core/onboarding'
import { type AppSettings, chosenInGuide, normalizeAppSettings } from './apps'

const all = 'memo anniversary accounting diary period timetable habit goal todo'

/** "-" marks what has no card. */
const shortOf = ({ apps }: AppSettings) => apps.map(({ id, visible }) => (visible ? id : `-${id}`)).join(' ')

test.each([
  ['nothing', undefined, all],
  ['a damaged text', '{"apps":[', all],
  ['no app', { apps: [] }, all],
  [
    'an order of his own, an app that is gone and some that are new',
    { apps: [{ id: 'goal' }, { id: 'gone', visible: true }, { id: 'diary', visible: false }, { id: 'memo' }] },
    'goal -diary memo anniversary accounting period timetable habit todo',
  ],
  [
    'one twice, and things that are no apps',
    { apps: [{ id: 'period' }, null, 7, { id: 'period', visible: null }] },
    'period memo anniversary accounting diary timetable habit goal todo',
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
    'habit timetable -memo anniversary accounting diary period goal todo',
  ],
  [
    'one of these hidden since',
    { allOpen: true, apps: [{ id: 'habit', visible: false }] },
    '-habit memo anniversary accounting diary period timetable goal todo',
  ],
])('stored: %s', (_what, stored, expected) => expect(shortOf(normalizeAppSettings(stored))).toBe(expected))

const three = 'timetable todo accounting'
test.each([
  ['simple', { complexityLevel: 0 }, `${three} -memo -anniversary -diary -period -habit -goal`, true],
  ['usual', { complexityLevel: 1 }, `${three} -memo -anniversary -diary -period -habit -goal`, false],
  ['advanced', { complexityLevel: 2 }, `${three} memo anniversary diary period habit goal`, false],
  ['skipped', { skipped: true }, all, false],
  ['left in the middle', { completionPercentage: 75 }, all, false],
])('chosen in the guide: three modules, %s', (_what, guide, expected, isSimple) => {
  const selectedModules = ['schedule', 'todo', 'account']
  const settings = normalizeAppSettings(
    chosenInGuide(normalizeOnboarding({ selectedModules, completionPercentage: 100, ...guide })),
  )
  expect([shortOf(settings), settings.isSimple]).toEqual([expected, isSimple])
})

import { expect, test } from 'vitest'
import { normalizeAppSettings } from './apps'

const first = 'memo anniversary accounting diary period timetable habit budget goal'
const announced = '-travel'

/** "-" marks what is hidden. */
const shortOf = (stored: unknown) =>
  normalizeAppSettings(stored)
    .apps.map(({ id, visible }) => (visible ? id : `-${id}`))
    .join(' ')

test.each([
  ['nothing', undefined, `${first} ${announced}`],
  ['a damaged text', '{"apps":[', `${first} ${announced}`],
  ['no app', { apps: [] }, `${first} ${announced}`],
  [
    'an order of his own, an app that is gone and some that are new',
    { apps: [{ id: 'goal' }, { id: 'gone', visible: true }, { id: 'diary', visible: false }, { id: 'memo' }] },
    'goal -diary memo anniversary accounting period timetable habit budget -travel',
  ],
  [
    'one twice, and things that are no apps',
    { apps: [{ id: 'period' }, null, 7, { id: 'period', visible: null }] },
    `period memo anniversary accounting diary timetable habit budget goal ${announced}`,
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
    'habit timetable -memo anniversary accounting diary period budget goal -travel',
  ],
  [
    'one of these hidden since',
    { allOpen: true, apps: [{ id: 'habit', visible: false }] },
    '-habit memo anniversary accounting diary period timetable budget goal -travel',
  ],
])('stored: %s', (_what, stored, expected) => expect(shortOf(stored)).toBe(expected))

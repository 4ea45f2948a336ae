/*
 * Checks the shift to Chinese map positions against known pairs, and the distance between two
 * cities.
 */
import { expect, test } from 'vitest'
import { distance, toChineseMap } from './position'

// The last place lies west of the shifted area and comes back unchanged.
test.each([
  // where a phone is, and where the map shows that
  [31.1774276, 121.5272106, 31.175304, 121.531542],
  [22.543847, 113.912316, 22.540796, 113.917176],
  [39.911954, 116.377817, 39.913345, 116.384047],
  [48.85837, 2.294481, 48.85837, 2.294481],
])('Chinese maps show %f, %f at %f, %f', (latitude, longitude, shownLatitude, shownLongitude) => {
  const shown = toChineseMap({ latitude, longitude })
  // Five digits allow an error of 0.000005 degrees, about half a metre.
  expect(shown.latitude).toBeCloseTo(shownLatitude, 5)
  expect(shown.longitude).toBeCloseTo(shownLongitude, 5)
})

test('from 北京 to 上海 it is 1067 km', () => {
  const [beijing, shanghai] = [
    { latitude: 39.9042, longitude: 116.4074 },
    { latitude: 31.2304, longitude: 121.4737 },
  ]
  expect(distance(beijing, shanghai)).toBeCloseTo(1067, 0)
  expect(distance(beijing, beijing)).toBe(0)
})

/*
 * Holds `litTab` to its order: a known key wins, then the beginning of the route, else the first
 * tab.
 */
import { expect, test } from 'vitest'
import { litTab } from './tabs'

test.each([
  ['apps', '/pages/todo/list', '应用'],
  ['', '/pages/index/index', '日程'],
  ['', '/pages/index/schedule', '日程'],
  ['', '/pages/schedule/week', '应用'],
  ['', '/pages/user/info', '我的'],
  ['', '/pages/todo/list', '日程'],
  ['records', '/pages/index/planning', '规划'],
])('key %j on %s lights %s', (key, route, text) => expect(litTab(key, route).text).toBe(text))

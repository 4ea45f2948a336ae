/*
 * Checks what `$api` holds under names that several folders share and under modules of unusual
 * shape.
 */
import { expect, test } from 'vitest'
import { $api } from '.'
import UserApi from './member/user'
import PointActivityApi from './promotion/point'
import { TaskApi } from './tallora'
import TradeOrderApi from './trade/order'

test('every module is found by its name, and the later of two equal names counts', () => {
  expect($api.user).toBe(UserApi)
  expect($api.point).toBe(PointActivityApi)
  expect($api.order).toBe(TradeOrderApi)
  // `tenant.ts` has only a named export, and `$api` takes default ones.
  expect($api.tenant).toBeUndefined()
  expect($api.task).toBe(TaskApi)
  expect($api.index).toMatchObject({ TaskApi })
})

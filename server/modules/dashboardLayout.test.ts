/*
 * Checks that a layout is absent until saved, belongs to its user alone, and is replaced by the
 * next save.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()

test('everyone has one layout, once he has arranged it', async () => {
  const [user, other] = [await person(), await person()]
  const stored = async (of: typeof user) => (await of('GET /tallora/dashboard-layout/get')).data
  expect(await stored(user)).toBeNull()
  // Two saves under one name: the second must overwrite the first instead of adding a layout.
  for (const widgetsConfig of ['{"main":[]}', '{"aside":[]}'])
    await user('PUT /tallora/dashboard-layout/save', { layoutName: 'default', widgetsConfig, isDefault: true })
  expect(await stored(user)).toMatchObject({ widgetsConfig: '{"aside":[]}', isDefault: true })
  expect(await stored(other)).toBeNull()
})

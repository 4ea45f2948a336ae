/*
 * Checks that at most one semester is current, and that archiving, deleting and failed calls leave
 * that mark right. The steps build on each other: autumn is replaced by spring, then archived, and
 * spring is deleted last.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()

test('one semester is current; archived and deleted ones leave nothing behind', async () => {
  const [user, other] = [await person(), await person()]
  const add = async (name: string) => (await user<number>('POST /tallora/semester/create', { name })).data
  const [autumn, spring] = [await add('秋季'), await add('春季')]
  const names = async (list: string) =>
    (await user<{ name: string }[]>(`GET /tallora/semester/${list}`)).data.map(({ name }) => name)
  // Without a current semester there is no name to read, hence undefined.
  const current = async () => (await user<{ name: string } | null>('GET /tallora/semester/current')).data?.name

  expect(await current()).toBeUndefined()
  await user(`PUT /tallora/semester/set-current?id=${autumn}`)
  await user(`PUT /tallora/semester/set-current?id=${spring}`)
  expect(await current()).toBe('春季')
  // An unknown id is refused, and so is another user's call; neither may cost spring its mark, as
  // the check below shows.
  expect((await user(`PUT /tallora/semester/set-current?id=999`)).code).not.toBe(0)
  expect((await other(`PUT /tallora/semester/archive?id=${spring}`)).code).not.toBe(0)
  expect(await current()).toBe('春季')

  await user(`PUT /tallora/semester/archive?id=${autumn}`)
  // The update doesn't mention the archive, so autumn has to stay in it under its new name.
  await user('PUT /tallora/semester/update', { id: autumn, name: '秋' })
  expect([await names('archived'), await names('unarchived'), await current()]).toEqual([['秋'], ['春季'], '春季'])
  // Deleting the current semester doesn't bring the earlier one back.
  await user(`DELETE /tallora/semester/delete?id=${spring}`)
  expect(await current()).toBeUndefined()
})

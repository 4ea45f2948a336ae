// A line on which answers take their time.
import { expect, test, vi } from 'vitest'
import { startWorld } from './device'

const { line, person, open } = await startWorld()

test('a slow line holds nobody up; what is refused there stays, with its text and the reason', async () => {
  const user = await person()
  line.patience = 10
  const app = await open()
  app.signIn(await user.signIn())
  let answer = () => {}
  // Each call of delay puts its own resolve into answer, so the test decides by hand when the held
  // call goes on.
  line.delay = () => new Promise<void>(resolve => (answer = resolve))
  const memo = await app.memos().createMemo({ content: '写给明年的信' })
  expect(memo).toMatchObject({ content: '写给明年的信', syncState: 'waiting' })
  // Set before the held call is let go: a later call would otherwise wait on a promise that nobody
  // resolves.
  line.delay = () => 0
  answer()
  await vi.waitFor(() => expect(app.memos().findMemo(memo!.id)?.syncState).toBeUndefined())
  expect([await user.list('memo'), app.told]).toMatchObject([[{ content: '写给明年的信' }], []])

  line.delay = () => new Promise<void>(resolve => (answer = resolve))
  line.fate = () => 'is refused'
  // The edit is taken while the line still holds it; the refusal shows afterwards as syncError,
  // beside the text that was typed.
  expect(await app.memos().updateMemo({ id: memo!.id, content: '改过的信' })).toBeTruthy()
  line.delay = () => 0
  answer()
  await vi.waitFor(() =>
    expect(app.memos().findMemo(memo!.id)).toMatchObject({ content: '改过的信', syncError: '这条记录不能保存' }),
  )
  expect(app.told).toEqual(['这条记录不能保存'])
})

/*
 * Checks, through the routes, which profile is in use as a user moves between stages, and how the
 * draft of a transition grows, ends or is cancelled. Each test has a user of its own, and the
 * helpers read back what the server holds after each step.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()
type User = Awaited<ReturnType<typeof person>>

/**
 * The new profile is named after its stage, so the tests can compare names with stages. Unless
 * told otherwise, the server makes it primary and archives the former one.
 */
const moveTo = (user: User, toStage: string, more = {}) =>
  user<{ id: number }>('POST /tallora/lifestage/transition', { toStage, newProfileName: toStage, ...more })
const inUse = async (user: User) =>
  (await user<{ profileName: string } | null>('GET /tallora/lifestage/profile')).data?.profileName
const drafts = async (user: User) => (await user<{ id: number }[]>('GET /tallora/lifestage/transition/incomplete')).data

test('in use is the primary profile, else the newest, and never an archived one', async () => {
  const user = await person()
  expect(await inUse(user)).toBeUndefined()
  await moveTo(user, 'STUDENT')
  // Newer than STUDENT but not primary, so it doesn't take over.
  await moveTo(user, 'COUPLE', { isPrimary: false, archiveCurrentProfile: false })
  expect(await inUse(user)).toBe('STUDENT')
  await moveTo(user, 'PARENT', { archiveCurrentProfile: false })
  expect(await inUse(user)).toBe('PARENT')
  const { data: profiles } = await user<{ id: number }[]>('GET /tallora/lifestage/profile/list')
  // The newest comes first: PARENT has taken the primary mark from STUDENT, though STUDENT wasn't
  // archived.
  expect(profiles).toMatchObject([{ isPrimary: true }, { isPrimary: false }, { isPrimary: false }])
  await user(`PUT /tallora/lifestage/profile/archive?profileId=${profiles[0]?.id}&archiveDate=2027-01-31`)
  // Archiving took the mark from PARENT as well. With no primary profile left, the newest
  // unarchived one is in use, and COUPLE is newer than STUDENT.
  expect(await inUse(user)).toBe('COUPLE')
  expect((await user('GET /tallora/lifestage/profile/primary')).data).toBeNull()
})

test('a draft grows with each save, is one, and ends with its transition', async () => {
  const user = await person()
  const save = (draft: object) => user<{ id: number }>('POST /tallora/lifestage/wizard', draft)
  const { data: first } = await save({ currentStep: 1, toStage: 'STUDENT', selectedModules: ['memo'] })
  // Leaves out the stage and the modules of the first save; they have to be still there
  // afterwards.
  await save({ currentStep: 2, profileName: '大三', archiveCurrentProfile: false })
  expect(await drafts(user)).toMatchObject([
    {
      id: first.id,
      wizardStep: 2,
      currentStep: 2,
      toStage: 'STUDENT',
      newProfileName: '大三',
      selectedModules: ['memo'],
      archiveCurrentProfile: false,
    },
  ])
  // A draft may lack its stage, a transition may not. The refused one leaves the draft alone.
  expect((await moveTo(user, '')).code).toBe(400)
  expect(await drafts(user)).toHaveLength(1)

  const { data: made } = await moveTo(user, 'STUDENT')
  expect(await drafts(user)).toEqual([])
  await moveTo(user, 'PARENT')
  // The newest comes first. The very first transition has no stage to come from.
  expect((await user('GET /tallora/lifestage/transition/history')).data).toMatchObject([
    { fromStage: 'STUDENT', toStage: 'PARENT' },
    { id: made.id, fromStage: '', toStage: 'STUDENT' },
  ])
  // neither what is done nor what is another's can be cancelled
  const { data: draft } = await save({ toStage: 'COUPLE' })
  const stranger = await person()
  const cancel = async (who: User, id: number) => (await who(`POST /tallora/lifestage/transition/${id}/cancel`)).code
  // Only the last one is the caller's own and still open; the other two are refused alike.
  expect([await cancel(user, made.id), await cancel(stranger, draft.id), await cancel(user, draft.id)]).toEqual([
    400, 400, 0,
  ])
  expect(await drafts(user)).toEqual([])
})

// Days of chance: what somebody does with his records, of every kind, many of them at once, where one touches others. What
// a kind brings to such a day stands in its file in kinds/.
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'
import { afterAll, vi } from 'vitest'
import { toDateString } from '#core/date'
import { declaredKinds } from '#core/kinds'
import type { Session } from '#core/session'
import { type Fields, fieldsOf, type Id, listOf, rowsOf, sameId } from '#core/value'
import { Db } from '../../server/database'
import { type Chances, chances, type Device, type Fate, pause, startWorld } from './device'
import { inOwnTime, standingStill } from './time'

type Write = (...values: unknown[]) => Promise<unknown>
/** A record as its store shows it. */
type Shown = Fields & { id: Id }

/** What somebody has at hand when he does something. */
interface Hand {
  pick: Chances
  /** One of the last few days. */
  day(): string
  /** The records of a kind, one of them, and some of them. */
  all(type: string): readonly Shown[]
  one(type: string): Shown | undefined
  some(type: string): Shown[]
  /** What a store can do, by its file. */
  store(file: string): Record<string, Write>
}
export interface LivedKind {
  /**
   * Its store's file, and how its list and its writes are called there: the kind's own, and `list create update remove`,
   * where nothing is said.
   */
  uses?: string
  /** What people write in it. */
  texts: readonly string[]
  /** Fields that hold several things, and how one of them is made of a text. */
  lists?: Readonly<Record<string, (text: string) => unknown>>
  /** What else they see of it. */
  sees: readonly string[]
  /** What a new one needs beside its texts. */
  made?(hand: Hand): Fields
  /** What takes but a tap. */
  taps?(hand: Hand, record: Shown): unknown
  /** Nobody sees which of them comes first. */
  isUnordered?: true
}

const lived = import.meta.glob<LivedKind>('./kinds/*.ts', { eager: true, import: 'default' })
const fileOf = (type: string) => `./kinds/${type}.ts`
/** The files that are missing: each kind that is written in a tunnel has one. */
export const missing = [...declaredKinds.keys()].map(fileOf).filter(file => !(file in lived))
export const types = [...declaredKinds.keys()].filter(type => fileOf(type) in lived)
const kindOf = (type: string) => lived[fileOf(type)]!
const namesIn = (type: string) => Object.entries(declaredKinds.get(type)?.names ?? {})
const isPart = (type: string, name: string) => declaredKinds.get(type)?.partOf?.includes(name)
/** The fields that name what it is a part of; not one of its own kind in which it may lie. */
const wholesOf = (type: string) => namesIn(type).filter(([name, other]) => other !== type && isPart(type, name))
export const isWhole = (type: string) => types.some(part => wholesOf(part).some(([, whole]) => whole === type))

/** A phone that somebody lives with: the app is opened anew now and then. */
export interface Phone {
  own: Device
  app: App
}
const fates: Fate[] = ['is answered late', 'is lost', 'loses its answer', 'meets trouble']

const morning = new Date('2027-01-12T08:00:00')
/** A server for days of chance. `isOnDisk` is for those on which it is put back from a copy. */
export async function startDays({ isOnDisk = false } = {}) {
  vi.setSystemTime(morning)
  const world = await startWorld({ isOnDisk })
  vi.useRealTimers()
  const folder = isOnDisk ? mkdtempSync(join(tmpdir(), 'tallora-')) : ''
  if (isOnDisk) await world.whileStopped(dataDir => cpSync(dataDir, folder, { recursive: true }))
  afterAll(() => rmSync(folder, { recursive: true, force: true }))
  return {
    ...world,
    /** The same seed gives the same day. */
    live: (seed: number, day: (pick: Chances) => Promise<unknown>) =>
      inOwnTime(morning, async () => {
        for (const way of ['error', 'warn'] as const) vi.spyOn(console, way).mockImplementation(() => {})
        const ids = chances(seed)
        vi.spyOn(Math, 'random').mockImplementation(() => ids(1_000_000) / 1_000_000)
        const asFirst = (dataDir: string) => {
          rmSync(dataDir, { recursive: true })
          cpSync(folder, dataDir, { recursive: true })
        }
        if (isOnDisk) await standingStill(world.whileStopped(asFirst))
        vi.spyOn(Db.prototype, 'saved').mockResolvedValue() // no power cut comes, and a disk takes its own time
        await day(chances(seed * 7919))
      }),
    /** Somebody with two phones on bad lines. */
    async pair(seed: number) {
      const user = await world.person()
      const phoneOf = async (name: string): Promise<Phone> => {
        const own = await world.device(`${name}_${seed}`)
        const app = await open(own, await user.signIn())
        await app.fetch()
        const luck = chances(seed * 101 + name.length)
        own.line.fate = () => fates[luck(12)] ?? 'arrives'
        return { own, app }
      }
      return { user, phones: [await phoneOf('phone'), await phoneOf('tablet')] as const }
    },
  }
}
/** SEEDS=1-1000 lives these in place of the usual ones. */
export function seeds(...usual: number[]) {
  const [first = 0, last = first] = (process.env.SEEDS ?? '').split('-').map(Number)
  return first ? Array.from({ length: last - first + 1 }, (_, i) => first + i) : usual
}

const stores = import.meta.glob<{ default(): Record<string, unknown> }>('../../app/marlo/store/*.ts')
export type App = Awaited<ReturnType<typeof open>>

/** The app with the stores of all kinds, and each of these by the same names. */
export async function open(one: Device, session?: Session) {
  await pause(5) // another phone comes to an end with what it does: how long loading takes is the machine's affair
  return standingStill(openAll(one, session))
}
async function openAll(one: Device, session?: Session) {
  const app = await one.open()
  if (session) app.signIn(session)
  const { kindOf: started, kinds: known } = await import('@/marlo/offline/kinds')
  const { writeAll } = await import('@/marlo/offline/write')
  const { storedToken } = await import('@/marlo/session/session')
  const { useTrashStore } = await import('@/marlo/store/trash')
  const { useVersionHistoryStore } = await import('@/marlo/store/version-history')
  for (const type of types) await started(type) // one after the other: the day is the same each time
  const opened: Record<string, Record<string, unknown>> = {}
  const wordsIn = (type: string) => (kindOf(type).uses ?? `${type} list create update remove`).split(' ')
  for (const [file] of types.map(wordsIn))
    opened[file!] ??= (await stores[`../../app/marlo/store/${file}.ts`]!()).default()
  /** A part shows where its whole does. */
  const isShown = (type: string, record: Shown): boolean =>
    wholesOf(type).every(([name, whole]) => {
      const found = known.get(whole)?.find(record[name] as Id)
      return found !== undefined && isShown(whole, found as Shown)
    })
  function uses(type: string) {
    const [file, list, create, update, remove] = wordsIn(type)
    const store = opened[file!]!
    return {
      list: (store[list!] as readonly Shown[]).filter(record => isShown(type, record)),
      create: store[create!] as Write | undefined,
      update: store[update!] as Write | undefined,
      remove: store[remove!] as Write | undefined,
    }
  }
  /** A record as people know it: whatever it names, by that one's words. */
  function look(type: string, record: Shown) {
    const { texts, lists = {}, sees } = kindOf(type)
    const named = namesIn(type).map(([name, other]) => {
      const { texts, sees } = kindOf(other)
      const target = record[name] ? (known.get(other)?.find(record[name] as Id) as Shown | undefined) : undefined
      return [name, target && [...texts, ...(texts.length ? [] : sees)].map(word => target[word])]
    })
    const seen = [...texts, ...Object.keys(lists), ...sees].map(name => [name, record[name]])
    return JSON.stringify(Object.fromEntries([...seen, ...named]))
  }
  return {
    ...app,
    uses,
    writeAll,
    store: (file: string) => opened[file] as Record<string, Write>,
    trash: useTrashStore,
    history: useVersionHistoryStore,
    /** The form that stands open, with the record as it was then. */
    form: undefined as { type: string; before: Shown } | undefined,
    /** What shows of each kind. */
    looks: () =>
      Object.fromEntries(
        types.map(type => {
          const looks = uses(type).list.map(record => look(type, record))
          return [type, kindOf(type).isUnordered ? looks.sort() : looks]
        }),
      ),
    /** What is written in each record that shows; not what one repeats of another, which may be gone. */
    texts: () =>
      types.flatMap(type => {
        const { texts, lists } = kindOf(type)
        const names = [...texts, ...Object.keys(lists ?? {})]
        return uses(type).list.map(record => [nameOf(record), names.map(name => record[name])] as const)
      }),
    known,
    isSignedIn: () => storedToken() !== '',
    /** Answers whether all lists were told. */
    async fetch() {
      const answers = await Promise.all([...known.values()].map(kind => kind.refresh()))
      return answers.every(Boolean)
    },
  }
}

/** By this it is known whether or not the server has told it. */
export const nameOf = ({ id, tempId }: Shown) => String(tempId || id)

/** A record with all its parts, as they stand before somebody who deletes it. */
export function withParts(app: App, type: string, record: Shown): Shown[] {
  const parts = types.flatMap(part => {
    const places = namesIn(part).filter(([name, whole]) => whole === type && isPart(part, name))
    // a part that waits may still call it by its temporary id
    const whole = app.known.get(type)
    const isIn = (each: Shown) => places.some(([name]) => sameId(whole?.find(each[name] as Id)?.id, record.id))
    return places.length
      ? app
          .uses(part)
          .list.filter(isIn)
          .map(each => [part, each] as const)
      : []
  })
  return [record, ...parts.flatMap(([part, each]) => withParts(app, part, each))]
}

/** One of a list, if there is any. */
const oneOf = <T>(pick: Chances, list: readonly T[]) => list[pick(Math.max(list.length, 1))]

function handOf(app: App, pick: Chances): Hand {
  const all = (type: string) => app.uses(type).list
  return {
    pick,
    day: () => toDateString(new Date(Date.now() - pick(5) * 86_400_000)),
    all,
    one: type => oneOf(pick, all(type)),
    some: type => all(type).filter(() => pick(3) === 0),
    store: app.store,
  }
}

/**
 * One thing that somebody does, with one of these kinds, and maybe writes `text` there. Answers whether that was taken: what
 * is refused at once stays in its form.
 */
export async function act(
  app: App,
  pick: Chances,
  text: string,
  among = types,
  mayDelete = (_type: string, _records: readonly Shown[], _isSelection?: boolean) => true,
) {
  const hand = handOf(app, pick)
  const type = oneOf(pick, among)!
  const { texts, lists = {}, made, taps } = kindOf(type)
  const { list, create, update, remove } = app.uses(type)
  const record = oneOf(pick, list)

  /** Which others it names. What it is a part of can't be left out, and what it lies in lies in the same whole. */
  function named(id?: Id): Fields | undefined {
    const wholes = wholesOf(type)
    const chosen: Fields = {}
    for (const [name, other] of namesIn(type)) {
      const isNeeded = wholes.some(([whole]) => whole === name)
      const target = (isNeeded || pick(2) === 0) && hand.one(other)
      if (isNeeded && !target) return undefined
      if (!target || (other === type && sameId(target.id, id))) continue
      chosen[name] = target.id
      if (other === type) for (const [whole] of wholes) chosen[whole] = target[whole]
    }
    return chosen
  }
  const written = () => Object.fromEntries(texts.map(name => [name, text]))
  async function edit(before: Shown, isForm: boolean) {
    const names = Object.keys(lists)
    const name = oneOf(pick, pick(2) ? names : texts) ?? texts[0]
    if (!update || !name) return false
    const things = listOf(before[name])
    const isLess = things.length > 0 && !pick(3)
    const changes = { [name]: name in lists ? (isLess ? things.slice(1) : [...things, lists[name]!(text)]) : text }
    const saved = await update({ id: before.id, ...changes, ...(isForm && { before }) })
    return Boolean(saved) && !isLess
  }
  /** What is a part of something stays there, and on one day there may be but one. */
  async function move({ id }: Shown) {
    const { one = [] } = declaredKinds.get(type)!
    const changes = Object.entries({ ...named(id), ...made?.(hand) }).filter(([name]) => !one.includes(name))
    if (!wholesOf(type).length) await update?.({ id, ...Object.fromEntries(changes) })
  }

  const action = pick(20)
  if (!create || (record && action < 4 && taps)) {
    await taps?.(hand, record!)
    return false
  }
  if (action < 8 || !record) {
    const place = named()
    return Boolean(place && (await create({ ...written(), ...place, ...made?.(hand) })))
  }
  if (action < 12) return edit(record, pick(2) > 0)
  if (action === 12) {
    const { form } = app
    app.form = form ? undefined : { type, before: { ...record } }
    return form?.type === type && edit(form.before, true)
  }
  if (action === 13) await move(record)
  else if (action < 17) {
    if (remove && mayDelete(type, [record])) await remove(record.id)
  } else if (action === 17) {
    const version = oneOf(pick, app.history().findVersions(''))
    if (version) await app.history().restoreVersion(version)
  } else if (action === 18) {
    const some = hand.some(type)
    if (remove && mayDelete(type, some, true)) await app.writeAll(some, each => remove(each.id))
  } else vi.setSystemTime(Date.now() + pick(40) * 60_000)
  return false
}

/** All of it is sent and heard of: what one phone is told may make another one write once more. */
export async function meet<Own extends Phone>(phones: readonly Own[], hear: (phone: Own) => unknown = () => {}) {
  for (let i = 0; i < 3; i++)
    for (const phone of phones) {
      Object.assign(phone.own.line, { network: 'wifi', fate: () => 'arrives' })
      await phone.app.sendAll()
      await hear(phone)
      await phone.app.fetch()
    }
}
/** The records of all kinds as the server tells them at this moment, however bad the phone's line is. */
export async function onServer({ own: { line }, app }: Phone): Promise<Record<string, Fields[]>> {
  const { fate, network } = line
  Object.assign(line, { fate: () => 'arrives', network: 'wifi' })
  const answers = [...app.known].map(async ([type, { calls }]) => {
    const reply = await calls.list({}, { silent: true })
    return [type, reply ? rowsOf(reply.data).map(fieldsOf) : []] as const
  })
  const lists = Object.fromEntries(await Promise.all(answers))
  Object.assign(line, { fate, network })
  return lists
}

/** What is wrong when two phones have met: they show the same, nothing waits, and nothing stands there twice. */
export async function faultsOf(phones: readonly Phone[]) {
  const faults: string[] = []
  const [here, there] = phones.map(({ app }) => app.looks())
  /** What was refused shows only where it was written. */
  const isRefused = (type: string) =>
    phones.some(({ app }) => app.queue().failedChanges.some(each => each.dataType === type))
  for (const type of types) {
    if (isRefused(type)) continue
    const [mine, its] = [here![type]!, there![type]!]
    const only = [mine.filter(look => !its.includes(look)), its.filter(look => !mine.includes(look))]
    if (only.flat().length) faults.push(`${type} differs: ${only.join(' | ')}`)
    else if (String(mine) !== String(its)) faults.push(`${type} stands in another order`)
  }
  // what builds on a refused one waits with it
  for (const { app } of phones.filter(({ app }) => !app.queue().failedChanges.length))
    for (const { dataType, operation } of app.queue().pendingChanges) faults.push(`${dataType} ${operation} waits`)
  for (const [type, records] of Object.entries(await onServer(phones[0]!))) {
    const { one: unique = ['tempId'] } = declaredKinds.get(type)!
    const names = records.map(record => String(unique.map(name => record[name])))
    const twice = names.filter((name, i) => name && names.indexOf(name) < i)
    if (twice.length) faults.push(`${type} ${twice} stands twice`)
  }
  return faults
}
/** What can be read somewhere: on the server, in a phone's history, or in a change that was refused there. */
export const readable = async (phones: readonly Phone[]) =>
  JSON.stringify([await onServer(phones[0]!), phones.map(({ own, app }) => [own.own(), app.queue().failedChanges])])

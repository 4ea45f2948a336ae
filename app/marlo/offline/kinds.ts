// The kinds of records that are written offline-first. Each declares itself in its store (`offlineRecords`).
import { shallowReactive } from 'vue'
import type { Change, DataType, Layer, Overlay } from '#core/change'
import { declaredKinds } from '#core/kinds'
import type { Envelope, Fields, Id } from '#core/value'
import type { CallOptions } from '@/marlo/request'
import { userChanged } from '@/marlo/seams'

export type Reply = Promise<Envelope | false>

/** What stands in for a long list until all of it is there: its first rows, and what its main page tells of the others. */
export interface Beginning {
  list: readonly Fields[]
  [figure: string]: unknown
}

/** What a store says of its kind. */
export interface Kind<Item> {
  dataType: DataType
  calls: KnownKind['calls']
  /** What the server is sent of a record; of an update only what differs. */
  payload(input: Fields): Fields
  /** Cleans a record, whether it comes from the server or from the device. */
  normalize(record: Fields): Item
  /** Where the device keeps its copy of the list. */
  cacheKey?: string
  /** What a new user finds: stands there until the server has told his own. */
  firsts?: readonly object[]
  /** What the main page begins with, of thousands of records as the server sends them. */
  begin?(records: readonly Fields[]): Beginning
  /** The same, where the start page's first script has found it before any other script came. */
  early?(): Promise<Beginning>
  tempPrefix?: string
  /** Fields that tell one thing under several names, or follow from it: who writes one of them means them all. */
  names?: readonly (readonly (keyof Item & string)[])[]
  /**
   * For a second record where there can be but one (`one`): how a field of both becomes one. Else the newer says it.
   * `before` is always '', since there was no record before the two.
   */
  merge?: { [Field in keyof Item & string]?: (before: unknown, older: unknown, newer: unknown) => unknown }
  /** How an event, such as a check-in, changes a record that is shown. */
  apply?(record: Fields, event: Layer): Fields
  /** What a change brings about beside what it says; where it makes another record, `next` in its data names that. */
  follow?: Overlay['follow']
  /** What an update says beside the fields that differ. */
  adds?(data: Fields, shown: Fields): Fields
  /** The server took a change, at once or after it had waited; without a network nothing is told. */
  saved?(change: Change, record: Item): void
}

/** The kind's calls, and its list, for those who work on all of them. */
export interface KnownKind {
  calls: {
    list(query: Fields, options: CallOptions): Reply
    detail(id: Id, options: CallOptions): Reply
    create: (data: Fields, options: CallOptions) => Reply
    update: (data: Fields, options: CallOptions) => Reply
    delete: (id: Id, options: CallOptions) => Reply
  }
  /** The list as it is shown. */
  read(): readonly object[]
  /** The device held it, or the server has told it: from then on it may be said how many there are. */
  isKnown(): boolean
  /** Resolves when the device's copy has been read. */
  opened(): Promise<void> | undefined
  /**
   * Shows these in place of the list, where neither the device nor the server has told it yet: somebody looks at one page of
   * a space long before all of them have come. Answers whether it did.
   */
  begin(records: readonly Fields[]): Promise<boolean>
  /** Up to which count of changes the device has its list; 0 where that isn't known. */
  version(): number
  /** Nobody answered when it was last asked for: what is new in it was never told. */
  isBehind(): boolean
  /** Fetches it, or takes what the device holds; `false` when neither is to be had. */
  openList(options?: CallOptions): Promise<boolean>
  /** The record as it is shown, by any of its ids. */
  find(id: Id): ({ id: Id } & object) | undefined
  /** One that was deleted here, by itself or with its whole: as it was. */
  findGone(id: Id): Fields | undefined
  hasGone(): boolean
  /** What the server is sent to make a record anew. */
  payload(record: object): Fields
  /** A record as pages get it, from what the server tells. */
  clean(record: Fields): object
  /** What the server is sent of a change, and which texts and lists stood there before. */
  changedIn(known: object, input: Fields): { differing: Fields; before: Fields }
  /** As the store's own: shown at once, and sent. */
  update(input: { id: Id } & Fields): Promise<unknown>
  /** Fetches the list anew, quietly. Answers whether the server told it. */
  refresh(): Promise<boolean>
  /**
   * Whether the server has this record after all: asked for the list, it gets back what it has lost. Nothing, when nobody
   * answers.
   */
  regain(id: Id): Promise<boolean | undefined>
  /** The server took a change, at once or after it had waited. */
  saved(change: Change, id: Id): void
}

/** A store joins when it is first used. One that nobody has used holds nothing. */
export const kinds: Map<DataType, KnownKind> = shallowReactive(new Map())
userChanged.join(() => kinds.clear())

/** Where nobody answers, a new phone can only tell of what was written on it. */
const isTold = (kind: KnownKind) => kind.isKnown() || (kind.isBehind() && kind.read().length > 0)
/** Whether a page may say how many there are: what was written on a new phone shows before the others have come. */
export const areKnown = (...types: DataType[]) => types.every(type => kinds.has(type) && isTold(kinds.get(type)!))

const stores = import.meta.glob<{ default: () => unknown }>(['../store/*.ts', '!../store/sync.ts', '!**/*.test.ts'])

const fileOf = (dataType: DataType) => `../store/${dataType === 'task' ? 'todo' : dataType}.ts`
const hasStore = (dataType: DataType) => fileOf(dataType) in stores

/** Starts the kind's store if need be: what waits after a restart is sent before any page has asked for it. */
export async function kindOf(dataType: DataType) {
  if (!kinds.has(dataType)) (await stores[fileOf(dataType)]?.())?.default()
  await kinds.get(dataType)?.opened()
  return kinds.get(dataType)
}

/** Every kind that is written offline-first, whether somebody has used it or not. */
export async function allKinds(): Promise<[DataType, KnownKind][]> {
  const types = [...declaredKinds.keys()].filter(hasStore)
  const started = await Promise.all(types.map(kindOf))
  return types.flatMap((type, i) => (started[i] ? [[type, started[i]]] : []))
}

// The kinds of records that devices keep and write without a network. Each declares itself in a file of kinds/ that is
// called like the kind; backup, export, trash, versions and sync know it from there. The first load of the app brings
// all of them: what only the export needs stands in exports/.
import { isTempId } from './change'
import type { GroupType } from './group'
import { textLimitsOf } from './limits'
import { compareTexts, type Fields, lookUp, textOf } from './value'

export interface DeclaredKind {
  /** What people call such records. */
  label: string
  /** What they are called where the word stands alone, if that is more. */
  title?: string
  /** The word that counts them: '篇' for "这篇日记"; '个', if nothing is said. */
  counter?: string
  /** Of its picture (`getFeatureIcon`). */
  icon: string
  /** What its list is called in backups, exports, versions and the sync: like the kind itself, if nothing is said. */
  list?: string
  /** The field that puts its lists into order, the newest first; without one it is the order in which they were made. */
  newest?: string
  /** Which records it names, and of which kind they are: `{ taskId: 'task' }`. They may still have to be made. */
  names?: Readonly<Record<string, string>>
  /** The fields among these by which it is a part of another one: it goes with that, and comes back with it. */
  partOf?: readonly string[]
  /** Fields that repeat one of a record that it names, and follow it: `{ taskTitle: ['taskId', 'title'] }`. */
  copies?: Readonly<Record<string, readonly [name: string, field: string]>>
  /** Fields in which no two are alike together: to make such a record again means the one that is there. */
  one?: readonly string[]
  /** Where one of them begins, another ends: what was done to any of them comes in its order. */
  endsOthers?: true
  /**
   * The groups in which others share such records: a phone keeps theirs too, before somebody opens their page where there is
   * no network.
   */
  sharedIn?: readonly GroupType[]
  /** What one says that another was to make, and that is made by itself: a task that follows no other repeats no more. */
  alone?: Fields
  /** What people write in it by hand, beside the texts that have limits (limits.ts): that brings a deleted one back. */
  byHand?: readonly string[]
  /**
   * The fields that hold pictures and recordings, also those of what stands in a list: a device may still have to upload
   * some. Elsewhere the name of such a file is a word like any other.
   */
  files?: readonly string[]
  /** The number that the trash has stored for it. New kinds have none: there they are called by their name. */
  trash?: number
}

const files = import.meta.glob<DeclaredKind>('./kinds/*.ts', { eager: true, import: 'default' })

export const declaredKinds: ReadonlyMap<string, DeclaredKind> = new Map(
  Object.entries(files)
    .map(([path, kind]) => [path.slice('./kinds/'.length, -'.ts'.length), kind] as const)
    .sort(([, a], [, b]) => (a.trash ?? 100) - (b.trash ?? 100)),
)

/** What people call the records that are written online only. One that isn't here is a "记录". */
const onlineKinds: Readonly<Record<string, DeclaredKind>> = {
  smartTemplate: { label: '模板', icon: 'template' },
  automationRule: { label: '自动化规则', counter: '条', icon: 'settings' },
  address: { label: '收货地址', icon: 'shop' },
  taskTemplate: { label: '事项模板', icon: 'todo' },
  contentTemplate: { label: '页面模板', icon: 'template' },
  forum_post: { label: '帖子', icon: 'feedback' },
  feature_request: { label: '功能建议', icon: 'feedback' },
  team: { label: '团队', icon: 'team' },
  family: { label: '家庭', icon: 'family' },
}
/** How a kind is called, whether devices keep it or not. */
export const calledAs = (kind: string): DeclaredKind =>
  declaredKinds.get(kind) ?? lookUp(onlineKinds, kind) ?? { label: '记录', icon: 'todo' }

/** "这篇日记" */
export function thisOne(kind: string) {
  const { label, counter = '个' } = calledAs(kind)
  return `这${counter}${label}`
}

export const listNameOf = (kind: string) => declaredKinds.get(kind)?.list ?? kind
/** The kinds by the names that their lists travel by. */
export const syncedKinds: Readonly<Record<string, string>> = Object.fromEntries(
  [...declaredKinds.keys()].map(kind => [listNameOf(kind), kind]),
)

/** The kinds that its records name. */
export const kindsNamedBy = (kind: string) => Object.values(declaredKinds.get(kind)?.names ?? {})
/** The kinds whose records name those of this one. */
export const kindsNaming = (kind: string) => [...declaredKinds.keys()].filter(each => kindsNamedBy(each).includes(kind))

/** The kinds whose records go with one of this kind: its parts, and theirs. */
export function partsOf(kind: string, found = new Set<string>()) {
  for (const [part, { names = {}, partOf = [] }] of declaredKinds)
    if (!found.has(part) && partOf.some(name => names[name] === kind)) partsOf(part, found.add(part))
  return [...found]
}

/** What the trash knows a kind by. */
export const trashCodeOf = (kind: string) => declaredKinds.get(kind)?.trash ?? kind

/** How the records of a kind stand in its list, on the server and on the device. Those still to be made are the newest. */
export function newestFirst(kind: string) {
  const { newest } = declaredKinds.get(kind) ?? {}
  const numberOf = ({ id }: Fields) => (isTempId(id) ? Number.MAX_VALUE : Number(id))
  return (a: Fields, b: Fields) =>
    (newest ? compareTexts(textOf(b[newest]), textOf(a[newest])) : 0) || numberOf(b) - numberOf(a)
}

/** Whether somebody wrote this himself, or only tapped. */
export const isByHand = (kind: string, field: string) =>
  field in textLimitsOf(kind) || declaredKinds.get(kind)?.byHand?.includes(field) === true

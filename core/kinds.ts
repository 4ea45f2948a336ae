// The kinds of records that devices keep and write without a network. Each declares itself in a file of kinds/ that is
// called like the kind; backup, export, trash, versions and sync know it from there. The first load of the app brings
// all of them: what only the export needs stands in exports/.
import { compareTexts, type Fields, textOf } from './value'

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
  /** The number that the trash has stored for it. New kinds have none: there they are called by their name. */
  trash?: number
}

const files = import.meta.glob<DeclaredKind>('./kinds/*.ts', { eager: true, import: 'default' })

export const declaredKinds: ReadonlyMap<string, DeclaredKind> = new Map(
  Object.entries(files)
    .map(([path, kind]) => [path.slice('./kinds/'.length, -'.ts'.length), kind] as const)
    .sort(([, a], [, b]) => (a.trash ?? 100) - (b.trash ?? 100)),
)

/** "这篇日记" */
export function thisOne(kind: string) {
  const { label = '记录', counter = '个' } = declaredKinds.get(kind) ?? {}
  return `这${counter}${label}`
}

export const listNameOf = (kind: string) => declaredKinds.get(kind)?.list ?? kind
/** The kinds by the names that their lists travel by. */
export const syncedKinds: Readonly<Record<string, string>> = Object.fromEntries(
  [...declaredKinds.keys()].map(kind => [listNameOf(kind), kind]),
)

/** What the trash knows a kind by. */
export const trashCodeOf = (kind: string) => declaredKinds.get(kind)?.trash ?? kind

/** How the records of a kind stand in its list, on the server and on the device. */
export function newestFirst(kind: string) {
  const { newest } = declaredKinds.get(kind) ?? {}
  return (a: Fields, b: Fields) =>
    (newest ? compareTexts(textOf(b[newest]), textOf(a[newest])) : 0) || Number(b.id) - Number(a.id)
}

// What spaces and pages hold beside blocks: databases, templates, and what was done in a space.
import { type DateTime, toDateTimeString } from './date'
import { cleaned, type Fields, fieldsOf, type Id, idOf, textOf, toNumber } from './value'

/**
 * What databases, properties, views and templates have in common. Activities stand apart because
 * they have no updateTime.
 */
interface Stored {
  id: Id
  createTime: DateTime
  updateTime: DateTime
}
/**
 * Expects a record that has been through fieldsOf. The normalizers spread the result first, so a
 * field they name after it would win over one from here.
 */
const stored = (record: Fields): Stored => ({
  id: idOf(record.id),
  createTime: toDateTimeString(record.createTime),
  updateTime: toDateTimeString(record.updateTime),
})

export interface WorkspaceDatabase extends Stored {
  pageId: Id
  title: string
  description: string
  icon: string
}
export function normalizeWorkspaceDatabase(value: unknown): WorkspaceDatabase {
  const record = fieldsOf(value)
  return cleaned(record, {
    ...stored(record),
    pageId: idOf(record.pageId),
    title: textOf(record.title),
    description: textOf(record.description),
    icon: textOf(record.icon),
  })
}

/**
 * Shared by columns and views, both of which belong to one database through databaseId.
 */
interface OfDatabase extends Stored {
  databaseId: Id
  name: string
  config: unknown
  sortOrder: number
}
/**
 * Adds to stored() what columns and views share. config is not parsed: an object or a JSON string
 * stays as it came, while undefined, 0, false and '' become null.
 */
const ofDatabase = (record: Fields): OfDatabase => ({
  ...stored(record),
  databaseId: idOf(record.databaseId),
  name: textOf(record.name),
  config: record.config || null,
  sortOrder: toNumber(record.sortOrder),
})

/** A column. */
export interface DatabaseProperty extends OfDatabase {
  propertyType: string
}
/**
 * A column whose type comes out of textOf empty is taken for a text column.
 */
export function normalizeDatabaseProperty(value: unknown): DatabaseProperty {
  const record = fieldsOf(value)
  return cleaned(record, { ...ofDatabase(record), propertyType: textOf(record.propertyType) || 'text' })
}

export interface DatabaseView extends OfDatabase {
  viewType: string
  isDefault: boolean
}
/**
 * A view without a type is taken for a table. isDefault goes by truthiness: 1 counts as true, but
 * so would the string '0'.
 */
export function normalizeDatabaseView(value: unknown): DatabaseView {
  const record = fieldsOf(value)
  return cleaned(record, {
    ...ofDatabase(record),
    viewType: textOf(record.viewType) || 'table',
    isDefault: Boolean(record.isDefault),
  })
}

/** What a page can begin with. */
export interface ContentTemplate extends Stored {
  name: string
  description: string
  category: string
  thumbnail: string
  data: unknown
  isSystem: boolean
  isPublic: boolean
  usageCount: number
  rating: number
  ratingCount: number
  sortOrder: number
}
/**
 * A template without a category falls under 'custom'. data is handed on unparsed, with null for
 * every falsy value, so a reader has to check for null and for the form it came in.
 */
export function normalizeContentTemplate(value: unknown): ContentTemplate {
  const record = fieldsOf(value)
  return cleaned(record, {
    ...stored(record),
    name: textOf(record.name),
    description: textOf(record.description),
    category: textOf(record.category) || 'custom',
    thumbnail: textOf(record.thumbnail),
    data: record.data || null,
    isSystem: Boolean(record.isSystem),
    isPublic: Boolean(record.isPublic),
    usageCount: toNumber(record.usageCount),
    rating: toNumber(record.rating),
    ratingCount: toNumber(record.ratingCount),
    sortOrder: toNumber(record.sortOrder),
  })
}

export interface WorkspaceActivity {
  id: Id
  workspaceId: Id
  actionType: string
  targetType: string
  targetId: Id | null
  description: string
  metadata: unknown
  createTime: DateTime
}
/**
 * Without action and target type, an entry reads as the update of a page. A falsy targetId becomes
 * null, which is the one sign that no target is known. metadata passes through unparsed, as config
 * and data do above.
 */
export function normalizeWorkspaceActivity(value: unknown): WorkspaceActivity {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    workspaceId: idOf(record.workspaceId),
    actionType: textOf(record.actionType) || 'update',
    targetType: textOf(record.targetType) || 'page',
    targetId: idOf(record.targetId) || null,
    description: textOf(record.description),
    metadata: record.metadata || null,
    createTime: toDateTimeString(record.createTime),
  })
}

/*
 * Turns a raw record into a template with usable defaults: lists become lists of text, and an
 * empty category, role list or member limit is filled in.
 */
import { fieldsOf, type Id, idOf, listOf, textOf, toNumber } from './value'

/** A kind of space that several people share: what it offers, and which roles it knows. */
export interface WorkspaceTemplate {
  id: Id
  name: string
  description: string
  icon: string
  category: string
  features: string[]
  permissions: string[]
  maxMembers: number
  isSystem: boolean
  usageCount: number
  createTime: string
  updateTime: string
}

export function normalizeWorkspaceTemplate(value: unknown): WorkspaceTemplate {
  const record = fieldsOf(value)
  // Worked out ahead of the object because its length decides: an empty list becomes owner and
  // member, while ['viewer'] stays alone.
  const permissions = listOf(record.permissions).map(textOf)
  // A maxMembers of 0 becomes 10, so 0 cannot mean "no limit" here.
  return {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    icon: textOf(record.icon),
    category: textOf(record.category) || 'custom',
    features: listOf(record.features).map(textOf),
    permissions: permissions.length ? permissions : ['owner', 'member'],
    maxMembers: toNumber(record.maxMembers) || 10,
    isSystem: Boolean(record.isSystem),
    usageCount: toNumber(record.usageCount),
    createTime: textOf(record.createTime),
    updateTime: textOf(record.updateTime),
  }
}

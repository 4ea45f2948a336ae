// Spaces that hold pages, and pages that hold blocks of text, some inside others.
import type { SyncState } from './change'
import { type DateTime, toDateTimeString } from './date'
import { anything, flag, id, oneOf, picture, text, whole } from './fields'
import { limited, limitTexts, takes, usualTexts } from './limits'
import {
  cleaned,
  type Draft,
  fieldsOf,
  groupBy,
  type Id,
  idField,
  idOf,
  lookUp,
  sameId,
  textOf,
  toNumber,
} from './value'

export const workspaceTypes = ['personal', 'collaborative'] as const
export type WorkspaceType = (typeof workspaceTypes)[number]

export interface Workspace extends SyncState {
  id: Id
  name: string
  description: string
  /** An emoji. */
  icon: string
  coverImage: string
  /** Everybody may read it. */
  isPublic: boolean
  isFavorite: boolean
  workspaceType: string
  templateId: Id | null
  sortOrder: number
  createTime: DateTime
  updateTime: DateTime
}

export interface WorkspacePage extends SyncState {
  id: Id
  workspaceId: Id
  /** The page below which it stands. */
  parentId: Id | null
  title: string
  icon: string
  coverImage: string
  pageType: number
  isFavorite: boolean
  sortOrder: number
  createTime: DateTime
  updateTime: DateTime
}

export interface Block extends SyncState {
  id: Id
  pageId: Id
  /** The block in which it lies. */
  parentBlockId: Id | null
  /** One of `blockTypes`; a newer app may know more. */
  blockType: string
  content: string
  properties: unknown
  metadata: unknown
  isChecked: boolean
  sortOrder: number
  createTime: DateTime
  updateTime: DateTime
}

interface BlockKind {
  icon: string
  name: string
  /** What stands there as long as nothing is written. */
  hint?: string
  /** Other blocks can lie in it. */
  nests?: true
}
/** In the order in which they are offered. */
export const blockTypes = {
  text: { icon: '📝', name: '文本', hint: '空文本块' },
  heading_1: { icon: 'H1', name: '一级标题' },
  heading_2: { icon: 'H2', name: '二级标题' },
  heading_3: { icon: 'H3', name: '三级标题' },
  bullet_list: { icon: '•', name: '无序列表', hint: '列表项', nests: true },
  numbered_list: { icon: '1.', name: '有序列表', hint: '列表项', nests: true },
  todo: { icon: '☑️', name: '待办事项', nests: true },
  toggle: { icon: '▶', name: '折叠块', nests: true },
  quote: { icon: '❝', name: '引用', hint: '引用内容' },
  divider: { icon: '—', name: '分隔线' },
} as const satisfies Record<string, BlockKind>
export type BlockType = keyof typeof blockTypes
export const blockKind = ({ blockType }: Pick<Block, 'blockType'>) => lookUp<BlockKind>(blockTypes, blockType)

/** When a page was last written on; a block that only the device knows has no other time than that of its making. */
export const lastWritten = (page: WorkspacePage, blocks: readonly Block[]): DateTime =>
  [page, ...blocks].reduce((last, { createTime, updateTime }) => {
    const time = updateTime || createTime
    return time > last ? time : last
  }, '')

/** What a block is called where it stands alone, in the trash say. */
export const blockTitle = (block: Pick<Block, 'blockType' | 'content'>) =>
  block.content.trim() || (blockKind(block)?.name ?? '内容块')

const description = { name: '描述', longest: 500 }
export const workspaceTexts = limitTexts('workspace', { name: { name: '名称', longest: 100 }, description })
export const pageTexts = limitTexts('page', { title: usualTexts.title })
export const blockTexts = limitTexts('block', { content: { name: '内容', longest: 20_000 } })

const icon = text(50).named('图标').chosen
const coverImage = picture.named('封面')

export const workspaceFields = takes('workspace', {
  name: limited(workspaceTexts.name).required,
  description: limited(workspaceTexts.description),
  icon,
  coverImage,
  isPublic: flag,
  isFavorite: flag,
  workspaceType: oneOf(...workspaceTypes).named('类型'),
  templateId: id.or(null).tiedTo('contentTemplate'),
  sortOrder: whole,
})

export const pageFields = takes('page', {
  workspaceId: id.partOf('workspace'),
  parentId: id.or(null).partOf('page'),
  title: limited(pageTexts.title),
  icon,
  coverImage,
  pageType: whole,
  isFavorite: flag,
  sortOrder: whole,
})

export const blockFields = takes('block', {
  pageId: id.partOf('page'),
  parentBlockId: id.or(null).partOf('block'),
  blockType: text(50).or('text').named('类型').chosen,
  content: limited(blockTexts.content),
  properties: anything(20_000).named('属性'),
  metadata: anything(20_000).named('附加信息'),
  isChecked: flag,
  sortOrder: whole,
})

const times = ({ createTime, updateTime }: Record<string, unknown>) => ({
  createTime: toDateTimeString(createTime),
  updateTime: toDateTimeString(updateTime),
})

export function normalizeWorkspace(value?: unknown): Workspace {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    name: textOf(record.name),
    description: textOf(record.description),
    icon: textOf(record.icon),
    coverImage: textOf(record.coverImage),
    isPublic: Boolean(record.isPublic),
    isFavorite: Boolean(record.isFavorite),
    workspaceType: textOf(record.workspaceType) || 'personal',
    templateId: idOf(record.templateId) || null,
    sortOrder: toNumber(record.sortOrder),
    ...times(record),
  })
}

/** As everybody sees it in the list of what people made public. */
export const normalizePublicWorkspace = (value: unknown) => ({
  ...normalizeWorkspace(value),
  memberName: textOf(fieldsOf(value).memberName),
  pageCount: toNumber(fieldsOf(value).pageCount),
})

export function normalizeWorkspacePage(value?: unknown): WorkspacePage {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    workspaceId: idOf(record.workspaceId),
    parentId: idOf(record.parentId) || null,
    title: textOf(record.title),
    icon: textOf(record.icon),
    coverImage: textOf(record.coverImage),
    pageType: toNumber(record.pageType),
    isFavorite: Boolean(record.isFavorite),
    sortOrder: toNumber(record.sortOrder),
    ...times(record),
  })
}

export function normalizeBlock(value?: unknown): Block {
  const record = fieldsOf(value)
  return cleaned(record, {
    id: idOf(record.id),
    pageId: idOf(record.pageId),
    parentBlockId: idOf(record.parentBlockId) || null,
    blockType: textOf(record.blockType) || 'text',
    content: textOf(record.content),
    properties: record.properties || null,
    metadata: record.metadata || null,
    isChecked: Boolean(record.isChecked),
    sortOrder: toNumber(record.sortOrder),
    ...times(record),
  })
}

export function toWorkspacePayload(draft: Draft<Workspace>) {
  const { name, description, icon, coverImage, isPublic, isFavorite, workspaceType, templateId, sortOrder } =
    normalizeWorkspace(draft)
  return {
    ...idField(draft),
    name: name.trim(),
    description: description.trim(),
    icon,
    coverImage,
    isPublic,
    isFavorite,
    workspaceType,
    templateId,
    sortOrder,
  }
}

export function toPagePayload(draft: Draft<WorkspacePage>) {
  const { workspaceId, parentId, title, icon, coverImage, pageType, isFavorite, sortOrder } =
    normalizeWorkspacePage(draft)
  return {
    ...idField(draft),
    workspaceId,
    parentId,
    title: title.trim(),
    icon,
    coverImage,
    pageType,
    isFavorite,
    sortOrder,
  }
}

export function toBlockPayload(draft: Draft<Block>) {
  const { pageId, parentBlockId, blockType, content, properties, metadata, isChecked, sortOrder } =
    normalizeBlock(draft)
  return {
    ...idField(draft),
    pageId,
    parentBlockId,
    blockType,
    content,
    properties,
    metadata,
    isChecked,
    sortOrder,
  }
}

type Placed = Pick<Block, 'id' | 'sortOrder'>
/** As they stand one below the other. Two devices may have given one place twice: then the older one is first. */
export const inOrder = <T extends Placed>(records: readonly T[]) =>
  [...records].sort(
    (a, b) => a.sortOrder - b.sortOrder || toNumber(a.id, Infinity) - toNumber(b.id, Infinity) || 0, // new ones last
  )
/** Where one more stands last. */
export const lastPlace = (records: readonly Placed[]) =>
  records.reduce((last, { sortOrder }) => Math.max(last, sortOrder + 1), 0)

/**
 * What one device writes in a row. It stays together, though another one writes at the end of the same page meanwhile, in a
 * tunnel say.
 */
export class Row {
  /** From its first place to the one behind its last line, by what these lie in. */
  private readonly rows = new Map<string, { first: number; end: number }>()

  /**
   * Where the next one stands: last. A row begins at its moment, by the server's clock: no row of another device begins
   * there. It ends when somebody else's line is seen below it.
   */
  next(records: readonly Placed[], now: number, parent: Id | null = null) {
    const last = lastPlace(records)
    const row = this.rows.get(String(parent))
    const goesOn = row && row.first < last && last <= row.end
    const place = goesOn ? row.end : Math.max(now, last)
    this.rows.set(String(parent), { first: goesOn ? row.first : place, end: place + 1 })
    return place
  }
}

/** The favourites first. */
export const sortWorkspaces = <T extends Workspace>(workspaces: readonly T[]) =>
  [...workspaces].sort((a, b) => Number(b.isFavorite) - Number(a.isFavorite) || a.sortOrder - b.sortOrder)

/** What lies in a block or, without one, on the page itself. */
export const blocksIn = <T extends Block>(blocks: readonly T[], parent: Id | null = null) =>
  inOrder(blocks.filter(({ parentBlockId }) => (parent === null ? !parentBlockId : sameId(parentBlockId, parent))))
/** All blocks of a page by the one in which they lie; what stands on the page itself is under ''. */
export const blockTree = (blocks: readonly Block[]): ReadonlyMap<string, readonly Block[]> =>
  new Map(
    groupBy(blocks, ({ parentBlockId }) => String(parentBlockId ?? '')).map(([parent, inner]) => [
      parent,
      inOrder(inner),
    ]),
  )
/** The numbers of a list's items, by their places. What else stands between two items doesn't begin a new list. */
export function listNumbers(siblings: readonly Block[]) {
  let last = 0
  return siblings.map(({ blockType }) => (blockType === 'numbered_list' ? ++last : last))
}

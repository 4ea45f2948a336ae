/*
 * Holds spaces, pages and blocks as three sets of offline records and derives groups, counts and
 * search results from their lists. Reads go through computed values, so they follow each change of
 * the lists without a call. Writes go to the set concerned, whose `saved` callback then checks
 * that the record and what it belongs to are known here. Where one is missing, all three sets are
 * opened again. Public spaces and pages in the trash are fetched past these sets and go to the
 * caller alone.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Change } from '#core/change'
import { finder, type Id, isOk, sameId } from '#core/value'
import {
  type Block,
  blocksIn,
  inOrder,
  normalizeBlock,
  normalizeWorkspace,
  normalizeWorkspacePage,
  toBlockPayload,
  toPagePayload,
  toWorkspacePayload,
  type Workspace,
  type WorkspacePage,
} from '#core/workspace'
import { BlockApi, PageApi, SpaceApi, WorkspaceApi } from '@/marlo/api/tallora/workspace'
import { inGroups } from '@/marlo/offline/grouped'
import { offlineRecords } from '@/marlo/offline/records'
import { rowsFrom } from './answers'
import { workspaceContents } from './workspaceContents'

/** The user's own spaces with all their pages and blocks. What others made public never comes in here. */
export const useWorkspaceStore = defineStore('workspace', () => {
  const spaces = offlineRecords<Workspace>({
    dataType: 'workspace',
    calls: SpaceApi,
    payload: toWorkspacePayload,
    normalize: normalizeWorkspace,
    // `spaces` is looked up when the callback runs, not while the set is being made, so naming it
    // inside its own definition works. The same goes for the two sets below.
    saved: (change, { id }) => learn(change, spaces.find(id)),
  })
  const pages = offlineRecords<WorkspacePage>({
    dataType: 'page',
    calls: PageApi,
    payload: toPagePayload,
    normalize: normalizeWorkspacePage,
    // The page's space is checked too: a page whose space is missing from the list could not be
    // shown under it.
    saved: (change, { id, workspaceId }) => learn(change, pages.find(id), spaces.find(workspaceId)),
  })
  const blocks = offlineRecords<Block>({
    dataType: 'block',
    calls: BlockApi,
    payload: toBlockPayload,
    normalize: normalizeBlock,
    // A block at the top has no parent, and `!parentBlockId` then gives `true`, which learn does
    // not take for a missing record. For a nested block the parent itself is looked up.
    saved(change, { id, pageId, parentBlockId }) {
      learn(change, blocks.find(id), pages.find(pageId), !parentBlockId || blocks.find(parentBlockId))
    },
  })

  // The filter gives a new array, so ordering it leaves the list of the set alone. `isMeant` may
  // answer with any value, as just its truthiness counts.
  const workspacesWith = (isMeant: (workspace: Workspace) => unknown) =>
    computed(() => inOrder(spaces.list.value.filter(isMeant)))
  const favoriteWorkspaces = workspacesWith(({ isFavorite }) => isFavorite)
  const personalWorkspaces = workspacesWith(({ workspaceType }) => workspaceType === 'personal')
  const collaborativeWorkspaces = workspacesWith(({ workspaceType }) => workspaceType === 'collaborative')
  // The counts overlap, as a favourite space may be personal as well, so they need not add up to
  // `total`.
  const workspaceStats = computed(() => ({
    total: spaces.list.value.length,
    favorite: favoriteWorkspaces.value.length,
    personal: personalWorkspaces.value.length,
    collaborative: collaborativeWorkspaces.value.length,
  }))

  // Keys are turned into text here and in the lookups, so that the ids 12 and '12' meet in the
  // same group.
  const pagesIn = inGroups(pages.list, ({ workspaceId }) => String(workspaceId))
  const pagesByWorkspace = (workspaceId: Id) => pagesIn.of(String(workspaceId))
  const blocksOn = inGroups(blocks.list, ({ pageId }) => String(pageId))
  /** The nested ones too. */
  const blocksByPage = (pageId: Id) => blocksOn.of(String(pageId))
  const todoBlocks = computed(() => blocks.list.value.filter(({ blockType }) => blockType === 'todo'))

  const searchKeyword = ref('')
  // The matcher is built once per run and shared by the three filters. Spaces are matched by name
  // and description, pages by title, blocks by content.
  const searchResults = computed(() => {
    const isFound = finder(searchKeyword.value)
    return {
      workspaces: spaces.list.value.filter(({ name, description }) => isFound(name, description)),
      pages: pages.list.value.filter(({ title }) => isFound(title)),
      blocks: blocks.list.value.filter(({ content }) => isFound(content)),
    }
  })
  // The results can be read right after the keyword is set, because a computed value is worked out
  // anew on the next read.
  function search(keyword: string) {
    searchKeyword.value = keyword
    return searchResults.value
  }

  /** Answers `false` when one of them is to be had neither here nor there. */
  async function open(...lists: { openList(): Promise<boolean> }[]) {
    // The sets are opened side by side, and the answer waits for the slowest.
    const opened = await Promise.all(lists.map(kind => kind.openList()))
    return opened.every(Boolean)
  }
  /** What stands on a page needs all three. */
  const openAll = () => open(spaces, pages, blocks)
  /** What another device deleted the server brings back for what is written there. Here that is no longer known. */
  function learn({ operation }: Change, ...known: unknown[]) {
    // After a deletion a missing record is what one expects, so it starts nothing. Otherwise one
    // `undefined` is enough: a block saved for page 5, while page 5 is not in the list, has
    // everything opened again. The caller isn't kept waiting for that.
    if (operation !== 'delete' && known.includes(undefined)) void openAll()
  }
  /** Whether the page is a favourite now. */
  async function togglePageFavorite(id: Id) {
    // The new value is the opposite of what the list holds now. An unknown page sends nothing and
    // answers `false`.
    const page = pages.find(id)
    const saved = page && (await pages.update({ id, isFavorite: !page.isFavorite }))
    return saved?.isFavorite ?? false
  }
  // The set answers a failed update with `null`, which becomes `false` here.
  const toggleTodoChecked = async (id: Id, isChecked: boolean) => (await blocks.update({ id, isChecked })) !== null

  // A reply without rows becomes an empty list. The spaces are returned and not stored, so
  // workspaceList and the counts stay as they are.
  const fetchPublicWorkspaceList = async () =>
    ((await rowsFrom(WorkspaceApi.getPublicWorkspaceList())) ?? []).map(normalizeWorkspace)

  // Goes to the caller alone, so that pages in the trash don't turn up in pageList, in the groups
  // or in the search.
  const fetchTrashPageList = async () =>
    ((await rowsFrom(WorkspaceApi.getTrashPageList())) ?? []).map(normalizeWorkspacePage)
  /** With all that stood on it. */
  async function restorePage(id: Id) {
    const isBack = isOk(await WorkspaceApi.restorePage(id))
    // The lists here know neither the page nor its blocks, so they are opened again before the
    // answer. The answer tells whether the page was restored, not whether the opening went well.
    if (isBack) await openAll()
    return isBack
  }

  // The derived values empty themselves with the three lists. The keyword is separate state and
  // has to be cleared by hand.
  function resetState() {
    for (const kind of [spaces, pages, blocks]) kind.reset()
    searchKeyword.value = ''
  }

  // What workspaceContents brings is spread in last, so a name used there as well would replace
  // the one given here. New names must differ on both sides.
  return {
    /** With the names of their pages. */
    openSpaces: () => open(spaces, pages),
    openAll,
    resetState,

    workspaceList: spaces.list,
    currentWorkspace: spaces.current,
    loading: spaces.loading,
    findWorkspace: spaces.find,
    fetchWorkspaceList: spaces.fetchList,
    fetchWorkspaceDetail: spaces.fetchDetail,
    createWorkspace: spaces.create,
    updateWorkspace: spaces.update,
    deleteWorkspace: spaces.remove,
    fetchPublicWorkspaceList,
    favoriteWorkspaces,
    publicWorkspaces: workspacesWith(({ isPublic }) => isPublic),
    personalWorkspaces,
    collaborativeWorkspaces,
    // Takes an argument and therefore can't be a computed value: the list is filtered on each
    // call, as in the other lookups by id.
    workspacesByTemplate: (id: Id) => spaces.list.value.filter(({ templateId }) => sameId(templateId, id)),
    workspaceStats,

    pageList: pages.list,
    arePagesKnown: pages.isKnown,
    currentPage: pages.current,
    findPage: pages.find,
    fetchPageDetail: pages.fetchDetail,
    createPage: pages.create,
    updatePage: pages.update,
    deletePage: pages.remove,
    togglePageFavorite,
    fetchTrashPageList,
    restorePage,
    pagesByWorkspace,
    // A page without a parent counts as a root. One whose parent is merely missing from the list
    // does not appear here.
    rootPages: (workspaceId: Id) => pagesByWorkspace(workspaceId).filter(({ parentId }) => !parentId),
    // Goes through the pages of all spaces, as the parent's id is enough to tell them apart.
    childPages: (id: Id) => pages.list.value.filter(({ parentId }) => sameId(parentId, id)),
    favoritePages: computed(() => pages.list.value.filter(({ isFavorite }) => isFavorite)),

    blockList: blocks.list,
    currentBlock: blocks.current,
    findBlock: blocks.find,
    fetchBlockDetail: blocks.fetchDetail,
    createBlock: blocks.create,
    updateBlock: blocks.update,
    deleteBlock: blocks.remove,
    toggleTodoChecked,
    blocksByPage,
    childBlocks: (id: Id) => blocksIn(blocks.list.value, id),
    // Starts from blocksByPage, so nested blocks of the type are found too.
    blocksByPageAndType: (pageId: Id, type: string) =>
      blocksByPage(pageId).filter(({ blockType }) => blockType === type),
    todoBlocks,
    completedTodos: computed(() => todoBlocks.value.filter(({ isChecked }) => isChecked)),

    searchKeyword,
    searchResults,
    search,

    ...workspaceContents(),
  }
})

export default useWorkspaceStore

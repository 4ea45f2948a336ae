// No page shows this yet: help, wishes, bugs, the forum and the roadmap, as the server has them.
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { createdId, type Envelope, type Fields, fieldsOf, type Id, isOk, listOf, sameId, toNumber } from '#core/value'
import { CommunityApi } from '@/marlo/api/tallora/community'
import { dataFrom, recordFrom, rowsFrom } from './answers'

type Answer = Promise<Envelope | false>

/**
 * Functions rather than constants: each call gives new arrays, so a reset never brings back one
 * that has been filled.
 */
const lists = () => ({
  knowledgeList: [] as Fields[],
  featureList: [] as Fields[],
  myFeatureRequests: [] as Fields[],
  bugList: [] as Fields[],
  myBugReports: [] as Fields[],
  forumList: [] as Fields[],
  myPosts: [] as Fields[],
  myTickets: [] as Fields[],
})
/**
 * One mark for each area, not for each call: `bugList` and `myBugReports` share `bugLoading`.
 */
const busy = () => ({
  knowledgeLoading: false,
  featureLoading: false,
  bugLoading: false,
  forumLoading: false,
  ticketLoading: false,
  roadmapLoading: false,
})
const others = () => ({
  currentArticle: null as Fields | null,
  currentPost: null as Fields | null,
  currentTicket: null as Fields | null,
  knowledgeCategories: [] as unknown[],
  roadmapItems: [] as Fields[],
  roadmapVersions: [] as unknown[],
  loading: false,
  activeTab: 'knowledge',
})
/**
 * Limits `filling`, `making` and `amend` to the lists of records, so the compiler refuses a key
 * such as `currentPost`.
 */
type List = keyof ReturnType<typeof lists>
type Busy = keyof ReturnType<typeof busy>
/**
 * The state at the start and after `resetState`, so a new field belongs in one of the three parts.
 */
const nothing = () => ({ ...lists(), ...busy(), ...others() })
type State = ReturnType<typeof nothing>

export const useCommunityStore = defineStore('community', () => {
  const state = reactive(nothing())

  // The work has already begun when it comes in; the mark goes up in the same step and falls on
  // success and on rejection alike.
  async function during<T>(name: Busy, work: Promise<T>) {
    state[name] = true
    return work.finally(() => {
      state[name] = false
    })
  }
  // A refusal becomes an empty list here, so whoever must tell the two apart has to look at the
  // answer itself.
  const rowsOfAnswer = async (answer: Answer) => ((await rowsFrom(answer)) ?? []).map(fieldsOf)

  // The newest answer asked for, by list. Promises are compared by identity, so two loads with the
  // same query are still told apart.
  const latest = new Map<List, Answer>()
  /** Of overlapping loads the newest counts; one that fails leaves the list as it was. */
  const filling =
    (list: List, name: Busy, call: (query: Fields) => Answer) =>
    (query: Fields = {}) => {
      const answer = call(query)
      // Noted before anything is awaited, so an older load that ends later already finds itself
      // replaced.
      latest.set(list, answer)
      const load = async () => {
        const rows = await rowsOfAnswer(answer)
        // If load A starts, then B, and A answers last, A's rows aren't stored. The answer is
        // awaited again only to read it: no second request goes out, and a refusal doesn't empty
        // the list.
        if (latest.get(list) === answer && isOk(await answer)) state[list] = rows
        // The caller gets the rows of its own query, even where a newer load has taken the list.
        return rows
      }
      return during(name, load())
    }

  // Lays what `change` returns over a copy of each record with this id, so `change` names only the
  // fields that differ, and {} leaves the record as it is. Lists without the id keep their
  // records.
  function amend(id: unknown, change: (record: Fields) => Fields, ...among: List[]) {
    for (const list of among)
      state[list] = state[list].map(record => (sameId(record.id, id) ? { ...record, ...change(record) } : record))
  }
  /** What didn't get there has failed: nothing of it is kept, and nothing waits. */
  const making =
    (call: (record: Fields) => Answer, start: Fields, ...into: List[]) =>
    async (record: Fields) => {
      const reply = await call(record)
      if (!isOk(reply)) return null
      // Later parts win: the caller's fields over the starting ones, and the server's id over
      // both. { title } becomes { status: 'pending', voteCount: 0, title, id: 41 }.
      const made = { ...start, ...record, id: createdId(reply.data) }
      // a list that was loaded meanwhile has it already
      for (const list of into) state[list] = [made, ...state[list].filter(({ id }) => !sameId(id, made.id))]
      return made
    }
  // Makes a change for `amend`: with 'voteCount' and -1, a record with 3 votes gives { voteCount:
  // 2 }. The new count is worked out from the record in each list, not from a number the caller
  // read earlier.
  const more = (name: string, by: number) => (record: Fields) => ({ [name]: toNumber(record[name]) + by })

  async function voteFeatureRequest(id: Id, hasVoted: boolean) {
    const isDone = isOk(await CommunityApi.voteFeatureRequest(id, hasVoted))
    // A record that already stands as wanted isn't counted again: voting twice takes 3 to 4 and
    // leaves it there, and taking the vote back gives 3.
    const vote = (record: Fields) =>
      record.hasVoted === hasVoted ? {} : { hasVoted, ...more('voteCount', hasVoted ? 1 : -1)(record) }
    if (isDone) amend(id, vote, 'featureList', 'myFeatureRequests')
    return isDone
  }
  // `postId` in the comment says which post's count goes up; without data in the answer it stays.
  async function commentForumPost(comment: Fields) {
    const made = await dataFrom(CommunityApi.commentForumPost(comment))
    if (made) amend(comment.postId, more('commentCount', 1), 'forumList')
    return made
  }
  async function likeForumPost(id: Id) {
    const isDone = isOk(await CommunityApi.likeForumPost(id))
    // Likes only go up here: a post already liked keeps its count, whatever the server answers to
    // the second one.
    const like = (record: Fields) => (record.hasLiked ? {} : { hasLiked: true, ...more('likeCount', 1)(record) })
    if (isDone) amend(id, like, 'forumList')
    return isDone
  }

  /** What came is kept; what didn't leaves all as it was. */
  async function hold<Name extends keyof ReturnType<typeof others>>(name: Name, value: Promise<State[Name] | null>) {
    // An empty list is truthy and so replaces what was there; only null, a failure, leaves it.
    const found = await value
    if (found) state[name] = found
    return found
  }
  // Takes a bare array or an object with `items`. Null stays null, so that `hold` can tell a
  // failure from an empty roadmap.
  const roadmapOf = (data: unknown) =>
    data ? listOf(Array.isArray(data) ? data : fieldsOf(data).items).map(fieldsOf) : null

  // Every wanted field must be strictly equal, so a record without the field drops out. It reads
  // the state itself, so a computed that calls it follows the list.
  const where = (list: 'knowledgeList' | 'myBugReports' | 'myTickets' | 'roadmapItems', wanted: Fields) =>
    state[list].filter(record => Object.entries(wanted).every(([name, value]) => record[name] === value))
  // Sorts a copy, since `sort` works in place and would reorder the list that is shown. The ten
  // highest come first, and equal ones keep their order.
  const most = (list: List, name: string) =>
    [...state[list]].sort((one, other) => toNumber(other[name]) - toNumber(one[name])).slice(0, 10)

  // `toRefs` ties each ref to its field of `state`, so what the functions above write shows in the
  // store.
  return {
    ...toRefs(state),
    fetchKnowledgeList: filling('knowledgeList', 'knowledgeLoading', CommunityApi.getKnowledgeList),
    // On failure the caller gets null and the article opened before stays.
    fetchKnowledgeDetail: (id: Id) =>
      during('knowledgeLoading', hold('currentArticle', recordFrom(CommunityApi.getKnowledgeDetail(id)))),
    // What is found goes to the caller alone; `knowledgeList` stays, though its loading mark is
    // raised meanwhile.
    searchKnowledge: (word: string) => during('knowledgeLoading', rowsOfAnswer(CommunityApi.searchKnowledge(word))),
    // After a failure the caller gets an empty list, but the categories loaded before are kept.
    fetchKnowledgeCategories: async () =>
      (await hold('knowledgeCategories', rowsFrom(CommunityApi.getKnowledgeCategories()))) ?? [],
    fetchFeatureList: filling('featureList', 'featureLoading', CommunityApi.getFeatureRequestList),
    createFeatureRequest: making(
      CommunityApi.createFeatureRequest,
      { status: 'pending', voteCount: 0 },
      'featureList',
      'myFeatureRequests',
    ),
    voteFeatureRequest,
    // Only passes the answer on; no record in the lists changes.
    commentFeatureRequest: (id: Id, text: string) => dataFrom(CommunityApi.commentFeatureRequest(id, text)),
    fetchBugList: filling('bugList', 'bugLoading', CommunityApi.getBugReportList),
    fetchMyBugReports: filling('myBugReports', 'bugLoading', CommunityApi.getMyBugReports),
    createBugReport: making(CommunityApi.createBugReport, { status: 'pending' }, 'bugList', 'myBugReports'),
    commentBugReport: (id: Id, text: string) => dataFrom(CommunityApi.commentBugReport(id, text)),
    fetchForumList: filling('forumList', 'forumLoading', CommunityApi.getForumPostList),
    fetchForumPostDetail: (id: Id) =>
      during('forumLoading', hold('currentPost', recordFrom(CommunityApi.getForumPostDetail(id)))),
    createForumPost: making(CommunityApi.createForumPost, { likeCount: 0, commentCount: 0 }, 'forumList', 'myPosts'),
    commentForumPost,
    likeForumPost,
    fetchMyTickets: filling('myTickets', 'ticketLoading', CommunityApi.getMyTickets),
    fetchTicketDetail: (id: Id) =>
      during('ticketLoading', hold('currentTicket', recordFrom(CommunityApi.getTicketDetail(id)))),
    submitSupportTicket: making(CommunityApi.submitSupportTicket, { status: 'open' }, 'myTickets'),
    // Goes through `hold` rather than `filling`, as the answer may wrap its items and
    // `roadmapItems` isn't one of the plain lists.
    fetchRoadmap: async (query: Fields = {}) => {
      const items = dataFrom(CommunityApi.getRoadmap(query)).then(roadmapOf)
      return (await during('roadmapLoading', hold('roadmapItems', items))) ?? []
    },
    fetchRoadmapVersions: async () =>
      (await hold('roadmapVersions', rowsFrom(CommunityApi.getRoadmapVersions()))) ?? [],
    // Help articles have no place in the state and raise no mark: each call asks the server and
    // hands over the rows.
    fetchHelpArticles: (query: Fields = {}) => rowsOfAnswer(CommunityApi.getHelpArticles(query)),
    searchHelpArticles: (word: string) => rowsOfAnswer(CommunityApi.searchHelpArticles(word)),
    setActiveTab: (tab: string) => void (state.activeTab = tab),
    // This mark is the caller's alone; the loads above raise only those of their own area.
    setLoading: (isLoading: boolean) => void (state.loading = isLoading),
    // Assigns into the same reactive object: the refs handed out by `toRefs` point at it, and a
    // new object would leave them behind.
    resetState: () => void Object.assign(state, nothing()),

    // Takes an argument and so is a plain function that filters at each call, unlike the computed
    // lists beside it.
    knowledgeByCategory: (category: string) => where('knowledgeList', { category }),
    featuredArticles: computed(() => where('knowledgeList', { featured: true }).slice(0, 5)),
    popularFeatures: computed(() => most('featureList', 'voteCount')),
    myFeatureVotes: computed(() => state.myFeatureRequests.filter(({ hasVoted }) => hasVoted)),
    criticalBugs: computed(() =>
      where('myBugReports', { priority: 'critical' }).filter(({ status }) => status !== 'resolved'),
    ),
    pendingBugs: computed(() => where('myBugReports', { status: 'pending' })),
    popularPosts: computed(() => most('forumList', 'likeCount')),
    recentPosts: computed(() =>
      [...state.forumList]
        .sort((one, other) => String(other.createdAt).localeCompare(String(one.createdAt)))
        .slice(0, 10),
    ),
    openTickets: computed(() => where('myTickets', { status: 'open' })),
    pendingTickets: computed(() => where('myTickets', { status: 'pending' })),
    roadmapByCategory: (category: string) => where('roadmapItems', { category }),
    completedRoadmapItems: computed(() => where('roadmapItems', { status: 'completed' })),
    inProgressItems: computed(() => where('roadmapItems', { status: 'in_progress' })),
  }
})

export default useCommunityStore

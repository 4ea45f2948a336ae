/*
 * Serves help articles, support tickets, bug reports, feature requests and a forum under one
 * prefix. Each stored kind is declared once with `records`; its routes take the shapes of body and
 * query from that declaration and hand the parsed values to its create, list or get. Feature
 * requests and forum posts are shared with everybody, and a `tells` function works out their vote
 * and comment figures for the user who asks. Help and knowledge read the same imported articles
 * and store nothing.
 */
import { verdict } from '#core/change'
import { helpArticles } from '#core/help'
import { finder } from '#core/value'
import { flag, id, text } from '../fields'
import { figureOf } from '../figures'
import type { Owner } from '../owner'
import { records } from '../records'
import { missing, refuse } from '../refusal'
import { routes } from '../routes'
import { everybody, votes } from '../sharing'

/**
 * Neither base field is required by itself; a kind adds that where it needs it, so a ticket may
 * lack a title while a bug report may not.
 */
const title = text(100).named('标题').byHand
const content = text(2000).named('内容').byHand
const status = text(20).locked

const tickets = records(
  'support_ticket',
  {
    type: text(20).named('问题类型'),
    title,
    content: content.named('问题描述').required,
    status: status.or('open'),
  },
  { backup: false, filters: ['status'] },
)

/** Nobody was told that others read them. */
const bugs = records(
  'bug_report',
  { title: title.required, content, priority: text(20).named('优先级'), status: status.or('pending') },
  { backup: false, filters: ['status'] },
)
const bugComments = records(
  'bug_comment',
  { bugId: id.partOf('bug_report'), content: content.required },
  { backup: false },
)

/**
 * `votesFor` can be named before it is written, because function declarations are hoisted. Its
 * body reads `requestVotes`, a const that is set further down, so nothing may call it until this
 * module has loaded.
 */
const requests = records(
  'feature_request',
  { title: title.required, content, status: status.or('pending') },
  {
    backup: false,
    filters: ['status'],
    tells: votesFor,
    shared: { with: everybody(), maker: ['title', 'content'], tells: votesFor },
  },
)
const requestVotes = votes('feature_vote', 'feature_request', flag)
/**
 * A vote counts as the user's own as soon as `mine` isn't null, whatever it holds: a count of 3
 * with `mine` null gives voteCount 3 and hasVoted false.
 */
function votesFor(user: Owner, request: { id: number }) {
  const { count, mine } = requestVotes.figures(user, request.id)
  return { voteCount: count, hasVoted: mine !== null }
}
const requestComments = records(
  'feature_comment',
  {
    requestId: id.about('feature_request'),
    parentId: id.or(null).about('feature_comment'),
    content: content.required,
  },
  { backup: false, shared: { maker: [] } },
)

const posts = records(
  'forum_post',
  { title: title.required, content },
  { backup: false, tells: reactionsTo, shared: { with: everybody(), maker: ['title', 'content'], tells: reactionsTo } },
)
const likes = votes('forum_like', 'forum_post', flag)
/**
 * `counted` names postId, the id by which `reactionsTo` asks `figureOf` for the number of
 * comments.
 */
const postComments = records(
  'forum_comment',
  { postId: id.about('forum_post'), content: content.required },
  { backup: false, counted: { by: 'postId' }, shared: { maker: [] } },
)
function reactionsTo(user: Owner, post: { id: number; createTime: string }) {
  const { count, mine } = likes.figures(user, post.id)
  const commentCount = figureOf(user, postComments.kind, post.id)
  return { likeCount: count, hasLiked: mine !== null, commentCount, createdAt: post.createTime }
}

const search = {
  query: { keyword: text(100) },
  run: ({ query }: { query: { keyword: string } }) => {
    // The matcher is built once per request and then tried on the title and content of each
    // article.
    const isFound = finder(query.keyword)
    return helpArticles.filter(({ title, content }) => isFound(title, content))
  },
}

export default routes(
  '/tallora',
  routes('/community/help', {
    'GET /list': { run: () => helpArticles },
    'GET /search': search,
    'POST /ticket': { body: tickets.sent, run: ({ user, body }) => tickets.create(user, body) },
    'GET /tickets': { query: tickets.asked, run: ({ user, query }) => tickets.list(user, query) },
    'GET /ticket/detail': { query: { id }, run: ({ user, query }) => tickets.get(user, query.id) },
  }),
  routes('/community/knowledge', {
    'GET /list': { run: () => helpArticles },
    'GET /search': search,
    'GET /detail': {
      query: { id },
      // `find` gives undefined for an unknown id, which becomes a refusal here instead of an empty
      // answer.
      run: ({ query }) => helpArticles.find(({ id }) => id === query.id) ?? refuse(missing, verdict.gone),
    },
    'GET /categories': { run: () => [...new Set(helpArticles.map(({ category }) => category))] },
  }),
  /** Nobody promises anything here. */
  routes('/community/roadmap', { 'GET ': { run: () => ({ items: [] }) }, 'GET /versions': { run: () => [] } }),
  routes('/community/bug', {
    'POST /create': { body: bugs.sent, run: ({ user, body }) => bugs.create(user, body) },
    'GET /my': { query: bugs.asked, run: ({ user, query }) => bugs.list(user, query) },
    'GET /list': { query: bugs.asked, run: ({ user, query }) => bugs.list(user, query) },
    'POST /comment': {
      body: { id, content: content.required },
      // `create` gives only the id, so the comment is read back to answer with the whole record.
      // The `id` in the body is that of the bug, hence the new name.
      run: ({ user, body: { id: bugId, content } }) =>
        bugComments.get(user, bugComments.create(user, { bugId, content })),
    },
  }),
  routes('/feature-request', requests.crud, {
    'GET /list': { query: requests.asked, run: ({ user, query }) => requests.list({ reader: user }, query) },
    'POST /vote': {
      query: { requestId: id, voteType: flag },
      run({ user, query: { requestId, voteType } }) {
        // Taking the vote back differs from storing false: `votesFor` only asks whether there is a
        // vote, so a stored false would still read as hasVoted.
        if (voteType) requestVotes.say(user, requestId, true)
        else requestVotes.takeBack(user, requestId)
        return true
      },
    },
    'POST /comment': {
      query: { requestId: id, content: content.required, parentId: id },
      run({ user, query: { requestId, content, parentId } }) {
        // `||` and not `??`, so that 0 also means a comment without a parent: 0 becomes null, 7
        // stays 7.
        const comment = { requestId, content, parentId: parentId || null }
        return requestComments.get(user, requestComments.create(user, comment))
      },
    },
  }),
  routes('/community/forum', posts.crud, {
    'GET /list': { query: posts.asked, run: ({ user, query }) => posts.list({ reader: user }, query) },
    'POST /comment': {
      body: { postId: id, content: content.required },
      run: ({ user, body }) => postComments.get(user, postComments.create(user, body)),
    },
    'POST /like': {
      body: { id },
      run({ user, body }) {
        likes.say(user, body.id, true)
        return true
      },
    },
  }),
)

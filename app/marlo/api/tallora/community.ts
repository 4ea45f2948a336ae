/*
 * Gathers the requests of several community areas in one table; feature requests have a route
 * prefix of their own, and the other areas share the community one. Lists take free filter fields
 * in the query, and the two searches take a single keyword. Where a value travels differs by area:
 * votes and comments on feature requests go in the query although they are POSTs, while forum
 * likes and comments on bugs go in the body. Moving a name from one place to the other changes the
 * request that the server gets.
 */
import { fields, get, post, productApi } from '../table'

/** Knowledge base, feature requests, bug reports, forum, help and roadmap. */
export const CommunityApi = productApi({
  getKnowledgeList: get('/tallora/community/knowledge/list', { query: fields, loading: '加载中...' }),
  getKnowledgeDetail: get('/tallora/community/knowledge/detail?id=<id>'),
  searchKnowledge: get('/tallora/community/knowledge/search', { query: ['keyword'], loading: '搜索中...' }),
  getKnowledgeCategories: get('/tallora/community/knowledge/categories'),
  createFeatureRequest: post('/tallora/feature-request/create', { body: fields, toast: '提交成功' }),
  getFeatureRequestList: get('/tallora/feature-request/list', { query: fields, loading: '加载中...' }),
  voteFeatureRequest: post('/tallora/feature-request/vote', { query: ['requestId', 'voteType'], toast: '投票成功' }),
  commentFeatureRequest: post('/tallora/feature-request/comment', {
    query: ['requestId', 'content', 'parentId?'],
    // A comment that answers no other goes out with `parentId` 0; a given parent wins because the
    // spread comes last. So a call with `requestId` 4 and no parent sends 0, and one with parent 9
    // sends 9. A key that is present but undefined would override the default too, so an omitted
    // argument has to stay out of `given`.
    sends: given => ({ parentId: 0, ...given }),
    toast: '评论成功',
  }),
  getFeatureRequestDetail: get('/tallora/feature-request/get', { query: ['id'], loading: '加载中...' }),
  getFeatureRequestComments: get('/tallora/feature-request/comments', { query: ['requestId'] }),
  checkFeatureRequestVoted: get('/tallora/feature-request/check-voted', { query: ['requestId'] }),
  createBugReport: post('/tallora/community/bug/create', { body: fields, toast: '提交成功' }),
  getBugReportList: get('/tallora/community/bug/list', { query: fields, loading: '加载中...' }),
  getMyBugReports: get('/tallora/community/bug/my', { query: fields, loading: '加载中...' }),
  commentBugReport: post('/tallora/community/bug/comment', { body: ['id', 'content'], toast: '评论成功' }),
  createForumPost: post('/tallora/community/forum/create', { body: fields, toast: '发布成功' }),
  getForumPostList: get('/tallora/community/forum/list', { query: fields, loading: '加载中...' }),
  getForumPostDetail: get('/tallora/community/forum/detail?id=<id>'),
  commentForumPost: post('/tallora/community/forum/comment', { body: fields, toast: '评论成功' }),
  likeForumPost: post('/tallora/community/forum/like', { body: ['id'] }),
  getHelpArticles: get('/tallora/community/help/list', { query: fields, loading: '加载中...' }),
  searchHelpArticles: get('/tallora/community/help/search', { query: ['keyword'], loading: '搜索中...' }),
  submitSupportTicket: post('/tallora/community/help/ticket', { body: fields, toast: '工单已提交' }),
  getMyTickets: get('/tallora/community/help/tickets', { query: fields, loading: '加载中...' }),
  getTicketDetail: get('/tallora/community/help/ticket/detail?id=<id>'),
  getRoadmap: get('/tallora/community/roadmap', { query: fields, loading: '加载中...' }),
  getRoadmapVersions: get('/tallora/community/roadmap/versions'),
})

export default CommunityApi

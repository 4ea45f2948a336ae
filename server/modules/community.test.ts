/*
 * Tests the community routes on one running server: support tickets, wishes, forum posts, bug
 * reports and help texts. Most tests take two persons, so that what one writes can be looked at,
 * voted for or refused from the other's side. The server is shared, so what a test creates is
 * still there for those after it.
 */
import { expect, test } from 'vitest'
import { startServer } from '../testing'

const { person } = await startServer()

test('a support ticket is open from the start, and only its writer sees it', async () => {
  const [ann, bob] = [await person(), await person()]
  const sent = { type: '问题反馈', content: '日历打不开' }
  // The status sent along must have no effect: the ticket is expected to be open.
  const { data: id } = await ann('POST /tallora/community/help/ticket', { ...sent, status: 'closed' })
  const ticket = { id, ...sent, status: 'open' }
  // `toMatchObject` compares the length of arrays too, so exactly one ticket must come back.
  expect((await ann('GET /tallora/community/help/tickets?status=open')).data).toMatchObject([ticket])
  expect((await ann(`GET /tallora/community/help/ticket/detail?id=${id}`)).data).toMatchObject(ticket)
  expect((await bob('GET /tallora/community/help/tickets')).data).toEqual([])
  // Bob's list is merely empty, but asking for the ticket by its id is refused with 400.
  expect((await bob(`GET /tallora/community/help/ticket/detail?id=${id}`)).code).toBe(400)
  // A lone space counts as no description at all.
  expect((await ann('POST /tallora/community/help/ticket', { content: ' ' })).msg).toBe('请填写问题描述')
})

test('everybody votes once for a wish, likes a post once, and comments on both', async () => {
  const [ann, bob] = [await person(), await person()]
  const { data: wish } = await ann<number>('POST /tallora/feature-request/create', {
    title: '夜间模式',
    status: 'done',
  })
  const { data: post } = await ann<number>('POST /tallora/community/forum/create', { title: '大家好' })
  // Looks through Bob's eyes, since `hasVoted` and `hasLiked` depend on who asks. The first entry
  // will do, because this file creates just one wish and one post.
  const look = async () => [
    (await bob<object[]>('GET /tallora/feature-request/list')).data[0],
    (await bob<object[]>('GET /tallora/community/forum/list')).data[0],
  ]
  const vote = (isFor: boolean) => bob(`POST /tallora/feature-request/vote?requestId=${wish}&voteType=${isFor}`)
  // Vote and like are each sent twice, so the counts of 1 below show that a repeat adds nothing.
  for (const _ of [1, 2]) {
    await vote(true)
    await bob('POST /tallora/community/forum/like', { id: post })
  }
  // The comment on a wish travels in the query and so has to be encoded; the one on a post goes in
  // the body.
  const comment = `requestId=${wish}&content=${encodeURIComponent('也想要')}&parentId=0`
  expect((await bob(`POST /tallora/feature-request/comment?${comment}`)).data).toMatchObject({ content: '也想要' })
  const said = { postId: post, content: '你好' }
  expect((await bob('POST /tallora/community/forum/comment', said)).data).toMatchObject(said)
  expect(await look()).toMatchObject([
    { id: wish, status: 'pending', voteCount: 1, hasVoted: true },
    { id: post, likeCount: 1, hasLiked: true, commentCount: 1 },
  ])
  await vote(false)
  // A vote of false takes the earlier one back, from 1 to 0. The empty object matches whatever the
  // post looks like.
  expect(await look()).toMatchObject([{ voteCount: 0, hasVoted: false }, {}])
})

test('a bug report is its writer’s alone', async () => {
  const [ann, bob] = [await person(), await person()]
  const { data: id } = await ann('POST /tallora/community/bug/create', { title: '打不开', priority: 'critical' })
  expect((await ann('GET /tallora/community/bug/my')).data).toMatchObject([{ id, status: 'pending' }])
  expect((await bob('GET /tallora/community/bug/list')).data).toEqual([])
  const comment = { id, content: '又好了' }
  // Commenting on a report that isn't his gives Bob 410, unlike the 400 for another's ticket; the
  // same comment from Ann goes through.
  expect((await bob('POST /tallora/community/bug/comment', comment)).code).toBe(410)
  expect((await ann('POST /tallora/community/bug/comment', comment)).data).toMatchObject({ content: '又好了' })
})

test('help is found by its words', async () => {
  const ann = await person()
  const found = await ann('GET /tallora/community/help/search?keyword=' + encodeURIComponent('四象限'))
  expect(found.data).toMatchObject([{ title: '四象限视图如何使用？', category: '日程' }])
  // `toEqual` checks the order as well, so 日程 has to come before 规划.
  expect((await ann('GET /tallora/community/knowledge/categories')).data).toEqual(['日程', '规划'])
  expect((await ann('GET /tallora/community/roadmap')).data).toEqual({ items: [] })
})

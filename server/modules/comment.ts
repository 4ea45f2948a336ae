import { sql } from '../database'
import { flag, id, list, text, whole, within } from '../fields'
import { person } from '../member/users'
import { paging, placeOf } from '../paging'
import { records } from '../records'
import { routes } from '../routes'

/** What buyers say of goods. Everybody reads it; whose it is only where its writer wants that. */
export const comments = records(
  'productComment',
  {
    spuId: id.about('spu'),
    scores: within(1, 5),
    content: text(500),
    picUrls: list(text(500), 9),
    isAnonymous: flag,
    replyContent: text(500),
    /** Milliseconds; 0 without a reply. */
    replyTime: whole,
    /** The shop has taken it out of public view. */
    isHidden: flag,
  },
  { backup: false, shared: { maker: [] } },
)

/** By the number that the app sends; any other finds all. */
const types = [sql`TRUE`, sql`scores >= 4`, sql`scores = 3`, sql`scores < 3`]

export default routes('/product/comment', {
  'GET /page': {
    open: true,
    query: { ...paging, spuId: id, type: whole },
    run({ house, query: { spuId, type, ...asked } }) {
      const everybodys = { reader: house }
      const where = sql`spuId = ${spuId} AND isHidden IS NOT 1 AND ${types[type] ?? types[0]}`
      const found = comments.find(everybodys, where, placeOf(asked))
      return {
        list: found.map(
          ({ id, userId = 0, isAnonymous, scores, content, picUrls, replyContent, replyTime, createTime }) => {
            const { nickname, avatar } = isAnonymous ? { nickname: '匿名用户', avatar: '' } : person(house, userId)
            const said = { scores, content, picUrls, replyContent, replyTime, createTime }
            return { id, userNickname: nickname, userAvatar: avatar, ...said }
          },
        ),
        total: comments.count(everybodys, where),
      }
    },
  },
})

// What people show to everybody, and how it is taken out of public view.
import { type Fields, fieldsOf } from '#core/value'
import { sql } from '../../database'
import { kinds } from '../../kinds'
import { notice } from '../../modules/notification'
import { houseId, type Owner, ownerOf } from '../../owner'
import { refuse } from '../../refusal'
import { quoted } from '../../rows'
import { withdrawn } from '../../sharing'
import type { Words } from '../words'

/**
 * Only a kind whose audience has a flag can be listed. An unknown name or a kind without one gives
 * an empty list, which unpublish turns into a refusal. The house's own rows are left out, and each
 * other row gets its maker as an owner, because unpublish writes in his name.
 */
function published(house: Owner, name: string) {
  const kind = kinds.get(name)
  const flag = kind?.audience?.flag
  if (!kind || !flag) return []
  const rows = kind.find({ reader: house }, sql`${quoted(flag)} = 1 AND owner <> ${houseId}`)
  return rows.map(row => ({ ...row, kind, flag, maker: ownerOf(Number(row.userId), house.db, house.at) }))
}
/**
 * name goes before title, and a record with neither gets an empty text that the listing drops.
 */
const titleOf = ({ name, title }: Fields) => String(name ?? title ?? '')

export default {
  words: {
    published: {
      does: '列出用户向所有人公开的内容',
      run(house) {
        const lines = [...kinds.keys()].flatMap(kind =>
          published(house, kind)
            .map(fieldsOf)
            .map(each => [kind, each.id, titleOf(each), each.description].filter(Boolean).join('  ')),
        )
        return [...lines, 'unpublish <类别> <编号> <原因>：停止公开']
      },
    },
    unpublish: {
      asks: '<类别> <编号> <原因>',
      does: '停止公开，内容仍归作者，并告诉他原因',
      run(house, name, id, reason) {
        // Ids are compared as text, so "7x" doesn't pass for 7. Content that is no longer public
        // isn't found and is refused.
        const found = published(house, name).find(each => String(each.id) === id) ?? refuse(`没有公开的 ${name} ${id}`)
        const { kind, flag, maker } = found
        // Only the flag changes, so the record stays with its maker.
        kind.update(maker, found.id, { [flag]: false })
        withdrawn.create(maker, { kind: name, recordId: found.id })
        const title = `“${titleOf(fieldsOf(found))}”已停止公开`
        notice(house, maker.id, { type: 'SYSTEM', title, content: `${reason}。内容仍在你的账号里。` })
        return [title]
      },
    },
  },
} satisfies Words

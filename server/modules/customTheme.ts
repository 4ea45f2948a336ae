/*
 * Stores the themes a user has made himself. Creating one settles its code first, then looks for a
 * theme with that code, and only then checks the limit.
 */
import { randomBytes } from 'node:crypto'
import { mostOwnThemes, readColors } from '#core/theme'
import { parseJson, textOf } from '#core/value'
import { Field, id, text } from '../fields'
import { records } from '../records'
import { refuse } from '../refusal'
import { routes } from '../routes'

const customThemes = records(
  'customTheme',
  {
    /** By this name devices and settings know the theme; one that comes back from a backup brings its own. */
    themeCode: new Field<string>('TEXT', value => textOf(value).match(/^theme_[\da-f]{16}$/)?.[0], '').named('主题'),
    name: text(20).named('主题名称').required,
    icon: text(10).or('🎨').named('图标'),
    /** It becomes part of a style. */
    colors: new Field<string>(
      'TEXT',
      value => {
        // Colours are parsed and written out anew, so what is stored is what `readColors` returned
        // and not the text that was sent.
        const colors = readColors(parseJson(value))
        return colors && JSON.stringify(colors)
      },
      '',
    ).named('主题颜色').json.required,
  },
  { backup: '自定义主题', most: mostOwnThemes, one: ['themeCode'] },
)

export default routes('/tallora/custom-theme', {
  'GET /list': { run: ({ user }) => customThemes.each(user) },
  'POST /create': {
    body: customThemes.fields,
    run: ({ user, body }) => {
      // Eight bytes make sixteen hex digits, the length that the pattern of `themeCode` asks for.
      const themeCode = body.themeCode || `theme_${randomBytes(8).toString('hex')}`
      const known = customThemes.first(user, { themeCode })
      // This comes before the limit, so repeating a create succeeds even with all places taken.
      if (known) return known.id
      if (customThemes.count(user) >= mostOwnThemes)
        refuse(`最多可以创建 ${mostOwnThemes} 个自定义主题，请先删除部分主题后再创建`)
      return customThemes.create(user, { ...body, themeCode })
    },
  },
  'DELETE /delete': { query: { id }, run: ({ user, query }) => customThemes.remove(user, query.id) },
})

/** The character of each icon, written as "sign names…". */
const signs = `
☰ list bars
🗺 map map-filled
📅 calendar calendar-filled calendar-check
📆 calendar-days
⋯ more-filled more-horizontal
🔍 search
✕ closeempty x
‹ left chevron-left
› right chevron-right
▴ top chevron-up trending-up
▾ bottom chevron-down trending-down sort-asc
＋ plusempty plus
✓ checkmarkempty check
⚐ flag tag
🕐 clock
↻ loop repeat reload
✎ compose edit
📔 notebook-pen
👤 person-filled user
📷 camera-filled camera
⚙ gear-filled settings
⭐ vip-filled
☆ star
★ star-filled
👑 crown
♥ heart-filled
💰 wallet-filled wallet
🔒 locked-filled lock
🛡 shield
◎ target
⊞ layout-grid
📖 book-open
◉ activity
🔔 bell notification-filled
🗑 trash trash-filled
➤ send log-out
💬 message-square chatbubble-filled
ⓘ info info-filled
⚠ help-circle help-filled
☾ moon
☀ sun
📞 phone phone-filled
⎘ copy
🎁 gift gift-filled
📱 smartphone
⤳ share
🚫 eye-off
👁 eye-filled
🎨 color-filled
☑ checkbox-filled`

/** Pages ask for these too. */
const moreSigns = `
✉ email-filled
📱 iphone-filled
⚠ warn-filled
▴ up
⚑ flag-filled
↻ refreshempty
🏅 medal-filled`

const table = (lines: string) =>
  new Map(
    lines
      .trim()
      .split('\n')
      .flatMap(line => {
        const [sign = '', ...names] = line.split(' ')
        return names.map(name => [name, sign] as const)
      }),
  )

export const iconGlyphs = table(signs)
const moreGlyphs = table(moreSigns)

export const iconAliases = new Map(
  Object.entries({
    menu: 'list',
    ellipsis: 'more-horizontal',
    'ellipsis-horizontal': 'more-horizontal',
    notebook: 'notebook-pen',
    grid: 'layout-grid',
    'grid-outline': 'layout-grid',
    'calendar-outline': 'calendar',
    'calendar-sharp': 'calendar-filled',
    'help-outline': 'help-circle',
    'information-circle': 'info',
    'information-circle-filled': 'info-filled',
  }),
)

/** The character that stands for an icon's name; a name nobody knows shows as "⚠". */
export const glyphOf = (name: string) => iconGlyphs.get(iconAliases.get(name) ?? name) ?? moreGlyphs.get(name) ?? '⚠'

/** The edge of an icon's box in pixels; a text without a number counts as 16. */
export const pixelsOf = (size: number | string) => (typeof size === 'number' ? size : Number.parseInt(size, 10) || 16)

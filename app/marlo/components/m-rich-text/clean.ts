/*
 * Reduces HTML to the listed tags and attributes, then passes each remaining src through the
 * caller's addressOf.
 */
import DOMPurify from 'dompurify'

const words = (text: string) => text.trim().split(/\s+/)
const allowed = {
  ALLOWED_TAGS: words(`p div span section article br hr h1 h2 h3 h4 h5 h6 strong b em i u s del ins sub sup small mark
    font center blockquote pre code ul ol li dl dt dd table caption colgroup col thead tbody tfoot tr th td a img figure
    figcaption video source`),
  ALLOWED_ATTR: words(`href src alt title style width height align valign color size colspan rowspan span start
    controls poster`),
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** The text without anything that could run, load pages or pass for the app's own controls. */
export function clean(html: string, addressOf: (path: string) => string) {
  // A new instance for each call: hooks stay with their instance, so on a shared one they would
  // pile up, with earlier addressOf functions still running.
  const purifier = DOMPurify()
  // `loading` isn't in the allowed list, so it has to be set after the check.
  purifier.addHook('afterSanitizeAttributes', element => {
    const path = element.getAttribute('src')
    if (path) element.setAttribute('src', addressOf(path))
    if (element.tagName === 'IMG') element.setAttribute('loading', 'lazy')
  })
  return purifier.sanitize(html, allowed)
}

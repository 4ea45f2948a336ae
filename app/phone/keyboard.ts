// What the keyboard changes: the phone's, and a computer's.
import { styleRoot } from './root'

/** In px. Nothing else takes so much of the window, no bar of the browser's say. */
const leastKeyboard = 120

/** Some phones, iPhones say, lay their keyboard over the page: the app keeps to what is still seen of it. */
function fitAbove(view: VisualViewport) {
  const isCovered = view.scale === 1 && document.documentElement.clientHeight - view.height > leastKeyboard
  styleRoot({
    '--seen-top': isCovered ? `${view.pageTop}px` : '',
    '--seen-height': isCovered ? `${view.height}px` : '',
  })
  if (isCovered) document.activeElement?.scrollIntoView({ block: 'nearest' })
}

export function watchKeyboard() {
  const view = visualViewport
  if (view) for (const name of ['resize', 'scroll']) view.addEventListener(name, () => fitAbove(view))
  // the ring is for who moves by keys, not for what a tap or the app itself gives the focus to
  const { classList } = document.documentElement
  addEventListener('pointerdown', () => classList.remove('keyed'), true)
  addEventListener('keydown', ({ key }) => /^(Tab|Arrow)/.test(key) && classList.add('keyed'), true)
}

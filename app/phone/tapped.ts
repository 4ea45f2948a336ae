/** What stands on the button that was tapped last, as long as that is a word or two. Questions over the page don't count. */
let label = ''
export const lastTapped = () => label

if (typeof document !== 'undefined')
  document.addEventListener(
    'click',
    ({ target }) => {
      const button = target instanceof Element && !target.closest('.layers') ? target.closest('button') : null
      const text = button?.getAttribute('aria-label') ?? button?.textContent
      if (text) label = text.trim().length > 10 ? '' : text.trim()
    },
    { capture: true },
  )

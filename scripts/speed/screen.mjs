/**
 * Runs in the page. Goes to an address, or taps a button after which the app tells `end`. Answers when the screen last
 * changed, the longest that the processor was busy without a break, and what the page said of figures before it knew them.
 */
export async function watchScreen([tap, end]) {
  const isNothing = /(^|[^\d.:,/-])0(?![\d.:,/-])|暂无|还没有|未备份/
  const start = performance.now()
  let [changed, frozen, isDue] = [start, 0, false]
  const said = new Set()
  const onTop = () => [...document.querySelectorAll('.page')].find(each => each.getClientRects().length)
  /** The page that is left by this: what it says doesn't count. */
  const left = tap.startsWith('/') && onTop()
  /** The lines that tell of nothing, each with the one above it. */
  const linesOf = () => {
    const page = onTop()
    if (page === left) return []
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden isn't said
    const lines = (page?.innerText ?? '').split('\n').filter(Boolean)
    return lines.flatMap((line, i) => (isNothing.test(line) ? [`${lines[i - 1] ?? ''} ${line}`.trim()] : []))
  }
  const isOnScreen = node => {
    const element = node.nodeType === Node.ELEMENT_NODE ? node : node.parentElement
    const { top, bottom, height } = element?.getBoundingClientRect() ?? { height: 0 }
    return height > 0 && bottom > 0 && top < innerHeight
  }

  const touched = []
  /** Vue marks places by what nobody sees. A tip for newcomers lies over the page. */
  const isSeen = node =>
    node.nodeType === Node.ELEMENT_NODE
      ? !node.closest('.van-overlay, .van-popup')
      : node.nodeType === Node.TEXT_NODE && node.textContent
  /** What was taken out stood behind this, where nobody saw it. */
  const isBelow = sibling => sibling?.getBoundingClientRect?.().bottom >= innerHeight
  const changes = new MutationObserver(records => {
    for (const { target, addedNodes, removedNodes, previousSibling } of records) {
      touched.push(...[...addedNodes].filter(isSeen))
      if (!addedNodes.length && (!removedNodes.length || ([...removedNodes].some(isSeen) && !isBelow(previousSibling))))
        touched.push(target)
    }
    if (isDue) return
    isDue = true
    requestAnimationFrame(() => {
      for (const line of linesOf()) said.add(line) // as it is drawn in this frame
      const { port1, port2 } = new MessageChannel()
      port1.onmessage = () => {
        isDue = false
        const drawnAt = performance.now()
        if (touched.splice(0).some(isOnScreen)) changed = drawnAt
      }
      port2.postMessage('')
    })
  })
  const busy = new PerformanceObserver(list => {
    for (const { startTime, duration } of list.getEntries())
      if (startTime + duration > start) frozen = Math.max(frozen, duration)
  })
  busy.observe({ type: 'longtask' })
  changes.observe(document.querySelector('.pages') ?? document, { childList: true, characterData: true, subtree: true })
  document.dispatchEvent(new PointerEvent('pointerdown'))
  if (tap.startsWith('/')) location.hash = tap
  else [...document.querySelectorAll('button')].find(button => button.textContent.includes(tap)).click()
  const isThere = () => (end ? document.querySelector('.layers').textContent.includes(end) : onTop() !== left)
  while (!isThere() && performance.now() - start < 15_000) await new Promise(requestAnimationFrame)
  changed = Math.max(changed, performance.now()) // a tab that was open before changes nothing else
  const isLoading = () => [...onTop().querySelectorAll('.van-loading')].some(each => each.getClientRects().length)
  const isGoingOn = () => {
    const now = performance.now()
    // a clock that ticks never rests
    return now - start < 2000 || ((now - changed < 800 || isLoading()) && now - start < 15_000)
  }
  do await new Promise(done => setTimeout(done, 100))
  while (isGoingOn())
  changes.disconnect()
  busy.disconnect()
  const known = new Set(linesOf())
  return { ms: changed - start, frozen, said: [...said].filter(line => !known.has(line)) }
}

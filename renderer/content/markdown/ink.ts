/** New characters fade in over this time; the `ink` animation of the style sheet takes as long. */
const fadeMs = 460

/** What comes faster than this is not seen being written, and would be thousands of animations. */
const mostWet = 3000

/** How long the visible text of a block was at which time. */
export type InkHistory = { length: number; at: number }[]

/** A block that begins while its answer streams in fades from its first character on. */
export function newInkHistory(): InkHistory {
  return [{ length: 0, at: Number.NEGATIVE_INFINITY }]
}

/** Characters are still fading in: the last ones of an answer do so after it has ended. */
export function isInkWet(history: InkHistory, now = performance.now()): boolean {
  const last = history.at(-1)
  return last !== undefined && now - last.at < fadeMs
}

/** Wraps the characters of the last moments, so that each goes on with its own fade although the block was redrawn. */
export function fadeInNewText(block: HTMLElement, history: InkHistory, now = performance.now()): void {
  const nodes = visibleTexts(block)
  const total = nodes.reduce((sum, node) => sum + node.data.length, 0)
  const last = history.at(-1)
  if (!last || total < last.length || total - (history[0]?.length ?? 0) > mostWet) {
    history.splice(0, history.length, { length: total, at: Number.NEGATIVE_INFINITY })
    return
  }
  if (total > last.length) history.push({ length: total, at: now })
  while (history[1] && now - history[1].at >= fadeMs) history.shift()

  let start = total
  for (const node of nodes.reverse()) {
    start -= node.data.length
    if (!wrap(node, start, history, now)) return // all before it is dry
  }
}

/** Takes the wrapping off again, so that the block can be compared with its next state. */
export function removeInk(block: HTMLElement): void {
  const spans = block.querySelectorAll('.ink')
  if (spans.length === 0) return
  for (const span of spans) span.replaceWith(span.textContent ?? '')
  block.normalize()
}

function visibleTexts(block: HTMLElement): Text[] {
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, node =>
    node instanceof Element
      ? node.classList.contains('math') // typeset, not written
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_SKIP
      : node.nodeValue?.trim()
        ? NodeFilter.FILTER_ACCEPT
        : NodeFilter.FILTER_REJECT,
  )
  const nodes: Text[] = []
  while (walker.nextNode()) nodes.push(walker.currentNode as Text)
  return nodes
}

/** False when the node begins with dry characters. */
function wrap(node: Text, start: number, history: InkHistory, now: number): boolean {
  const { data } = node
  const pieces: Node[] = []
  let dry = false
  let from = 0
  for (const { length, at } of history) {
    const to = Math.min(length - start, data.length)
    if (to <= from) continue
    const text = data.slice(from, to)
    if (now - at >= fadeMs) {
      pieces.push(document.createTextNode(text))
      dry = true
    } else {
      const span = document.createElement('span')
      span.className = 'ink'
      span.style.animationDelay = `${Math.round(at - now)}ms`
      span.textContent = text
      pieces.push(span)
    }
    from = to
  }
  if (pieces.length > 1 || !dry) node.replaceWith(...pieces)
  return !dry
}

import { stripLooks } from './strip-looks'

/**
 * Selected text is copied as it is seen: pale letters out of a dark window, which nobody can read on paper, and formulas
 * in dozens of lines. From answers and messages, other programs get it without our looks, and formulas as their source.
 */
export function copySelection(event: ClipboardEvent): void {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !event.clipboardData) return
  const range = withWholeFormulas(selection.getRangeAt(0))
  const common = elementOf(range.commonAncestorContainer)
  if (!common.closest('.md, .user-text') && !common.querySelector('.md')) return

  const copy = document.createElement('div')
  const top = common.matches('thead, tbody, tr') ? (common.closest('table') ?? common) : common
  const nodes = top.matches('table, ul, ol, pre, code, strong, em, del, a') ? [top] : top.childNodes
  for (const node of nodes) copy.append(copyOf(node, range))
  const hasSigns = copy.querySelector('[data-sign]') !== null
  stripLooks(copy)
  event.clipboardData.setData('text/plain', hasSigns ? laidOutText(copy) : selection.toString())
  if (!common.closest('.user-text')) event.clipboardData.setData('text/html', copy.innerHTML)
  event.preventDefault()
}

/** What is selected of a node, and can be. */
function copyOf(node: Node, range: Range): Node | string {
  if (!range.intersectsNode(node)) return ''
  if (node instanceof Text) {
    const end = node === range.endContainer ? range.endOffset : node.length
    return node.data.slice(node === range.startContainer ? range.startOffset : 0, end)
  }
  if (!(node instanceof HTMLElement)) return ''
  const { display, userSelect } = getComputedStyle(node)
  if (display === 'none' || userSelect === 'none') return ''
  const copy = node.cloneNode(false) as HTMLElement
  if (node.matches('.katex, .cite')) copy.dataset.sign = ''
  if (node.matches('.katex')) copy.textContent = sourceOf(node)
  else {
    for (const child of node.childNodes) {
      const part = copyOf(child, range)
      if (part) copy.append(part)
    }
  }
  return copy.hasChildNodes() || node.matches('br, hr, td, th, .task') ? copy : ''
}

function sourceOf(formula: Element): string {
  const dollars = formula.closest('.katex-display') ? '$$' : '$'
  return dollars + (formula.querySelector('annotation')?.textContent ?? '') + dollars
}

/** Numbers of sources and formulas would stand on lines of their own. */
function laidOutText(copy: HTMLElement): string {
  copy.style.cssText = 'position:fixed;inset:0;opacity:0'
  document.body.append(copy)
  // biome-ignore lint/performance/useDomNodeTextContent: only what is laid out has its lines told apart
  const text = copy.innerText
  copy.remove()
  return text
}

function withWholeFormulas(selected: Range): Range {
  const range = selected.cloneRange()
  const [first, last] = [range.startContainer, range.endContainer].map(node => elementOf(node).closest('.katex'))
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  return range
}

function elementOf(node: Node): Element {
  return (node instanceof Element ? node : node.parentElement) ?? document.body
}

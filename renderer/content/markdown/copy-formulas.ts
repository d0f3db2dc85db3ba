/** Selected text is copied as it is seen, which takes a formula apart into dozens of lines. This copies its source. */
export function copyFormulas(event: ClipboardEvent): void {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !event.clipboardData) return
  const range = selection.getRangeAt(0).cloneRange()
  const [first, last] = [formulaAround(range.startContainer), formulaAround(range.endContainer)]
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)

  const copy = document.createElement('div')
  copy.append(range.cloneContents())
  const formulas = copy.querySelectorAll('.katex')
  if (formulas.length === 0) return
  for (const formula of formulas) {
    const dollars = formula.closest('.katex-display') ? '$$' : '$'
    formula.replaceWith(dollars + (formula.querySelector('annotation')?.textContent ?? '') + dollars)
  }
  for (const head of copy.querySelectorAll('.code-head')) head.remove()
  copy.style.cssText = 'position:fixed;inset:0;opacity:0'
  document.body.append(copy)
  // biome-ignore lint/performance/useDomNodeTextContent: only what is laid out has its lines told apart
  event.clipboardData.setData('text/plain', copy.innerText)
  event.clipboardData.setData('text/html', copy.innerHTML)
  event.preventDefault()
  copy.remove()
}

function formulaAround(node: Node): Element | null {
  return (node instanceof Element ? node : node.parentElement)?.closest('.katex') ?? null
}

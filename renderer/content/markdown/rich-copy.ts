import { normalizeMathDelimiters } from './math'
import { markdownBlocks, markdownHtml } from './renderer'
import { sanitizedNodes } from './sanitize'
import { stripLooks } from './strip-looks'

/** Markdown as word processors and mail programs take it from the clipboard: headings, lists and tables, without our looks. */
export function richCopyOf(markdown: string): string {
  const template = document.createElement('template') // in anything else, pictures would be loaded
  const copy = template.content
  const { tokens } = markdownBlocks(normalizeMathDelimiters(markdown))
  for (const block of tokens) copy.append(sanitizedNodes(markdownHtml([block])))
  for (const one of copy.querySelectorAll('.code-head, .media, video, audio, [data-src]')) one.remove()
  for (const formula of copy.querySelectorAll('.math')) {
    const dollars = formula.matches('.math-block, .math-display') ? '$$' : '$'
    formula.replaceWith(dollars + (formula.textContent ?? '') + dollars)
  }
  stripLooks(copy)
  return template.innerHTML
}

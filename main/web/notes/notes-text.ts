import type { WebPage } from '../../../shared/workspace'
import { number, type PagePart, pageHead, rangeText } from '../reading/page-parts'

/** The notes with what the model has to know about them: who took them, of which part, and how to get the page itself. */
export function notesText(
  page: WebPage,
  part: PagePart,
  { model, full, notes }: { model: string; full: boolean; notes: string },
): string {
  const { length } = page.text
  const kind = page.pdf === undefined ? 'page' : 'document'
  const sentences = [
    `a model on the user's computer (${model}) read this ${kind} (${number(length)} characters) and noted what bears on the task.`,
    (part.from > 0 || part.to < length) && `It read characters ${rangeText(part)}.`,
    full && part.to < length && `For what comes after, call fetch_url again with "offset": ${part.to}.`,
    'For the page\'s own text — exact wording, code, a table, or details the notes may have missed — call fetch_url again with "raw": true.',
  ]
  return `${pageHead(page)}\n\n[Tavrin: ${sentences.filter(Boolean).join(' ')}]\n\n${notes}`
}

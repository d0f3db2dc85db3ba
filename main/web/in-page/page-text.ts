import { drawnText } from './elements'
import { findArticle } from './find-article'
import { TextWriter } from './text-writer'

export interface PageText {
  title: string
  text: string
  /** Where the page is after all redirects. */
  url: string
  /** It came with an error. */
  failed?: true
}

/** The article of the page, or all it shows when no article is found. Null on the browser's own page about a failure. */
export function pageText(): PageText | null {
  if (location.protocol === 'chrome-error:') return null
  const { body, URL: url } = document
  const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  const facts = {
    title: document.title.trim(),
    url,
    ...((arrival?.responseStatus ?? 0) >= 400 && { failed: true as const }),
  }
  if (!body) return { ...facts, text: '' }
  unfold(body)
  const { text } = new TextWriter(findArticle(body))
  const all = text.length < 200 ? wholeText(body) : ''
  return { ...facts, text: all.length > text.length * 2 ? all : text }
}

/** The answers of a list of questions are often folded away. */
function unfold(body: HTMLElement): void {
  for (const fold of body.querySelectorAll('details:not([open])')) {
    fold.removeAttribute('name') // of those with the same name only one can be open
    fold.setAttribute('open', '')
  }
}

function wholeText(body: HTMLElement): string {
  return drawnText(body)
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/ *\n */g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

import { firstCharacters } from '../../../shared/basics/values'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { FetchMeta, WebPage } from '../../../shared/workspace'
import { pageRange } from './page-markers'

/** A stretch of a page's text, in characters. */
export interface PagePart {
  from: number
  to: number
}

/** The next part of a long text. It ends between paragraphs if it can, else between lines or sentences. */
export function splitPagePart(text: string, from: number, size: number): PagePart {
  if (text.length - from <= size) return { from, to: text.length }
  const earliest = from + Math.floor(size * 0.7)
  const window = text.slice(earliest, from + size)
  for (const end of [/\n(?=[^\S\n]*\n)/g, /\n/g, /[。！？]|[.!?](?=\s)/g]) {
    const last = [...window.matchAll(end)].at(-1)
    if (last) return { from, to: earliest + last.index + 1 }
  }
  return { from, to: from + firstCharacters(text.slice(from, from + size + 1), size).length }
}

/** What the card shows of a part; nothing when it is the whole page. */
export function partFacts({ text, pdf }: WebPage, { from, to }: PagePart): Pick<FetchMeta, 'from' | 'to' | 'pages'> {
  if (from === 0 && to >= text.length) return {}
  const pages = pdf === undefined ? undefined : pageRange(text, from, to)
  return { from, to, ...(pages && { pages }) }
}

/** Tells the model where in a long page it is, and how to read on. */
export function longPageNote(page: WebPage, part: PagePart): string {
  const { text, pdf } = page
  const { pages } = partFacts(page, part)
  const place = `characters ${rangeText(part)} of ${number(text.length)}`
  const pagesPlace = pages ? ` (pages ${pages[0]}–${pages[1]} of ${pdf})` : ''
  if (part.to >= text.length) return ownNote(`[Tavrin: the last part — ${place}${pagesPlace}.]`)
  const kind = pdf === undefined ? 'page' : 'document'
  return ownNote(
    `[Tavrin: a long ${kind} — this part is ${place}${pagesPlace}. To read on, call fetch_url with this URL and "offset": ${part.to}.]`,
  )
}

export const number = (value: number) => value.toLocaleString('en-US')
export const rangeText = ({ from, to }: PagePart) => `${number(from)}–${number(to)}`

/** The first lines of every answer about a page. */
export function pageHead({ title, url, pdf }: WebPage): string {
  return [`Title: ${title}`, `URL: ${url}`, ...(pdf === undefined ? [] : [`PDF, ${pdf} pages.`])].join('\n')
}

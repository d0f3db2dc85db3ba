import type { SearchHit } from '../../../shared/workspace'
import { lineOf } from './elements'

/** Where a search engine writes its results. Its markup changes from time to time; then this is the place to mend. */
interface ResultMarkup {
  item: string
  link: string
  snippet: string
  isAd?(item: HTMLElement): boolean
  /** Where the result really leads. Default: the link's own address. */
  addressOf?(item: HTMLElement, link: HTMLAnchorElement): string
  /** For items without the usual snippet. */
  otherText?(item: HTMLElement, title: string): string
}

const resultMarkup = {
  bing: {
    item: '#b_results li.b_algo',
    link: 'h2 a',
    snippet: '.b_caption p, p[class*=b_lineclamp], .b_algoSlug, .b_snippet, .b_dList',
  },
  ddg: {
    item: '.result:not(.result--ad)',
    link: 'a.result__a',
    snippet: '.result__snippet',
    addressOf: (_, link) => (URL.canParse(link.href) && new URL(link.href).searchParams.get('uddg')) || link.href,
  },
  baidu: {
    item: '#content_left > :is(.c-container, .result, .result-op)',
    link: 'h3 a',
    snippet: '.c-abstract, [class*=content-right], [data-module=abstract], .c-span-last',
    isAd: item =>
      item.querySelector('[data-tuiguang], .ec-tuiguang') !== null || /(^|\s)广告(\s|$)/.test(lineOf(item).slice(-40)),
    addressOf(item, link) {
      const target = item.getAttribute('mu') ?? ''
      const address = /^https?:(?!\/\/nourl\.)/.test(target) ? target : link.href
      return /^https?:\/\/(www\.)?baidu\.com\/(s|baidu)\?/.test(address) ? '' : address
    },
    otherText: (item, title) => lineOf(item).replace(title, '').trim().slice(0, 240),
  },
} satisfies Record<string, ResultMarkup>

/** The results on the page, each address once. */
export function searchResults(engine: keyof typeof resultMarkup): SearchHit[] {
  const markup: ResultMarkup = resultMarkup[engine]
  const hits = new Map<string, SearchHit>()
  for (const item of document.querySelectorAll<HTMLElement>(markup.item)) {
    const link = item.querySelector<HTMLAnchorElement>(markup.link)
    const title = link && lineOf(link)
    if (!link || !title || markup.isAd?.(item)) continue
    const url = markup.addressOf?.(item, link) ?? link.href
    if (!/^https?:/.test(url) || hits.has(url)) continue
    const snippet = item.querySelector(markup.snippet)
    hits.set(url, { title, url, snippet: (snippet && lineOf(snippet)) || markup.otherText?.(item, title) || '' })
  }
  return [...hits.values()]
}

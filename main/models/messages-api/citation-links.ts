import { asText, fieldsOf, oneLine } from '../../../shared/basics/values'
import type { Block } from './messages-request'
import { type FetchedPage, fetchedPage } from './server-web-tools'

const longestQuote = 150

/** Turns the citations of an answer into numbered links. A page keeps its number through all steps of a turn. */
export class CitationLinks {
  /** By the order in which the service has seen them. An attached document has no address. */
  private readonly documents: (string | undefined)[] = []
  private readonly titles = new Map<string, string>()

  constructor(
    private readonly numbers: Map<string, number>,
    sent: readonly { content: Block[] }[],
  ) {
    for (const block of sent.flatMap(turn => turn.content)) {
      const page = fetchedPage(block)
      if (page) this.addPage(page)
      else if (block.type === 'document') this.documents.push(undefined)
    }
  }

  addPage({ url, title }: FetchedPage): void {
    this.documents.push(url)
    if (title) this.titles.set(title, url)
  }

  /** The links that go behind a piece of text. */
  linksFor(citations: readonly unknown[]): string {
    const seen = new Set<string>()
    return citations
      .map(fieldsOf)
      .map(citation => {
        const url = this.addressOf(citation)
        if (!url || seen.has(url)) return ''
        seen.add(url)
        const number = this.numbers.get(url) ?? this.numbers.size + 1
        this.numbers.set(url, number)
        const quote = oneLine(asText(citation.cited_text)).replaceAll('"', "'").slice(0, longestQuote)
        return `[${number}](${escapeLinkUrl(url)}${quote && ` "${quote}"`})`
      })
      .join('')
  }

  private addressOf({ type, url, document_title, document_index }: Record<string, unknown>): string | undefined {
    if (type === 'web_search_result_location') return asText(url)
    return this.titles.get(asText(document_title)) ?? this.documents[Number(document_index ?? -1)]
  }
}

function escapeLinkUrl(url: string): string {
  return url.replaceAll(' ', '%20').replaceAll('(', '%28').replaceAll(')', '%29')
}

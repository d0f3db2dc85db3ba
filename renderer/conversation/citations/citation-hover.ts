import { normalizePageUrl, siteOf } from '../../../shared/basics/addresses'
import type { PassageMatch } from '../../../shared/channels/web'
import { within } from '../../../shared/pacing/within'
import { lookupPassage } from './passages'
import { sentenceBefore } from './sentence-before'
import { type CitedSource, collectSources, partsOfMessageElement } from './sources'

/** What a card says of the link under the pointer. */
export interface Citation {
  link: HTMLAnchorElement
  url: string
  title: string
  /** The words that the answer quotes; may be empty. */
  quote: string
  snippet: string
  /** Only a search result was seen, not the page. */
  unread: boolean
  /** Null: the page was never read. */
  match: PassageMatch | null
}

const openMs = 280
const nextMs = 60 // while a card is shown
const longestWaitMs = 600
const closeMs = 180

/** Decides when the card of a source opens and closes, from where the pointer and the focus are. */
export class CitationHover {
  /** The link whose card is opening or open. */
  private link: HTMLAnchorElement | null = null
  private shown: HTMLAnchorElement | null = null
  private opening: ReturnType<typeof setTimeout> | undefined
  private closing: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly show: (citation: Citation) => void,
    /** The card fades when the pointer has left it, and is gone at once when something else happens. */
    private readonly hide: (how: 'fade' | 'at once') => void,
  ) {}

  /** The pointer is over an element, or the keyboard has reached it. */
  enter(element: Element | null): void {
    if (element?.closest('.cite-card')) {
      clearTimeout(this.closing)
      return
    }
    const link = webLinkOf(element)
    if (link && link === this.link) return
    if (link && link === this.shown) {
      clearTimeout(this.closing)
      this.link = link
      return
    }
    const source = link ? sourceOf(link) : undefined
    if (link && (source || link.dataset.quote || link.classList.contains('cite'))) this.open(link, source)
    else this.leave()
  }

  leave(): void {
    clearTimeout(this.opening)
    this.link = null
    if (!this.shown) return
    clearTimeout(this.closing)
    this.closing = setTimeout(() => {
      this.shown = null
      this.hide('fade')
    }, closeMs)
  }

  close(): void {
    clearTimeout(this.opening)
    clearTimeout(this.closing)
    this.link = null
    this.shown = null
    this.hide('at once')
  }

  private open(link: HTMLAnchorElement, source: CitedSource | undefined): void {
    clearTimeout(this.opening)
    clearTimeout(this.closing)
    this.link = link
    const url = addressOf(link)
    const quote = link.dataset.quote ?? ''
    const lookup = lookupPassage(url, sentenceBefore(link), quote)
    const delay = this.shown ? nextMs : openMs
    this.opening = setTimeout(async () => {
      const match = await within(longestWaitMs - delay, lookup, () => null)
      if (this.link !== link || !link.isConnected) return
      this.shown = link
      this.show({
        link,
        url,
        title: match?.title || source?.title || siteOf(url),
        quote,
        snippet: source?.snippet ?? '',
        unread: source !== undefined && !source.read,
        match,
      })
    }, delay)
  }
}

/** A link to the web in the text of an answer. */
function webLinkOf(element: Element | null): HTMLAnchorElement | null {
  const link = element?.closest<HTMLAnchorElement>('a[href]')
  return link?.closest('.msg-assistant .md') && /^https?:/i.test(addressOf(link)) ? link : null
}

function sourceOf(link: HTMLAnchorElement): CitedSource | undefined {
  return collectSources(partsOfMessageElement(link)).get(normalizePageUrl(addressOf(link)))
}

const addressOf = (link: HTMLAnchorElement) => link.getAttribute('href') ?? ''

/*
 * Shows a floating card next to a web link in an answer. listen passes pointer, focus, scroll and
 * blur events to a CitationHover, which decides when to open or close and calls back into the
 * state of CitationCard. That state is drawn as a Card in a portal on the body, where Card
 * measures and places itself and Backing picks the evidence to show. A card that fades stays
 * mounted with its leaving flag until a timer clears it.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { siteOf } from '../../../shared/basics/addresses'
import { translate } from '../../../shared/texts/translate'
import { SiteIcon } from '../../content/steps/SiteIcon'
import { classNames } from '../../kit/class-names'
import { InfoIcon, WarningIcon } from '../../kit/icons'
import { type Citation, CitationHover } from './citation-hover'
import { passageExcerpt } from './passages'
import './CitationCard.css'

/** Names the source of a link in an answer and shows the place in the page that backs the claim. One for the window. */
export function CitationCard() {
  // Null means no card. Each opening replaces the whole object, which also drops a leaving flag
  // that was set before.
  const [shown, setShown] = useState<{ citation: Citation; n: number; leaving?: true } | null>(null)
  useEffect(() => {
    // Counts openings, not links, so the same link opened again during its fade still gets a new
    // key and a new Card.
    let n = 0
    const hover = new CitationHover(
      citation => setShown({ citation, n: ++n }),
      how => setShown(before => (before && how === 'fade' ? { ...before, leaving: true } : null)),
    )
    return listen(hover)
  }, [])
  const leaving = shown?.leaving === true
  // Depends on the flag alone. If a new card opens 100 ms into a fade, leaving turns false and the
  // cleanup stops the timer due at 130 ms, which would otherwise remove the new card.
  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(() => setShown(null), fadeMs)
    return () => clearTimeout(timer)
  }, [leaving])
  if (!shown) return null
  // A new card for each link, so that it comes in anew.
  return createPortal(<Card key={shown.n} citation={shown.citation} leaving={leaving} />, document.body)
}

const fadeMs = 130

/**
 * One signal serves all the listeners, so a single abort removes them. The close after it also
 * stops pending timers, so that no card opens once the component is gone.
 */
function listen(hover: CitationHover): () => void {
  const controller = new AbortController()
  const { signal } = controller
  // The target may be the document itself, as when the page scrolls; that gives null, and
  // closeOutside then closes the card.
  const elementOf = ({ target }: Event) => (target instanceof Element ? target : null)
  const closeOutside = (event: Event) => elementOf(event)?.closest('.cite-card') || hover.close()
  document.addEventListener('mouseover', event => hover.enter(elementOf(event)), { signal })
  document.addEventListener(
    'focusin',
    event => elementOf(event)?.matches(':focus-visible') && hover.enter(elementOf(event)),
    { signal },
  )
  document.addEventListener('mousedown', closeOutside, { capture: true, signal })
  // Scroll events of inner elements do not bubble, so only a capturing listener on the document
  // hears them.
  document.addEventListener('scroll', closeOutside, { capture: true, passive: true, signal })
  window.addEventListener('blur', () => hover.close(), { signal })
  return () => {
    controller.abort()
    hover.close()
  }
}

const gap = 8
const margin = 12

function Card({ citation, leaving }: { citation: Citation; leaving: boolean }) {
  const { link, url, title, match } = citation
  const card = useRef<HTMLDivElement>(null)
  // Runs after the card is in the document but before the browser paints, so its size can be
  // measured and it is never seen in the wrong place.
  useLayoutEffect(() => {
    if (!card.current) return
    const { offsetWidth: width, offsetHeight: height, style, dataset } = card.current
    const target = link.getBoundingClientRect()
    // A card 200 high over a link at 210 leaves 210 - 200 - 10 = 0, less than 8, so it goes below.
    // With the link at 300 it stays above, with its top at 92.
    const below = target.top - height - 10 < gap
    // Centred on the link but kept inside the right edge: in a window 1000 wide, a card of 300 for
    // a link from 900 to 940 would start at 770 and is moved to 688.
    const left = Math.min(window.innerWidth - margin - width, (target.left + target.right - width) / 2)
    // The left margin is applied last, so a card too wide for the window keeps its beginning
    // visible.
    style.left = `${Math.max(margin, left)}px`
    style.top = `${below ? target.bottom + gap : target.top - gap - height}px`
    dataset.side = below ? 'bottom' : 'top'
  }, [link])
  const site = siteOf(match?.url || url)
  return (
    <div ref={card} className={classNames('cite-card', leaving && 'leaving')}>
      <div className="cite-site">
        <SiteIcon domain={site} />
        <span className="ell">{site}</span>
        {match?.pdf && <small>{match.page ? translate('PDF · 第 {0} 页', match.page) : 'PDF'}</small>}
      </div>
      <b>{title}</b>
      <Backing {...citation} />
    </div>
  )
}

/** What there is to show for the claim: the passage at best, else the words quoted or what the search had said. */
function Backing({ quote, snippet, unread, match }: Citation): ReactNode {
  if (match?.found && match.passage) {
    const { before, marked, after } = passageExcerpt(match)
    return (
      <blockquote>
        {before}
        {marked && <mark>{marked}</mark>}
        {after}
      </blockquote>
    )
  }
  if (quote) {
    // Without a match nothing was compared, so the note only names the search as the origin, and
    // is left out when the source is not known as unread.
    const note = match ? '读过的原文里没有找到这句' : unread && '引自搜索结果'
    return (
      <>
        <blockquote>{translate('「{0}」', quote)}</blockquote>
        {note && <Note text={note} warning={match !== null} />}
      </>
    )
  }
  if (snippet) {
    return (
      <>
        <blockquote>{snippet}</blockquote>
        <Note text="只看过搜索摘要，没有打开这个网页" />
      </>
    )
  }
  // With neither match, quote nor snippet the card ends after the title.
  return match && <Note text="没有找到对应的那一段" />
}

function Note({ text, warning }: { text: string; warning?: boolean }) {
  return (
    <p className={classNames('cite-note', warning && 'warning')}>
      {warning ? <WarningIcon /> : <InfoIcon />}
      {translate(text)}
    </p>
  )
}

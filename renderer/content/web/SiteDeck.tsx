import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names'
import { LocalModelIcon } from '../../kit/icons'
import { scrollBehavior } from '../../kit/motion/motion'
import { useJustChanged } from '../../kit/motion/use-just-changed'
import { useMeasure } from '../../kit/use-measure'
import { SiteIcon } from '../steps/SiteIcon'
import { type CardPose, closedCard, deckGrid, fanPose, fanWidth, gridPose } from './deck-pose'
import './SiteDeck.css'

/** One web page in a deck. */
export interface SiteCard {
  key: string
  /** Empty as long as it isn't known; so is the domain. */
  url: string
  title: string
  domain: string
  snippet?: string
  /** A few words at the top right. */
  note?: string
  /** A model on this computer has read the page. */
  local?: boolean
  state?: 'pending' | 'failed'
}

interface SiteDeckProps {
  sites: SiteCard[]
  open: boolean
  onToggle: () => void
  /** Cards without anything on them, shown until the first site is there. */
  ghosts?: number
  /** The last site lies on top. */
  latestFirst?: boolean
  /** What a click on the closed deck does. */
  label: string
}

/** Web pages as cards: closed a small fan, open a grid of links. */
export function SiteDeck({ sites, open, onToggle, ghosts = 0, latestFirst = false, label }: SiteDeckProps) {
  const [deck, measured] = useMeasure('clientWidth')
  const [spread, setSpread] = useSpread(open)
  const turning = useJustChanged(open, 700)
  const dealing = useJustChanged(sites.length > 0, 900) && sites.length > 0
  const cards = sites.length > 0 ? sites : Array.from({ length: ghosts }, ghostCard)
  const count = cards.length
  const grid = deckGrid(
    measured || 640,
    count,
    sites.some(({ snippet }) => snippet),
  )
  const height = open ? grid.height : 72
  useInView(deck, open, height)
  if (count === 0) return null
  return (
    <div
      ref={deck}
      className={classNames(
        'deck',
        open && 'open',
        dealing && 'dealing',
        cards.some(({ domain }) => !domain) && 'waits',
      )}
      style={{ height }}
    >
      {cards.map((card, i) => {
        const depth = latestFirst ? count - 1 - i : i
        const delay = Math.min(10, open ? i : count - 1 - i) * (open ? 26 : 14)
        return (
          <DeckCard
            key={card.key}
            card={card}
            open={open}
            depth={depth}
            pose={open ? gridPose(i, grid) : fanPose(depth, count, spread)}
            size={open ? { width: grid.cardWidth, height: grid.cardHeight } : closedCard}
            delay={turning ? delay : 0}
          />
        )
      })}
      {!open && sites.length > 0 && (
        <button
          type="button"
          className="deck-open"
          tabIndex={-1} // the line above does the same
          aria-label={label}
          style={{ width: fanWidth(count) }}
          onClick={onToggle}
          onMouseEnter={() => setSpread(true)}
          onMouseLeave={() => setSpread(false)}
        />
      )}
    </div>
  )
}

const ghostCard = (_: unknown, i: number): SiteCard => ({
  key: `ghost${i}`,
  url: '',
  title: '',
  domain: '',
  state: 'pending',
})

interface DeckCardProps {
  card: SiteCard
  open: boolean
  /** Place in the pile, 0 on top. */
  depth: number
  pose: CardPose
  size: { width: number; height: number }
  delay: number
}

function DeckCard({ card, open, depth, pose, size, delay }: DeckCardProps) {
  const { url, domain, title, snippet, note, local, state } = card
  const style: CSSProperties = {
    ...size,
    transform: `translate(${pose.x}px, ${pose.y}px) rotate(${pose.turn}deg) scale(${pose.scale})`,
    zIndex: pose.order,
    opacity: pose.hidden ? 0 : undefined,
    '--i': depth,
    '--wait': `${delay}ms`,
  }
  const link = open && url !== ''
  return (
    <a
      className={classNames('sitecard', pose.side && `under ${pose.side}`, state)}
      style={style}
      {...(link && { href: url, target: '_blank', rel: 'noreferrer', 'data-tip': url })}
      inert={!open}
    >
      {pose.side && depth <= 2 && (
        <span className="corner">
          <SiteIcon domain={domain} />
        </span>
      )}
      <span className="site-line">
        <SiteIcon domain={domain} />
        {domain ? <span className="ell">{domain.replace(/^www\./, '')}</span> : <i className="blank short" />}
        {note && (
          <small className="site-note">
            {local && <LocalModelIcon />}
            {note}
          </small>
        )}
      </span>
      {title || state !== 'pending' ? <b className="ell">{title || url}</b> : <i className="blank" />}
      {open && snippet && <span className="snippet">{snippet}</span>}
    </a>
  )
}

/** The fan spreads under the pointer. It waits a moment before it closes, so that it does not flicker at its edge. */
function useSpread(open: boolean): [spread: boolean, set: (spread: boolean) => void] {
  const [spread, setSpread] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change begins anew
  useEffect(() => setSpread(false), [open])
  return [
    spread,
    wide => {
      clearTimeout(timer.current)
      if (wide) setSpread(true)
      else timer.current = setTimeout(() => setSpread(false), 70)
    },
  ]
}

/** A deck that opens below the edge of the thread is scrolled up, as far as its own top stays in view. */
function useInView(deck: { current: HTMLElement | null }, open: boolean, height: number): void {
  const wasOpen = useRef(open)
  useEffect(() => {
    const opens = open && !wasOpen.current
    wasOpen.current = open
    const thread = deck.current?.closest('.thread')
    if (!opens || !deck.current || !thread) return
    const view = thread.getBoundingClientRect()
    const { top } = deck.current.getBoundingClientRect()
    const hidden = top + height + 20 - view.bottom
    const room = Math.max(0, top - view.top - 72)
    if (hidden > 0) thread.scrollBy({ top: Math.min(hidden, room), behavior: scrollBehavior() })
  }, [deck, open, height])
}

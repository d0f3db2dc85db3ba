/*
 * Draws a rail of ticks beside the thread and a card that previews the turn pointed at. The
 * reading place gives the current turn and the height, railGeometry turns these into positions,
 * and useRailPointer works on that same geometry, so ticks, pointer and card agree. Clicks on the
 * rail and on the card lead to onJump, which the keys are given as well.
 */
import { type RefObject, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names'
import { navRailPadding, type RailGeometry, railGeometry, tickCenter } from './rail-geometry'
import { TurnCard } from './TurnCard'
import { TurnPreview } from './TurnPreview'
import type { Turn } from './turns'
import { useRailPointer } from './use-rail-pointer'
import { turnTop, useReadingPlace } from './use-reading-place'
import { useTurnKeys } from './use-turn-keys'
import './ThreadNavigator.css'

interface ThreadNavigatorProps {
  turns: Turn[]
  scrollRef: RefObject<HTMLElement | null>
  innerRef: RefObject<HTMLElement | null>
  onJump(index: number): void
}

/** A rail with a tick for each turn: where one is, what stands there, and the way to it. */
export function ThreadNavigator({ turns, scrollRef, innerRef, onJump }: ThreadNavigatorProps) {
  const count = turns.length
  const { current, visible, height, away } = useReadingPlace(count, scrollRef, innerRef)
  const rail = useRef<HTMLDivElement>(null)
  const geometry = railGeometry(count, height, current)
  const { hovered, shown, indexAt, onMove, onLeave, onStay } = useRailPointer(rail, geometry, count)
  // Keeps the count from the first render, as it has no setter. With 5 turns at first, a sixth has
  // index 5 and is marked "born".
  const [known] = useState(count)
  useTurnKeys({
    count,
    current,
    scrolledPast(index) {
      // The refs are read when this is called, not while rendering; 0 stands in while either
      // element is not mounted.
      const box = scrollRef.current
      return box && innerRef.current ? box.scrollTop - turnTop(index, innerRef.current, box) : 0
    },
    onJump,
  })
  // An index past the end gives undefined too, and then no card is drawn. Comparing with null lets
  // turn 0 through.
  const turn = away || shown === null ? undefined : turns[shown]
  return (
    <div className={classNames('turn-nav', away && 'away')} aria-hidden inert={away}>
      <div
        ref={rail}
        className={classNames('turn-rail', geometry.overflows && 'overflows')}
        style={{ top: geometry.top, height: geometry.height }}
        onPointerMove={onMove}
        onPointerLeave={onLeave}
        onClick={event => onJump(indexAt(event))}
      >
        <div className="turn-track" style={{ translate: `0 ${-geometry.offset}px` }}>
          {ticksInView(geometry, count).map(i => (
            <i
              key={i}
              data-i={i}
              className={classNames(
                i >= visible[0] && i <= visible[1] && 'seen',
                i === current && 'current',
                i === hovered && 'hovered',
                i >= known && 'born',
              )}
              style={{ top: navRailPadding + i * geometry.tick, height: geometry.tick }}
            />
          ))}
        </div>
      </div>
      {turn && shown !== null && (
        <TurnCard
          center={tickCenter(geometry, shown)}
          height={height}
          onEnter={onStay}
          onLeave={onLeave}
          onClick={() => onJump(shown)}
        >
          <TurnPreview turn={turn} index={shown} total={count} />
        </TurnCard>
      )}
    </div>
  )
}

/** The ticks to draw, with some to spare above and below for when the track glides. */
function ticksInView({ offset, height, tick }: RailGeometry, count: number): number[] {
  // Keeps the number of elements small in a long chat: with 1000 turns, a height of 680, ticks of
  // 5 and an offset of 1000, first is 200 - 60 = 140 and last is 336 + 60 = 396, so 256 ticks are
  // drawn.
  const first = Math.max(0, Math.floor(offset / tick) - 60)
  const last = Math.min(count, Math.ceil((offset + height) / tick) + 60)
  // The end is exclusive. A length below zero would make Array.from give an empty list as well,
  // but the limit states it plainly.
  return Array.from({ length: Math.max(0, last - first) }, (_, i) => first + i)
}

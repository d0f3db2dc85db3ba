/*
 * Lays out small pictures of all slides in a scrolling row, where a press reports the slide's
 * position to the owner. The strip keeps no position itself: when `at` changes, from here or
 * elsewhere, an effect scrolls the current thumbnail into view.
 */
import { useEffect } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { scrollBehavior } from '../../kit/motion/motion'
import { ipcClient } from '../../state'
import { useStripEdges } from '../results/use-strip-edges'

interface DeckStripProps {
  pictures: string[]
  /** Numbers of the slides that are new in this version. */
  changed: number[]
  /**
   * Counts from 0, while the numbers in `changed` count from 1.
   */
  at: number
  onGo(index: number): void
}

/** All slides of a deck in small. The current one is always in view. */
export function DeckStrip({ pictures, changed, at, onGo }: DeckStripProps) {
  const [strip, edges] = useStripEdges(pictures.length)
  useEffect(() => {
    const { current } = strip
    // Works as long as the thumbnails are the strip's direct children, in slide order; a wrapper
    // or an extra element would shift the index.
    const thumb = current?.children[at]
    if (!current || !(thumb instanceof HTMLElement)) return
    const start = thumb.offsetLeft
    const end = start + thumb.offsetWidth
    const behavior = scrollBehavior()
    // Scrolls only when the thumbnail is less than 8 pixels inside the left edge, and then leaves
    // 24 pixels before it: start 300 at scroll 310 goes to 276.
    if (start < current.scrollLeft + 8) current.scrollTo({ left: Math.max(0, start - 24), behavior })
    else if (end > current.scrollLeft + current.clientWidth - 8) {
      // The same at the right edge: in a strip 400 wide at scroll 0, a thumbnail ending at 450
      // passes 392, so it scrolls to 74.
      current.scrollTo({ left: end + 24 - current.clientWidth, behavior })
    }
  }, [strip, at])
  return (
    <div ref={strip} className="strip deck-strip" data-edges={edges}>
      {pictures.map((src, i) => (
        <button
          key={i}
          type="button"
          className={classNames('deck-thumb', i === at && 'on')}
          aria-label={translate('第 {0} 页', i + 1)}
          aria-current={i === at}
          style={{ '--i': Math.min(i, 12) }}
          onClick={() => onGo(i)}
        >
          <img src={ipcClient.loadable(src)} alt="" loading="lazy" decoding="async" draggable={false} />
          {changed.includes(i + 1) && <i data-tip={translate('这一版改过的')} />}
        </button>
      ))}
    </div>
  )
}

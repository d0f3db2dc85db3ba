/*
 * Draws one reasoning part as a head button with a collapsible text. While live, the head counts
 * seconds from a clock and the body follows its own growing end; afterwards the head gives the
 * total from the stored times. Whether it is open follows live until the user clicks.
 */
import { memo, useEffect, useRef, useState } from 'react'
import type { ReasoningPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { Markdown } from '../../content/markdown/Markdown'
import { useClock } from '../../content/texts/clock'
import { formatDuration } from '../../content/texts/time-labels'
import { classNames } from '../../kit/class-names'
import { RightIcon, ThinkingIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { useLinger } from '../../kit/motion/use-linger'
import './ThinkingBlock.css'

interface ThinkingBlockProps {
  part: ReasoningPart
  /** The model is thinking now. */
  live: boolean
  idPrefix: string
  /** The model thinks as hard as it can. */
  max: boolean
}

/** What the model thought: open while it thinks, one grey line afterwards. */
export const ThinkingBlock = memo(function ThinkingBlock({ part, live, idPrefix, max }: ThinkingBlockProps) {
  // Undefined means the user has not clicked yet. After a click the choice wins, so a block opened
  // by hand stays open when the thinking ends.
  const [choice, setChoice] = useState<boolean>()
  // State keeps the value of the first render, so settled is given only to a block that was
  // mounted live and has ended since, not to one from an old chat.
  const [bornLive] = useState(live)
  const open = choice ?? live
  const drawn = useLinger(open, 420)
  const elapsed = useClock(live) - part.startedAt
  return (
    <div
      className={classNames('thinking', open && 'open', live && 'live', bornLive && !live && 'settled', max && 'max')}
    >
      <button type="button" className="thinking-head" aria-expanded={open} onClick={() => setChoice(!open)}>
        <ThinkingIcon />
        {live ? (
          <>
            <span className="shimmer">{translate('正在思考')}</span>
            <span className="num">{translate('{0} 秒', Math.max(0, Math.floor(elapsed / 1000)))}</span>
          </>
        ) : (
          thought(part)
        )}
        <RightIcon className="chev" weight="bold" />
      </button>
      <Collapse open={open}>{drawn && <ThinkingText text={part.text} live={live} idPrefix={idPrefix} />}</Collapse>
    </div>
  )
})

function thought({ startedAt, endedAt }: ReasoningPart): string {
  if (endedAt === undefined) return translate('思考') // the program was closed meanwhile: nobody knows when it ended
  // Both times are in milliseconds: 64000 - 0 is headed as 1 minute 4 seconds.
  return translate('已思考 {0}', formatDuration(endedAt - startedAt))
}

function ThinkingText({ text, live, idPrefix }: { text: string; live: boolean; idPrefix: string }) {
  const box = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = box.current
    const content = element?.firstElementChild
    // A finished thought is not scrolled, so the reader keeps their place; when live ends, the
    // cleanup disconnects the observer.
    if (!live || !element || !content) return
    const observer = new ResizeObserver(() => {
      element.classList.toggle('long', element.scrollHeight > element.clientHeight)
      element.scrollTo(0, element.scrollHeight)
    })
    // The content is watched, not the box, whose own size need not change once its text overflows.
    // Observing also reports once at the start, which sets the first scroll position.
    observer.observe(content)
    return () => observer.disconnect()
  }, [live])
  return (
    <div ref={box} className="thinking-body">
      <Markdown text={text} streaming={live} idPrefix={idPrefix} className="md-thinking" artifacts={false} />
    </div>
  )
}

import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../../shared/texts/translate'

/** As set in the stylesheet. */
const lineHeight = 21

/**
 * Around a box that may scroll: a line below says how much of it is out of sight, and brings it. Whoever allows a command
 * allows its end too, which may stand behind a page of blank lines.
 */
export function ToTheEnd({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const [below, setBelow] = useState(0)
  useLayoutEffect(() => {
    const box = frame.current?.firstElementChild
    if (!box) return
    const look = () => setBelow(linesBelow(box))
    look()
    const observer = new ResizeObserver(look)
    observer.observe(box)
    return () => observer.disconnect()
  }, [])
  const onward = () => {
    const box = frame.current?.firstElementChild
    box?.scrollBy({ top: box.clientHeight - lineHeight })
  }
  return (
    <div ref={frame} onScrollCapture={({ target }) => setBelow(linesBelow(target as Element))}>
      {children}
      {below > 0 && (
        <button type="button" className="link-button approve-link" onClick={onward}>
          {translate('下面还有 {0} 行，也算在内', below)}
        </button>
      )}
    </div>
  )
}

function linesBelow({ scrollHeight, scrollTop, clientHeight }: Element): number {
  return Math.round((scrollHeight - scrollTop - clientHeight) / lineHeight)
}

/*
 * Keeps the old text beside the new one while a change plays, then drops it after 380 ms.
 */
import { useEffect, useState } from 'react'
import { classNames } from '../class-names'
import './RollingText.css'

interface RollingTextProps {
  text: string
  /** Below zero, texts roll downwards. */
  dir?: number
  className?: string
}

/** A text whose changes roll by, like the figures of a counter. */
export function RollingText({ text, dir = 0, className }: RollingTextProps) {
  const way = dir < 0 ? 'down' : 'up'
  const [shown, setShown] = useState([{ text, key: 0, className: '' }])
  const newest = shown.at(-1)
  // Set while drawing, so React draws again with both entries before anything shows; the texts
  // then match, which ends the loop. Only the newest entry is carried over, so quick changes never
  // pile up more than two.
  if (newest && newest.text !== text) {
    setShown([
      { ...newest, className: `out-${way}` },
      { text, key: newest.key + 1, className: `in-${way}` },
    ])
  }

  useEffect(() => {
    if (shown.length === 1) return
    const timer = setTimeout(() => setShown(entries => entries.slice(-1)), 380)
    return () => clearTimeout(timer)
  }, [shown])

  return (
    <span className={classNames('roll', className)}>
      {shown.map(entry => (
        <span key={entry.key} className={entry.className} aria-hidden={entry !== newest}>
          {entry.text}
        </span>
      ))}
    </span>
  )
}

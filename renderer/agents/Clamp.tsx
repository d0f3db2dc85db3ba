import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import './Clamp.css'

/** How high something is, now and whenever that changes. */
export function useHeight(): [content: RefObject<HTMLDivElement | null>, height: number] {
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const element = content.current
    if (!element) return
    const measure = () => setHeight(element.offsetHeight)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [content, height]
}

interface ClampProps {
  /** In px. Without it, all is shown. */
  height?: number
  /** There is more below, so the lower edge fades. */
  cut: boolean
  children: ReactNode
}

export function Clamp({ height, cut, children }: ClampProps) {
  return (
    <div className={classNames('clamp', cut && 'cut')} style={{ maxHeight: height }}>
      {children}
    </div>
  )
}

export function ClampToggle({ open, onToggle }: { open: boolean; onToggle(): void }) {
  return (
    <button type="button" className="link-button clamp-toggle" aria-expanded={open} onClick={onToggle}>
      {translate(open ? '收起' : '展开全文')}
    </button>
  )
}

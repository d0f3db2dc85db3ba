import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '../../../shared/basics/values'
import { classNames } from '../../kit/class-names'

interface TurnCardProps {
  /** The middle of the turn's tick, below the top of the thread. */
  center: number
  /** The height of the thread. */
  height: number
  onEnter(): void
  onLeave(): void
  onClick(): void
  children: ReactNode
}

/** Stands beside its tick, and glides when another one is meant. */
export function TurnCard({ center, height, onEnter, onLeave, onClick, children }: TurnCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const [top, setTop] = useState<number>()
  useLayoutEffect(() => {
    const own = card.current?.offsetHeight ?? 0
    setTop(clamp(center - own / 2, 8, Math.max(8, height - own - 8)))
  }, [center, height])
  return (
    <div
      ref={card}
      className={classNames('turn-card', top !== undefined && 'tn-glide')}
      style={{ translate: `0 ${top ?? 0}px` }}
      onPointerEnter={onEnter}
      onPointerLeave={onLeave}
      onClick={onClick}
    >
      {children}
    </div>
  )
}

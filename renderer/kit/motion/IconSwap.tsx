import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import './IconSwap.css'

interface IconSwapProps {
  on: boolean
  /** Shown while `on` is false. */
  a: ReactNode
  /** Shown while `on` is true. */
  b: ReactNode
}

/** Two icons in one place that turn into each other, such as copy and done. */
export function IconSwap({ on, a, b }: IconSwapProps) {
  return (
    <span className="swap">
      <span className={classNames(on && 'off')}>{a}</span>
      <span className={classNames(!on && 'off')}>{b}</span>
    </span>
  )
}

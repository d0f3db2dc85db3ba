/*
 * Draws a colour choice as a toggle button. The colour reaches the stylesheet through the variable
 * --c, which is left unset for null.
 */
import type { CSSProperties } from 'react'
import { classNames } from '../../kit/class-names'

interface SwatchProps {
  name: string
  /** Null: no colour of its own. */
  color: string | null
  /**
   * Sets both the look and aria-pressed, so the two can't disagree.
   */
  on: boolean
  onClick(): void
}

export function Swatch({ name, color, on, onClick }: SwatchProps) {
  return (
    <button
      type="button"
      aria-label={name}
      aria-pressed={on}
      data-tip={name}
      className={classNames('swatch', on && 'on')}
      style={color === null ? undefined : ({ '--c': color } as CSSProperties)}
      onClick={onClick}
    />
  )
}

import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../kit/class-names'
import './ToggleChip.css'

interface ToggleChipProps extends ComponentProps<'button'> {
  icon: ReactNode
  /** Goes away when the toolbar is narrow. */
  label: ReactNode
  on: boolean
  tip?: string
}

/** Something of the toolbar that is on or off. */
export function ToggleChip({ icon, label, on, tip, className, ...rest }: ToggleChipProps) {
  return (
    <button
      type="button"
      aria-pressed={on}
      data-tip={tip}
      {...rest}
      className={classNames('toggle-chip', on && 'on', className)}
    >
      {icon}
      <span className="toggle-label">{label}</span>
    </button>
  )
}

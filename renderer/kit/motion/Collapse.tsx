import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import './Collapse.css'

interface CollapseProps {
  open: boolean
  className?: string
  children: ReactNode
}

/** Slides its content open and shut. What is shut can't be focused or clicked. */
export function Collapse({ open, className, children }: CollapseProps) {
  return (
    <div className={classNames('collapse', open && 'open', className)} inert={!open}>
      <div className="collapse-inner">{children}</div>
    </div>
  )
}

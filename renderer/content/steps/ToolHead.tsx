import type { ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import { RightIcon } from '../../kit/icons'
import './steps.css'

interface ToolHeadProps {
  icon: ReactNode
  /** What is done. */
  verb: ReactNode
  /** To what. */
  detail?: ReactNode
  /** What came of it. */
  status?: ReactNode
  running?: boolean
  canOpen?: boolean
  open?: boolean
  onClick?: () => void
}

/** The line that says in a few words what a call did. It opens to the detail when there is some. */
export function ToolHead({ icon, verb, detail, status, running, canOpen = false, open, onClick }: ToolHeadProps) {
  return (
    <button
      type="button"
      className="tool-head"
      disabled={!canOpen}
      aria-expanded={canOpen ? open : undefined}
      onClick={onClick}
    >
      <span className="node">{icon}</span>
      <span className={classNames('verb', running && 'shimmer')}>{verb}</span>
      {detail && <span className="detail ell">{detail}</span>}
      <span className="st num">
        {running ? <span className="spin" /> : status}
        {canOpen && <RightIcon className="chev" weight="bold" />}
      </span>
    </button>
  )
}

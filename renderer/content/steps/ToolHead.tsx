import type { ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import { RightIcon } from '../../kit/icons'
import './steps.css'

interface ToolHeadProps {
  icon: ReactNode
  /** What is done. */
  verb: ReactNode
  /** What the step is about, such as a file. */
  detail?: ReactNode
  /** What came of it. */
  status?: ReactNode
  running?: boolean
  /** The whole of a detail that may be cut short. */
  tip?: string
  canOpen?: boolean
  open?: boolean
  onClick?: (event: { detail: number }) => void
}

/** The line that says in a few words what a call did. It opens to the detail when there is some. */
export function ToolHead(props: ToolHeadProps) {
  const { icon, verb, detail, status, running, tip, canOpen = false, open, onClick } = props
  return (
    <button
      type="button"
      className={classNames('tool-head', onClick && !canOpen && 'link')}
      disabled={!onClick}
      aria-expanded={canOpen ? open : undefined}
      data-tip={tip}
      onClick={onClick}
    >
      <span className="node">{icon}</span>
      <span className={classNames('verb', running && 'shimmer')}>{verb}</span>
      {detail && <span className="detail ell">{detail}</span>}
      <span className="st num">
        {status ?? (running && <span className="spin" />)}
        {canOpen && <RightIcon className="chev" weight="bold" />}
      </span>
    </button>
  )
}

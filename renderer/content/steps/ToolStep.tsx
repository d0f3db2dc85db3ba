import { type ReactNode, useState } from 'react'
import type { ToolPart } from '../../../shared/conversation'
import { Collapse } from '../../kit/Collapse'
import { classNames } from '../../kit/class-names'
import { useLinger } from '../../kit/use-linger'
import { ApprovalCard } from '../approvals/ApprovalCard'
import { ToolHead } from './ToolHead'
import { ToolStatusTag } from './ToolStatusTag'

interface ToolStepProps {
  part: ToolPart
  className?: string
  icon: ReactNode
  verb: ReactNode
  detail?: ReactNode
  /** What came of it, at the right of the line. */
  result?: ReactNode
  /** What the line opens. Without it the line is all there is. */
  children?: ReactNode
  /** Turns true when the detail should open by itself. */
  reveal?: boolean
}

/** A call as one row of the timeline: the line, the question to the user while it waits, and the detail. */
export function ToolStep({ part, className, icon, verb, detail, result, children, reveal = false }: ToolStepProps) {
  const [open, setOpen] = useState(reveal)
  const [revealed, setRevealed] = useState(reveal)
  if (reveal !== revealed) {
    setRevealed(reveal)
    if (reveal) setOpen(true)
  }
  const waiting = part.status === 'waiting'
  const canOpen = !waiting && Boolean(children)
  const shown = open && canOpen
  const drawn = useLinger(shown, 420) // long chats hold thousands of details that nobody looks at
  return (
    <div className={classNames('tool', className, stateClass[part.status], shown && 'open')}>
      <ToolHead
        icon={icon}
        verb={verb}
        detail={detail}
        status={<ToolStatusTag part={part}>{result}</ToolStatusTag>}
        running={part.status === 'running'}
        canOpen={canOpen}
        open={shown}
        onClick={() => setOpen(!open)}
      />
      {waiting && part.approval && <ApprovalCard part={part} />}
      {children && <Collapse open={shown}>{drawn && children}</Collapse>}
    </div>
  )
}

const stateClass: Partial<Record<ToolPart['status'], string>> = {
  running: 'running',
  waiting: 'waiting',
  error: 'failed',
}

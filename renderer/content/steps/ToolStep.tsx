import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { ToolPart } from '../../../shared/conversation'
import { Collapse } from '../../kit/Collapse'
import { classNames } from '../../kit/class-names'
import { scrollBehavior } from '../../kit/motion'
import { useLinger } from '../../kit/use-linger'
import { ApprovalCard } from '../approvals/ApprovalCard'
import { stepStateClass } from './step-state'
import { ToolHead } from './ToolHead'
import { ToolStatusTag } from './ToolStatusTag'

interface ToolStepProps {
  part: ToolPart
  className?: string
  icon: ReactNode
  verb: ReactNode
  detail?: ReactNode
  /** The whole of a detail that may be cut short. */
  tip?: string
  /** What came of it, at the right of the line, when all went well. */
  result?: ReactNode
  /** Stands there however the call went. */
  status?: ReactNode
  /** It runs, but waits for the user to do something. */
  held?: boolean
  /** Always shown under the line. */
  below?: ReactNode
  /** What the line opens. Without it the line is all there is. */
  children?: ReactNode
  /** Turns true when the detail should open by itself. */
  reveal?: boolean
  /** Grows when someone asks from elsewhere to see this step: it opens and comes into view. */
  focus?: number
  /** What a click does instead of opening the detail. */
  onClick?: () => void
}

/** A call as one row of the timeline: the line, the question to the user while it waits, and the detail. */
export function ToolStep(props: ToolStepProps) {
  const { part, className, icon, verb, detail, tip, result, status, held, below, children, reveal, focus, onClick } =
    props
  const root = useRef<HTMLDivElement>(null)
  const [open, toggle] = useOpen(root, reveal, focus)
  const waiting = part.status === 'waiting'
  const canOpen = !onClick && !waiting && Boolean(children)
  const shown = open && canOpen
  const drawn = useLinger(shown, 420) // long chats hold thousands of details that nobody looks at
  return (
    <div ref={root} className={classNames('tool', className, stepStateClass(part), shown && 'open')}>
      <ToolHead
        icon={icon}
        verb={verb}
        detail={detail}
        tip={tip}
        status={status ?? <ToolStatusTag part={part}>{result}</ToolStatusTag>}
        running={part.status === 'running' && !held}
        canOpen={canOpen}
        open={shown}
        onClick={canOpen ? toggle : onClick}
      />
      {waiting && part.approval && <ApprovalCard part={part} />}
      {below}
      {children && <Collapse open={shown}>{drawn && children}</Collapse>}
    </div>
  )
}

function useOpen(
  root: { current: HTMLElement | null },
  reveal = false,
  focus = 0,
): [open: boolean, toggle: () => void] {
  const [open, setOpen] = useState(reveal)
  const [seen, setSeen] = useState({ reveal, focus: 0 })
  if (reveal !== seen.reveal || focus !== seen.focus) {
    setSeen({ reveal, focus })
    if ((reveal && !seen.reveal) || focus !== seen.focus) setOpen(true)
  }
  useEffect(() => {
    if (focus === 0) return
    const timer = setTimeout(
      () => root.current?.scrollIntoView({ block: 'center', behavior: scrollBehavior() }),
      focusDelay,
    )
    return () => clearTimeout(timer)
  }, [root, focus])
  return [open, () => setOpen(!open)]
}

/** By then most of the detail has opened, and the middle is where it stays. */
const focusDelay = 260

import { type ReactNode, useState } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { classNames } from '../../kit/class-names'
import { Collapse } from '../../kit/motion/Collapse'
import { useLinger, useLingerValue } from '../../kit/motion/use-linger'
import { useStore } from '../../state'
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
  /** How it stands, where that is not how the call stands: the work that it started goes on, or ended otherwise. */
  state?: ToolPart['status']
  /** The step runs, but its verb keeps still: it waits for the user to do something, or for an agent. */
  held?: boolean
  /** Always shown under the line. */
  below?: ReactNode
  /** Shown under the line while it is closed. */
  glimpse?: ReactNode
  /** What the detail holds for the user, as it may stay closed. */
  outcome?: ReactNode
  /** What the line opens. Without it the line is all there is. */
  children?: ReactNode
  /** Turns true when the detail should open by itself. */
  reveal?: boolean
  /** Something in the detail waits for the user: it opens, and can't be closed until then. */
  pinned?: boolean
  /** What a click does instead of opening the detail. */
  onClick?: (event: { detail: number }) => void
}

/** A call as one row of the timeline: the line, the question to the user while it waits, and the detail. */
export function ToolStep(props: ToolStepProps) {
  const { part, className, icon, verb, detail, tip, result, status, state = part.status, held } = props
  const { below, glimpse, outcome, children, reveal, pinned, onClick } = props
  const { open, sought, toggle } = useOpen(part.id, Boolean(reveal || pinned))
  const waiting = part.status === 'waiting'
  const canOpen = !onClick && !waiting && Boolean(children)
  const shown = open && canOpen
  const drawn = useLinger(shown, 420) // long chats hold thousands of details that nobody looks at
  const outside = useLinger(!shown, 420)
  return (
    <div
      className={classNames(
        'tool',
        className,
        stepStateClass({ ...part, status: state }),
        shown && 'open',
        sought && 'sought',
      )}
    >
      <ToolHead
        icon={icon}
        verb={verb}
        detail={detail}
        tip={tip}
        status={status ?? <ToolStatusTag part={part}>{result}</ToolStatusTag>}
        running={state === 'running' && !held}
        canOpen={canOpen && !pinned}
        open={shown}
        onClick={canOpen && !pinned ? toggle : onClick}
      />
      {waiting && part.approval && <ApprovalCard part={part} />}
      {below}
      {glimpse !== undefined && <Glimpse>{shown ? null : glimpse || null}</Glimpse>}
      {outcome && <Collapse open={!shown}>{outside && outcome}</Collapse>}
      {children && <Collapse open={shown}>{drawn && children}</Collapse>}
    </div>
  )
}

/** A line under the step. It folds away with what it said last. */
function Glimpse({ children }: { children: ReactNode }) {
  const said = useLingerValue(children)
  return <Collapse open={children !== null}>{said && <p className="tool-glimpse">{said}</p>}</Collapse>
}

/** Someone may ask from elsewhere to see a call: every step on the way to it opens, and the thread goes there. */
function useOpen(callId: string, reveal: boolean) {
  const focus = useStore(({ focusAgent }) => (focusAgent?.path.includes(callId) ? focusAgent : null))
  const [open, setOpen] = useState(reveal || focus !== null)
  const [seen, setSeen] = useState({ reveal, focus })
  if (reveal !== seen.reveal || focus !== seen.focus) {
    setSeen({ reveal, focus })
    if ((reveal && !seen.reveal) || (focus && focus !== seen.focus)) setOpen(true)
  }
  return { open, sought: focus?.path.at(-1) === callId, toggle: () => setOpen(!open) }
}

import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { ToolPart } from '../../../shared/conversation'
import { translateParts } from '../../../shared/texts/translate'
import type { ApprovalDecision, ApprovalRequest } from '../../../shared/tool'
import { Button } from '../../kit/Button'
import {
  AgentsIcon,
  CommandIcon,
  ComputerIcon,
  DeleteIcon,
  EditIcon,
  type Icon,
  ImageIcon,
  McpIcon,
  TokensIcon,
  WebIcon,
} from '../../kit/icons'
import { answerApproval } from '../../state'
import { PictureButton } from '../media/PictureButton'
import { DiffLines } from '../steps/DiffLines'
import { approvalTexts } from './approval-texts'
import { WorkflowDetails } from './WorkflowDetails'
import './approvals.css'

interface ApprovalCardProps {
  part: ToolPart
  /** Takes the answer instead of the request that waits for it. */
  onAnswer?: (decision: ApprovalDecision) => void
}

/** Asks the user before a call goes on: what it wants, and three answers. */
export function ApprovalCard({ part, onAnswer }: ApprovalCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const [answered, setAnswered] = useState(false)
  const answer = (decision: ApprovalDecision) => {
    if (answered) return
    setAnswered(true)
    if (onAnswer) onAnswer(decision)
    else answerApproval(part.id, decision)
  }
  useEnterKey(card, () => answer('allow'))

  const { approval } = part
  if (!approval) return null
  const texts = approvalTexts(approval, part)
  const RiskIcon = icons[approval.risk]
  return (
    <div ref={card} className={`approve risk-${approval.risk}`} data-id={part.id}>
      <div className="approve-head">
        <RiskIcon />
        {texts.headline}
      </div>
      <ApprovalBody approval={approval} />
      <div className="approve-acts">
        <Button variant="primary" size="sm" disabled={answered} onClick={() => answer('allow')}>
          {texts.allow}
          <kbd>Enter</kbd>
        </Button>
        {texts.session && (
          <Button size="sm" disabled={answered} data-tip={texts.session.tip} onClick={() => answer('session')}>
            {texts.session.label}
          </Button>
        )}
        <Button variant="ghost" size="sm" className="approve-deny" disabled={answered} onClick={() => answer('deny')}>
          {texts.deny}
        </Button>
      </div>
    </div>
  )
}

function ApprovalBody({ approval }: { approval: ApprovalRequest }): ReactNode {
  const { risk, title, detail } = approval
  if (risk === 'workflow') return <WorkflowDetails approval={approval} />
  if (risk === 'command') {
    return (
      <>
        <pre>{detail}</pre>
        {approval.cwd && (
          <p className="approve-note">{translateParts('在 {0} 中运行', <code key="cwd">{approval.cwd}</code>)}</p>
        )}
      </>
    )
  }
  return (
    <>
      <p className="approve-title">{title}</p>
      {risk === 'mcp'
        ? hasArguments(detail) && <pre>{detail}</pre>
        : detail && <p className="approve-note">{detail}</p>}
      {risk === 'write' && approval.diff && approval.diff.length > 0 && <DiffLines lines={approval.diff} max={200} />}
      {risk === 'browser' && approval.image && <PictureButton src={approval.image} />}
    </>
  )
}

const hasArguments = (detail = '') => !/^\s*(?:\{\s*\})?\s*$/.test(detail)

/** Enter allows what stands lowest in the window, and never while the user writes or has something else open. */
function useEnterKey(card: { current: HTMLElement | null }, allow: () => void): void {
  const onEnter = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.defaultPrevented || event.isComposing) return
    const focused = document.activeElement
    if (focused && focused !== document.body && (focused.matches('button') || !focused.closest('.approve'))) return
    if (document.querySelector('.modal-root, .popover')) return
    if ([...document.querySelectorAll('.approve')].at(-1) !== card.current) return
    event.preventDefault()
    allow()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onEnter(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])
}

const icons: Record<ApprovalRequest['risk'], Icon> = {
  write: EditIcon,
  delete: DeleteIcon,
  command: CommandIcon,
  mcp: McpIcon,
  browser: WebIcon,
  computer: ComputerIcon,
  workflow: AgentsIcon,
  media: ImageIcon,
  budget: TokensIcon,
}

/** What the card of a run and the progress dialog both show of it. */

import { translate } from '../../../shared/texts/translate'
import type { WorkflowAsk } from '../../../shared/workflows'
import { ApprovalCard } from '../../content/approvals/ApprovalCard'
import { answerWorkflowAsk } from '../../state'
import './workflows.css'

/** The questions of a run's agents. Each waits in a turn of its own, which no message of the chat shows. */
export function WorkflowAsks({ asks }: { asks: WorkflowAsk[] }) {
  return asks.map(ask => (
    <div key={`${ask.rid} ${ask.callId}`} className="wf-ask">
      <p>{translate('「{0}」的这一步需要你确认', ask.label)}</p>
      <ApprovalCard
        part={{
          type: 'tool',
          id: ask.callId,
          name: ask.name,
          args: '',
          status: 'waiting',
          startedAt: 0,
          approval: ask.approval,
        }}
        onAnswer={(decision, extra) => answerWorkflowAsk(ask, decision, extra)}
      />
    </div>
  ))
}

export function WorkflowLogs({ lines }: { lines: string[] }) {
  if (lines.length === 0) return null
  return (
    <ul className="wf-logs">
      {lines.map((line, i) => {
        const block = line.includes('\n')
        return (
          <li key={i} className={block ? 'block' : 'ell'} tabIndex={block ? 0 : undefined}>
            {line}
          </li>
        )
      })}
    </ul>
  )
}

export function LargeMark() {
  return (
    <span className="tag warn" data-tip={translate('这次派出的智能体或用的 token 比较多；可以在进度里停下')}>
      {translate('大型工作流')}
    </span>
  )
}

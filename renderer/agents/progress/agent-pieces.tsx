/** What the row of a workflow's agent and its own level both show of it. */

import { translate } from '../../../shared/texts/translate'
import type { WorkflowAgentRow } from '../../../shared/workflows'
import { toolStepTitle } from '../../content/steps/step-title'
import { IconButton } from '../../kit/IconButton'
import { RetryIcon, StopIcon } from '../../kit/icons'
import { byOnePress } from '../../kit/one-press'
import { workflowAction } from '../../state'
import { type MarkState, StateMark } from '../StateMark'

/**
 * The mark and the fallback text for each status. A stopped agent gets the same mark as a failed
 * one, and a cached one the same as a finished one, so only the text tells them apart.
 */
const standings: Record<WorkflowAgentRow['status'], [mark: MarkState, text: string]> = {
  queued: ['pending', '排队中'],
  running: ['running', '正在想下一步'],
  cached: ['done', '沿用上次的结果'],
  done: ['done', '完成'],
  stopped: ['failed', '已停止'],
  failed: ['failed', '失败'],
}

export function WorkflowAgentMark({ status }: Pick<WorkflowAgentRow, 'status'>) {
  return <StateMark state={standings[status][0]} />
}

/**
 * The call in hand says more than the status, so it is asked first. An agent waiting on a call
 * reads as waiting for the user, and one with a running call shows that call's title.
 */
export function workflowAgentStatusText({ status, now, byUser }: WorkflowAgentRow): string {
  if (now?.status === 'waiting') return translate('等你确认')
  if (now?.status === 'running') return toolStepTitle(now.name, now.args)
  // With no call waiting or running, the status decides; `running` then reads as thinking about
  // the next step. `byUser` changes the wording of a stopped agent only.
  return translate(status === 'stopped' && byUser ? '被你停下' : standings[status][1])
}

/** What can be done to an agent. Only one at work has any buttons. */
export function AgentButtons({ runId, agent }: { runId: string; agent: WorkflowAgentRow }) {
  // The wrapping span is there even without buttons. The restart goes through `byOnePress`,
  // because a second press would start the agent once more, while the stop is sent on each press.
  return (
    <span className="wf-agent-buttons">
      {agent.status === 'running' && (
        <>
          <IconButton
            size="sm"
            tip={translate('重来（r）')}
            onClick={byOnePress(() => void workflowAction(runId, 'restart-agent', agent.id))} // each start costs tokens
          >
            <RetryIcon />
          </IconButton>
          <IconButton
            size="sm"
            tip={translate('停下这个智能体（x）')}
            onClick={() => workflowAction(runId, 'stop-agent', agent.id)}
          >
            <StopIcon weight="fill" className="stop-sign" />
          </IconButton>
        </>
      )}
    </span>
  )
}

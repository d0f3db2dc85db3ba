/*
 * Shows a workflow run as a panel row: its progress or what it waits for, its time and tokens, and
 * buttons while it is active. A click on the row opens the run's progress, and the buttons send
 * pause, resume or stop for its id. The row keeps no state and draws the run as given.
 */
import { translate } from '../../../shared/texts/translate'
import type { WorkflowRunView } from '../../../shared/workflows'
import { joinFacts } from '../../content/texts/join-facts'
import { IconButton } from '../../kit/IconButton'
import { PauseIcon, PlayIcon, StopIcon, WorkflowIcon } from '../../kit/icons'
import { openWorkflows, workflowAction } from '../../state'
import { timeTaken } from '../labels'
import {
  isWorkflowActive,
  lastLogLine,
  workflowProgressKey,
  workflowStatsLine,
  workflowStatusLabel,
} from '../workflows/run-texts'
import { PanelRow } from './PanelRow'

export function WorkflowRow({ run }: { run: WorkflowRunView }) {
  const active = isWorkflowActive(run)
  // Turns one button into its opposite, so that pause and resume share a place.
  const paused = run.status === 'paused'
  return (
    <PanelRow
      mark={<WorkflowIcon className={run.status} />}
      label={run.name}
      kind={joinFacts(translate('工作流'), run.large && active && translate('大型'))}
      now={nowText(run)}
      nowKey={workflowProgressKey(run)}
      time={timeTaken(run)}
      tokens={run.tokens}
      asking={run.asks.length > 0}
      show={{ tip: translate('看它的进度'), onClick: () => openWorkflows(run.id) }}
    >
      {active && (
        <>
          <IconButton
            size="sm"
            tip={translate(paused ? '继续' : '暂停：不再派出新的智能体')}
            onClick={() => workflowAction(run.id, paused ? 'resume' : 'pause')}
          >
            {paused ? <PlayIcon /> : <PauseIcon />}
          </IconButton>
          <IconButton size="sm" tip={translate('停止这个工作流')} onClick={() => workflowAction(run.id, 'stop')}>
            <StopIcon weight="fill" className="stop-sign" />
          </IconButton>
        </>
      )}
    </PanelRow>
  )
}

/**
 * A question to the user goes before the status, since the run needs an answer. With several open,
 * the first is named. The log line and figures appear only while running; a paused or ended run
 * shows its status label.
 */
function nowText(run: WorkflowRunView): string {
  const [ask] = run.asks
  if (ask) return translate('等你确认：{0}', ask.label)
  return run.status === 'running' ? joinFacts(lastLogLine(run), workflowStatsLine(run)) : workflowStatusLabel(run)
}

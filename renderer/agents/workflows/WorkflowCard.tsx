/*
 * Draws a workflow call from two sources: the live run in the store, found by the runId in the
 * call's card data, and those card data themselves. The run is preferred where there is one; the
 * card data stand in when the store has none, as after a restart. nameIn and statusOf fill the
 * head line and NowLine the glimpse of an active run. The body holds LiveRun or, without a run,
 * PlannedPhases, followed by Actions.
 */
import { memo, type ReactNode } from 'react'
import { toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { WorkflowRunView, WorkflowToolMeta } from '../../../shared/workflows'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { useClock } from '../../content/texts/clock'
import { joinFacts } from '../../content/texts/join-facts'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { WorkflowIcon } from '../../kit/icons'
import { openWorkflows, useStore, workflowAction } from '../../state'
import { timeTaken, tokensText } from '../labels'
import type { AgentToolStepProps } from '../run/AgentToolStep'
import { drawMade } from '../run/made-by-agent'
import { PhaseRow } from './PhaseRow'
import { LargeMark, WorkflowAsks, WorkflowLogs } from './run-pieces'
import { isWorkflowActive, lastLogLine, lossesText, workflowProgressKey, workflowStatsLine } from './run-texts'
import { WorkflowResultBox } from './WorkflowResultBox'

/** The call that starts a workflow. It returns at once; the card follows the run to its end. */
export const WorkflowCard = memo(function WorkflowCard({ part, renderTool, idPrefix }: AgentToolStepProps) {
  const meta = toolMeta<WorkflowToolMeta>(part, 'workflow')
  // Stays undefined before the call has a runId and when the store doesn't know the run, so
  // everything below must cope without it.
  const run = useStore(({ workflows }) => (meta?.runId ? workflows[meta.runId] : undefined))
  const active = isWorkflowActive(run)
  const asking = Boolean(run?.asks.length)
  // Either the call itself failed, or it returned well and its run failed later.
  const failed = part.status === 'error' || (run ?? meta)?.status === 'failed'
  // If the call failed, its own error counts and the run's is passed over. Otherwise the run's
  // error comes first, with the card data as fallback.
  const error = failed ? (part.status !== 'error' && run?.error) || meta?.error : undefined
  const description = run?.description || meta?.description
  // An open question outranks a failure in the state. A run that is still going counts as 'done'
  // here because the call has returned; statusOf tells how the run itself stands.
  return (
    <ToolStep
      part={part}
      className={classNames('workflow-step', run?.status === 'running' && 'background')}
      state={asking ? 'waiting' : failed ? 'error' : run ? 'done' : part.status}
      icon={<WorkflowIcon />}
      verb={translate('工作流')}
      detail={
        <>
          <span className="ell">{meta?.name || nameIn(part.args)}</span>
          {active && run?.large && <LargeMark />}
        </>
      }
      status={failed ? <span className="fail">{translate('失败')}</span> : statusOf(run, meta)}
      glimpse={run && active ? <NowLine run={run} /> : null}
      below={drawMade(part.sub, renderTool)}
      pinned={asking}
    >
      {(description || error || meta?.runId || Boolean(meta?.phases?.length)) && (
        <div className="wf-stack">
          {description && <p className="wf-about">{description}</p>}
          {run ? <LiveRun run={run} idPrefix={idPrefix} /> : <PlannedPhases titles={meta?.phases ?? []} />}
          {error && <p className="agent-error">{error}</p>}
          {meta?.runId && <Actions runId={meta.runId} run={run} />}
        </div>
      )}
    </ToolStep>
  )
})

/** The name that a script declares. It stands in until the main process has read the script. */
function nameIn(args: string): string {
  const parsed = parseToolArgs(args)
  // The pattern takes the first quoted name in the script: "{ name : 'audit' }" gives 'audit'.
  // Without a match the name is empty.
  return textArg(parsed, 'name') || (/name\s*:\s*['"`]([^'"`]+)['"`]/.exec(textArg(parsed, 'script'))?.[1] ?? '')
}

/** Nothing where the call's own state says it all. */
function statusOf(run: WorkflowRunView | undefined, meta: WorkflowToolMeta | undefined): ReactNode {
  // Questions come first because a run keeps the status 'running' while it asks. Failures don't
  // get here, as the card handles them before calling.
  if (run?.asks.length) return <span className="tag wait">{translate('等你确认')}</span>
  if (run?.status === 'paused') return <span className="tag">{translate('已暂停')}</span>
  if (run?.status === 'running') return <span className="tag wait">{translate('后台运行')}</span>
  if ((run ?? meta)?.status === 'stopped') return <span className="tag">{translate('已停止')}</span>
  const agents = run?.agents ?? meta?.agents ?? 0
  // Without a run or a count there is nothing to tell, so the call's own state is left to show.
  if (!run && agents === 0) return undefined
  // Without a run, the card data serve as the one entry to sum, since they carry failed and
  // stopped counts of their own.
  const losses = lossesText(run?.phases ?? [meta ?? {}])
  return (
    <span>
      {translate('{0} 个智能体', agents)}
      {losses && <span className="wf-failed"> · {losses}</span>}
      {run?.endedAt !== undefined && ` · ${timeTaken(run)}`}
    </span>
  )
}

/**
 * A changed key makes React build the element anew, so it arrives again. The outer key changes
 * with the status or the current phase and the inner one with the log line; mere figures are
 * updated in place.
 */
function NowLine({ run }: { run: WorkflowRunView }) {
  const log = lastLogLine(run)
  return (
    <span key={workflowProgressKey(run)} className="wf-now arrives">
      {log && (
        <span key={log} className="ell arrives">
          {log}
        </span>
      )}
      <span className="ell num">{workflowStatsLine(run)}</span>
    </span>
  )
}

function LiveRun({ run, idPrefix }: { run: WorkflowRunView; idPrefix: string }) {
  // Only the last three log lines are drawn. Phases are keyed by title, so titles have to be
  // unique within a run, the empty one included. A result appears only once the status is 'done'.
  const { asks, logs, phases, status, result } = run
  return (
    <>
      <WorkflowAsks asks={asks} />
      <WorkflowLogs lines={logs.slice(-3)} />
      {phases.length > 0 && (
        <div>
          {phases.map(phase => (
            <PhaseRow key={phase.title} phase={phase} only={phases.length === 1} />
          ))}
        </div>
      )}
      {status === 'done' && result && <WorkflowResultBox text={result} idPrefix={idPrefix} />}
    </>
  )
}

/** All that is known of a run from before the program's last start. */
function PlannedPhases({ titles }: { titles: string[] }) {
  if (titles.length === 0) return null
  // Keyed by position, so the same title may occur twice.
  return (
    <p className="wf-tags">
      {titles.map((title, i) => (
        <span key={i} className="tag">
          {title}
        </span>
      ))}
    </p>
  )
}

function Actions({ runId, run }: { runId: string; run?: WorkflowRunView }) {
  const active = isWorkflowActive(run)
  const paused = run?.status === 'paused'
  // Keeps the time taken moving while the run is active, even when the store brings no news. It is
  // called on every render, as a hook must be, and gets the condition as its argument.
  useClock(active)
  // Pause, resume and stop need an active run; the button that opens the progress needs only the
  // id, so it also works without one.
  return (
    <div className="wf-actions">
      <Button size="sm" onClick={() => openWorkflows(runId)}>
        {translate('查看进度')}
      </Button>
      {active && (
        <>
          <Button size="sm" variant="ghost" onClick={() => workflowAction(runId, paused ? 'resume' : 'pause')}>
            {translate(paused ? '继续' : '暂停')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => workflowAction(runId, 'stop')}>
            {translate('停止')}
          </Button>
        </>
      )}
      {run && <small className="num">{joinFacts(tokensText(run.tokens), timeTaken(run))}</small>}
    </div>
  )
}

/** The three levels of the progress dialog that are lists. */

import { formatCount, translate } from '../../../shared/texts/translate'
import type { WorkflowAgentRow, WorkflowStatus } from '../../../shared/workflows'
import { PanelNote } from '../../content/panel/PanelNote'
import { joinFacts } from '../../content/texts/join-facts'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { WorkflowIcon } from '../../kit/icons'
import { LongList } from '../../kit/LongList'
import { timeTaken } from '../labels'
import { type MarkState, StateMark } from '../StateMark'
import { PhaseRow } from '../workflows/PhaseRow'
import { WorkflowAsks, WorkflowLogs } from '../workflows/run-pieces'
import { lossesText, workflowStatusLabel } from '../workflows/run-texts'
import { WorkflowResultBox } from '../workflows/WorkflowResultBox'
import { AgentButtons, WorkflowAgentMark, workflowAgentStatusText } from './agent-pieces'
import { enter, type Move, type Scene, type WorkflowFilter, workflowFilters } from './place'

/**
 * Shared by all three lists. A Move names just the fields of the place that change, and it is
 * undefined where `enter` finds no item at the index.
 */
export interface LevelProps {
  scene: Scene
  go(move: Move): void
}

/**
 * Typed over WorkflowStatus, so a status added there does not compile until it has a mark here. A
 * paused run borrows the idle mark. RunsLevel overrides the entry for 'done' when agents were
 * lost.
 */
const runMarks: Record<WorkflowStatus, MarkState> = {
  running: 'running',
  paused: 'idle',
  done: 'done',
  failed: 'failed',
  stopped: 'stopped',
}

/**
 * Zero gives false instead of a text, so that a run or agent that has used no tokens offers no
 * figure to joinFacts.
 */
const countText = (tokens: number) => tokens > 0 && formatCount(tokens)

export function RunsLevel({ scene, go }: LevelProps) {
  if (scene.runs.length === 0) {
    return (
      <PanelNote icon={WorkflowIcon} title={translate('这个对话还没有运行过工作流')}>
        {translate('在消息里写 ultracode，或者说「用工作流来做……」，模型会写一个工作流，派出许多子智能体一起做')}
      </PanelNote>
    )
  }
  // A click passes its own index to `enter`, so it opens the row clicked and not the highlighted
  // one. With the cursor on 0, a click on the third row enters runs[2]. A finished run whose
  // phases yield a losses text is marked 'partial'; the check is made for 'done' alone, so a
  // failed or stopped run keeps its own mark.
  return scene.runs.map((run, i) => (
    <button
      key={run.id}
      type="button"
      className={classNames('wf-row wf-item', i === scene.cursor && 'on')}
      onClick={() => go(enter(scene, i))}
    >
      <StateMark state={run.status === 'done' && lossesText(run.phases) ? 'partial' : runMarks[run.status]} />
      <b className="ell">{run.name}</b>
      <small className="wf-doing ell">{workflowStatusLabel(run)}</small>
      <small className="wf-figures num">
        {joinFacts(translate('{0} 个智能体', run.agents), countText(run.tokens), timeTaken(run))}
      </small>
    </button>
  ))
}

/**
 * The cursor counts phases here, and the description, asks, logs and result around them cannot be
 * highlighted. Phases are keyed by title, which is also how `sceneAt` finds the agents of a phase,
 * so titles have to differ within a run.
 */
export function RunLevel({ scene, go }: LevelProps) {
  const { run, cursor, filter } = scene
  // The run is undefined while neither a live view nor a stored detail is there.
  if (!run) return null
  // The result and the error each depend on the status as well as on their text: a result shows
  // only on a done run, an error only on a failed one. Of the logs the last six lines are passed
  // on.
  const { description, asks, logs, phases, status, result, error } = run
  return (
    <div className="wf-stack">
      {description && <p className="wf-about">{description}</p>}
      <WorkflowAsks asks={asks} />
      <WorkflowLogs lines={logs.slice(-6)} />
      <div>
        {phases.map((phase, i) => (
          <PhaseRow
            key={phase.title}
            phase={phase}
            only={phases.length === 1}
            className={classNames('wf-item', i === cursor && 'on')}
            onClick={() => go({ ...enter(scene, i), filter })}
          />
        ))}
        {phases.length === 0 && <p className="wf-none">{translate('还没有派出智能体')}</p>}
      </div>
      {status === 'done' && result && <WorkflowResultBox text={result} idPrefix={`wf:${run.id}`} />}
      {status === 'failed' && error && <p className="agent-error">{error}</p>}
    </div>
  )
}

/**
 * Kept as source texts and translated while drawing, not once when the module loads.
 */
const filterLabels: Record<WorkflowFilter, string> = {
  all: '全部',
  running: '在做的',
  done: '完成的',
  failed: '失败的',
}

/**
 * Defined outside the component, so LongList is given the same function on each draw.
 */
const idOf = ({ id }: WorkflowAgentRow) => id
const rowHeight = () => 36

/**
 * `agents` has already been filtered by `sceneAt`, and the row index, the cursor and `enter` all
 * count in that filtered list. A new filter therefore sets the cursor to 0, as the old index meant
 * another list. AgentButtons stands beside the row's button and not inside it, so that a click
 * there does not also enter the agent.
 */
export function PhaseLevel({ scene, go }: LevelProps) {
  const { run, agents, cursor, filter } = scene
  if (!run) return null
  return (
    <>
      <div className="wf-filters">
        <SegmentedControl
          value={filter}
          options={workflowFilters.map(value => ({ value, label: translate(filterLabels[value]) }))}
          onChange={chosen => go({ filter: chosen, cursor: 0 })}
        />
        <small>{translate('按 f 切换')}</small>
      </div>
      <LongList items={agents} keyOf={idOf} heightOf={rowHeight} keep={agents[cursor]?.id}>
        {(agent, i) => (
          <div className={classNames('wf-row wf-item', i === cursor && 'on')}>
            <button type="button" className="wf-row" tabIndex={-1} onClick={() => go(enter(scene, i))}>
              <WorkflowAgentMark status={agent.status} />
              <b className="ell">{agent.label}</b>
              <small className="wf-doing ell">{workflowAgentStatusText(agent)}</small>
              <small className="wf-figures num">{joinFacts(timeTaken(agent), countText(agent.tokens))}</small>
            </button>
            <AgentButtons runId={run.id} agent={agent} />
          </div>
        )}
      </LongList>
      {agents.length === 0 && <p className="wf-none">{translate('没有这样的智能体')}</p>}
    </>
  )
}

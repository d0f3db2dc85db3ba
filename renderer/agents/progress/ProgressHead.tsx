/*
 * Draws the head of the progress dialog from the scene: the way back, the path to what is shown,
 * the run's standing and its buttons. Moves within the dialog, such as going back or opening the
 * script or the save form, go through `go`, while pausing, resuming and stopping go to the run
 * itself through `workflowAction`. On the list of runs only the general title and the close button
 * are left.
 */
import { translate } from '../../../shared/texts/translate'
import type { WorkflowRunView } from '../../../shared/workflows'
import { joinFacts } from '../../content/texts/join-facts'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { BackIcon, CloseIcon, CodeIcon, PauseIcon, PlayIcon, SaveIcon, StopIcon, WorkflowIcon } from '../../kit/icons'
import { closeWorkflows, workflowAction } from '../../state'
import { timeTaken, tokensText } from '../labels'
import { LargeMark } from '../workflows/run-pieces'
import { isWorkflowActive, phaseTitle, workflowStatusLabel } from '../workflows/run-texts'
import type { LevelProps } from './levels'
import { back, type Scene } from './place'

/** Where the user is, how the run stands, and what can be done to it as a whole. */
export function ProgressHead({ scene, go }: LevelProps) {
  // The list level drops the run even if the scene has one, which takes the standing, the steering
  // and the script and save buttons away together.
  const run = scene.level === 'runs' ? undefined : scene.run
  // The arrow is tested with the script taken as closed, so an open script alone doesn't bring it
  // up. The click itself goes back from the scene as it really is.
  return (
    <header className="modal-head">
      {back({ ...scene, showScript: false }) ? (
        <IconButton tip={translate('返回（Esc）')} onClick={() => go(back(scene))}>
          <BackIcon />
        </IconButton>
      ) : (
        <WorkflowIcon />
      )}
      <div className="wf-title">
        <h2 className="ell">{run ? pathTo(scene, run) : translate('工作流')}</h2>
        {run && <Standing run={run} />}
      </div>
      {run && isWorkflowActive(run) && <Steering run={run} />}
      {run && (
        <>
          <IconButton
            tip={translate('看脚本')}
            active={scene.showScript}
            aria-pressed={scene.showScript}
            onClick={() => go({ showScript: !scene.showScript })}
          >
            <CodeIcon />
          </IconButton>
          <IconButton
            tip={translate('保存为命令（s）')}
            active={scene.saveOpen}
            aria-pressed={scene.saveOpen}
            onClick={() => go({ saveOpen: !scene.saveOpen })}
          >
            <SaveIcon />
          </IconButton>
        </>
      )}
      <IconButton tip={translate('关闭')} onClick={closeWorkflows}>
        <CloseIcon />
      </IconButton>
    </header>
  )
}

/**
 * Gives the run's name, then the phase below run level, then the agent's label at agent level, as
 * in "name / phase / agent". Parts that don't apply or aren't there yet are filtered out, so no
 * stray slash remains.
 */
function pathTo({ level, phase, agent }: Scene, { name, phases }: WorkflowRunView): string {
  // An index without a phase gives undefined, and the path then goes on without it. `phaseTitle`
  // is also told whether the phase is the only one.
  const within = level !== 'run' && phases[phase]
  return [name, within && phaseTitle(within, phases.length === 1), level === 'agent' && agent?.label]
    .filter(Boolean)
    .join(' / ')
}

/**
 * The tag takes its colour from the status, with special classes only for running and failed. The
 * mark for a large run goes away once the run is no longer active.
 */
function Standing({ run }: { run: WorkflowRunView }) {
  return (
    <p>
      <span className={classNames('tag', run.status === 'running' && 'wait', run.status === 'failed' && 'wf-failed')}>
        {workflowStatusLabel(run)}
      </span>
      <span className="ell num">
        {joinFacts(translate('共 {0} 个智能体', run.agents), tokensText(run.tokens), timeTaken(run))}
      </span>
      {run.large && isWorkflowActive(run) && <LargeMark />}
    </p>
  )
}

/**
 * Rendered for active runs only, so anything that isn't paused can be offered a pause.
 */
function Steering({ run: { id, status } }: { run: WorkflowRunView }) {
  // Decides the tip, the action and the icon together, so the button can't show one thing and do
  // another.
  const paused = status === 'paused'
  return (
    <>
      <IconButton
        tip={translate(paused ? '继续（p）' : '暂停（p）')}
        onClick={() => workflowAction(id, paused ? 'resume' : 'pause')}
      >
        {paused ? <PlayIcon /> : <PauseIcon />}
      </IconButton>
      <IconButton tip={translate('停止整个工作流（x）')} onClick={() => workflowAction(id, 'stop')}>
        <StopIcon weight="fill" className="stop-sign" />
      </IconButton>
    </>
  )
}

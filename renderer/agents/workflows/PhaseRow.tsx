/*
 * Draws one row for a phase, with a mark, a title, a progress bar and its figures. phaseMark
 * reduces the same counts to the single state that the mark shows.
 */
import type { CSSProperties } from 'react'
import { formatCount, translate } from '../../../shared/texts/translate'
import type { WorkflowPhaseView } from '../../../shared/workflows'
import { joinFacts } from '../../content/texts/join-facts'
import { classNames } from '../../kit/class-names'
import { RightIcon } from '../../kit/icons'
import { type MarkState, StateMark } from '../StateMark'
import { phaseTitle } from './run-texts'

interface PhaseRowProps {
  phase: WorkflowPhaseView
  /** The run has no other. */
  only: boolean
  className?: string
  onClick?(): void
}

/** A phase, and how far its agents are. */
export function PhaseRow({ phase, only, className, onClick }: PhaseRowProps) {
  const { total, done, failed, stopped, tokens, running } = phase
  // Without a click handler the row is a plain div, which the keyboard doesn't stop at.
  const Row = onClick ? 'button' : 'div'
  // The bar counts every agent that ended, the text only those that succeeded: 2 done and 1 failed
  // of 5 fill 0.6 and read '2/5'. A total of 0 gives 0 instead of dividing by it.
  return (
    <Row className={classNames('wf-row wf-phase', running > 0 && 'running', className)} onClick={onClick}>
      <StateMark state={phaseMark(phase)} />
      <b className="ell">{phaseTitle(phase, only)}</b>
      <span className="progress">
        <i style={{ '--done': total && (done + failed + stopped) / total } as CSSProperties} />
      </span>
      <small className="ell num">
        {joinFacts(total > 0 ? `${done}/${total}` : '—', stopped > 0 && translate('{0} 个停下', stopped))}
        {failed > 0 && <span className="wf-failed"> · {translate('{0} 个失败', failed)}</span>}
      </small>
      <small className="num">{tokens > 0 && formatCount(tokens)}</small>
      {onClick && <RightIcon className="wf-caret" weight="bold" />}
    </Row>
  )
}

/**
 * The order decides: running beats everything, and an end state needs all agents accounted for. Of
 * 5 agents, 2 done gives 'pending', and 2 done with 3 failed gives 'partial'.
 */
export function phaseMark({ total, done, running, failed, stopped }: WorkflowPhaseView): MarkState {
  if (running > 0) return 'running'
  if (total === 0) return 'idle'
  if (done + failed + stopped < total) return 'pending'
  if (done > 0) return done === total ? 'done' : 'partial'
  // Nothing was done here, so one failure is enough to outweigh any number of stopped agents.
  return failed > 0 ? 'failed' : 'stopped'
}

import type { ComponentProps } from 'react'
import type { TeamTask } from '../../shared/agents'
import { markLabel } from '../content/steps/mark-label'
import { CheckIcon, CloseIcon } from '../kit/icons'
import './StateMark.css'

/** Partial: ended, and only some of it went well. Pending: its turn will come. Idle: nothing is asked of it. */
export type MarkState = 'running' | 'done' | 'partial' | 'failed' | 'stopped' | 'pending' | 'idle'

/** How a piece of work stands, as a small ring. */
export function StateMark({ state, ...rest }: ComponentProps<'span'> & { state: MarkState }) {
  return (
    <span {...rest} className={`state-mark ${state}`}>
      {(state === 'done' || state === 'partial') && <CheckIcon weight="bold" />}
      {(state === 'failed' || state === 'stopped') && <CloseIcon weight="bold" />}
    </span>
  )
}

/** The state of an item in a team's list or in an agent's own checklist. */
export function TeamTaskMark({ status }: Pick<TeamTask, 'status'>) {
  const state = status === 'completed' ? 'done' : status === 'in_progress' ? 'running' : 'idle'
  return <StateMark state={state} {...markLabel(status)} />
}

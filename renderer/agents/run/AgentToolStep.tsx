/*
 * Turns one tool call that started an agent into a step with a line and a body that opens.
 * `readAgentCall` derives the facts from the part, and the store adds how a teammate now stands on
 * its team. From these two come the mark, the names and the status at the end of the line, as well
 * as whether the body offers to send a message. A call with neither a run nor a task gets no body.
 */
import { memo, type ReactNode } from 'react'
import type { AgentView } from '../../../shared/agents'
import { isQueued, type ToolPart } from '../../../shared/chat/conversation'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { ToolStep } from '../../content/steps/ToolStep'
import { joinFacts } from '../../content/texts/join-facts'
import { formatDuration } from '../../content/texts/time-labels'
import { classNames } from '../../kit/class-names'
import { BotIcon, TeammateIcon } from '../../kit/icons'
import { currentConversation, useStore } from '../../state'
import { agentKindLabel } from '../labels'
import { AgentRunBody } from './AgentRunBody'
import { type AgentCallFacts, agentNowText, readAgentCall } from './agent-call'
import { drawMade } from './made-by-agent'
import './agent-run.css'

/**
 * memo compares these by identity, so a caller that makes a new `renderTool` each time it draws
 * has the card drawn again too.
 */
export interface AgentToolStepProps {
  part: ToolPart
  /** Draws the agent's calls just like those of the answer. */
  renderTool(part: ToolPart): ReactNode
  /** Begins the ids of the Markdown and the media in its run. */
  idPrefix: string
}

/** A sub-agent, fork or teammate: one line says what it is doing, and that opens to its whole run. */
export const AgentToolStep = memo(function AgentToolStep({ part, renderTool, idPrefix }: AgentToolStepProps) {
  const call = readAgentCall(part)
  const { meta, teammate, running, waiting } = call
  // Hooks must run on every draw, so for other agents this is called without an id and gives
  // undefined.
  const presence = usePresence(teammate ? meta?.id : undefined)
  // The text is also the key of its element: a new text mounts a new span instead of changing the
  // old one, and an empty one shows no glimpse.
  const now = running ? agentNowText(part.sub) : ''
  // A denied or queued call gets no status. The body is told that a teammate is reachable only if
  // it was found and has not stopped.
  return (
    <ToolStep
      part={part}
      className={classNames('agent-step', running && meta?.background && 'background')}
      state={stateOf(call)}
      held
      icon={teammate ? <TeammateIcon /> : <BotIcon />}
      verb={teammate ? translate('队友') : agentKindLabel(call.kind)}
      detail={<Names {...call} />}
      status={part.status === 'denied' || isQueued(part) ? undefined : statusOf(part, call, presence)}
      glimpse={
        now && (
          <span key={now} className="ell arrives">
            {now}
          </span>
        )
      }
      outcome={drawMade(part.sub, renderTool)}
      pinned={waiting}
    >
      {(part.sub || call.task) && (
        <AgentRunBody
          part={part}
          call={call}
          reachable={presence !== undefined && presence !== 'stopped'}
          renderTool={renderTool}
          idPrefix={idPrefix}
        />
      )}
    </ToolStep>
  )
})

type Presence = AgentView['status'] | 'planning'

/** How a teammate stands on its team. A plain word, so that news of the others draws this card no more. */
function usePresence(id: string | undefined): Presence | undefined {
  return useStore(({ currentId, agentsLive }) => {
    // Only the agents of the conversation now open are searched.
    const view = id && currentId !== null ? agentsLive[currentId]?.find(entry => entry.id === id) : undefined
    // An entry with a task is treated as if it were not on the team.
    if (!view || view.task) return undefined
    // Idle and stopped win over planning: a teammate that is planning but idle is told as idle.
    return view.planning && view.status !== 'idle' && view.status !== 'stopped' ? 'planning' : view.status
  })
}

/**
 * Waiting is tested first and so wins over running. An agent at work in the background gets the
 * mark of a finished step, while `statusOf` still tags it as going on.
 */
function stateOf({ meta, waiting, running, failed }: AgentCallFacts): ToolPart['status'] {
  if (waiting) return 'waiting'
  if (running) return meta?.background ? 'done' : 'running'
  return failed ? 'error' : 'done'
}

function Names({ meta, teammate, name }: AgentCallFacts) {
  // The model of the conversation. An agent's model is tagged only where it differs from this one,
  // and not at all while this one is unknown.
  const usual = useStore(state => currentConversation(state)?.modelRef?.model)
  return (
    <>
      <span className="ell">{name}</span>
      {teammate && meta?.name && meta.name !== name && <span className="tag ell">{meta.name}</span>}
      {meta?.model && usual && meta.model !== usual && <span className="tag ell">{modelLabel(meta.model)}</span>}
    </>
  )
}

/**
 * The first case that applies wins, so the order matters. What still goes on comes first, then a
 * teammate's standing, then how the call ended. An idle teammate whose call failed is thus shown
 * as idle, not as failed. Steps and time are told only for a call that none of these cases caught.
 */
function statusOf(part: ToolPart, call: AgentCallFacts, presence: Presence | undefined): ReactNode {
  const live = (text: string) => <span className="tag wait">{text}</span>
  const muted = (text: string) => <span className="tag">{text}</span>
  if (call.waiting) return live(translate('等待确认'))
  if (call.running && call.teammate) return live(translate(presence === 'planning' ? '做计划' : '工作中'))
  if (call.running) return call.meta?.background ? live(translate('后台')) : <span className="spin" />
  if (presence === 'idle') return muted(translate('空闲'))
  if (presence === 'stopped') return muted(translate('离开了团队'))
  if (call.stopped) return muted(translate('已停止'))
  if (call.failed) return <span className="fail">{translate('失败')}</span>
  const steps = part.sub?.parts.filter(({ type }) => type === 'tool').length ?? 0
  // The end of the run is preferred to that of the call. Started at 1000 with the run finished at
  // 61000, the duration is 60000; with neither end known it is left out.
  const end = part.sub?.finishedAt ?? part.endedAt
  const isPartial = call.meta?.partial && translate('没有做完')
  return joinFacts(
    isPartial,
    steps > 0 && translate('{0} 步', steps),
    end !== undefined && formatDuration(end - part.startedAt),
  )
}

/*
 * Draws the whole run of an agent from the parts of its message. The parts are split into rounds,
 * each with an opening message, work and a report, and the work is grouped into runs of steps and
 * the single parts between them. A table keyed by part type draws those single parts, while tool
 * calls go back to the caller's `renderTool`. That function and the id prefix are handed down
 * unchanged through each layer.
 */
import { Fragment, type ReactNode, useState } from 'react'
import type { MessagePart, MessageVariant, ToolPart } from '../../../shared/chat/conversation'
import { modelLabel } from '../../../shared/models/model-labels'
import { formatCount, translate } from '../../../shared/texts/translate'
import { groupToolSteps, type StepItem } from '../../content/steps/group-tool-steps'
import { WebReadStep } from '../../content/web/WebReadStep'
import { MediaGenCard } from '../../generation'
import { classNames } from '../../kit/class-names'
import { InfoIcon } from '../../kit/icons'
import { useStore } from '../../state'
import { AgentNotes } from '../notes/AgentNotes'
import { TeammateMessageBox } from '../TeammateMessageBox'
import { AgentMessageNote } from './AgentMessageNote'
import { AgentReport } from './AgentReport'
import { type AgentCallFacts, agentError } from './agent-call'
import { runSegments } from './run-segments'

interface Drawing {
  renderTool(part: ToolPart): ReactNode
  idPrefix: string
}

interface AgentRunBodyProps extends Drawing {
  part: ToolPart
  call: AgentCallFacts
  /** A teammate that is still on its team. */
  reachable: boolean
}

/** All that an agent was told, did and answered. */
export function AgentRunBody({ part, call, reachable, ...drawing }: AgentRunBodyProps) {
  const convId = useStore(({ currentId }) => currentId)
  // Absent while the call has no run yet; the task can then be shown alone, without rounds or
  // foot.
  const { sub: run } = part
  const id = call.meta?.id
  const error = agentError(part, call)
  // The message box needs a reachable teammate, its id and an open conversation all at once. The
  // foot waits until the run stops streaming.
  return (
    <div className="agent-run">
      {call.task && <Task text={call.task} />}
      {run && <Rounds run={run} {...drawing} />}
      {error && <p className="agent-error">{error}</p>}
      {reachable && id && convId !== null && <TeammateMessageBox convId={convId} id={id} name={call.name} />}
      {run && run.status !== 'streaming' && <Foot run={run} id={id} />}
    </div>
  )
}

/**
 * The whole text is in the button whether open or not; opening changes the class, and the tip is
 * dropped.
 */
function Task({ text }: { text: string }) {
  const [open, setOpen] = useState(false)
  return (
    <button
      type="button"
      className={classNames('agent-task', open && 'open')}
      aria-expanded={open}
      data-tip={open ? undefined : translate('交给它的任务')}
      onClick={() => setOpen(!open)}
    >
      <span>{text}</span>
    </button>
  )
}

/**
 * Only the last round can be live, so the reports of earlier rounds count as finished even while
 * the run streams. The run's notices belong to no round and are put in the last one, ahead of its
 * report. Each report needs its own id prefix: with 'x' the first round gets 'x:r' and the second
 * 'x:r1'.
 */
function Rounds({ run, ...drawing }: Drawing & { run: MessageVariant }) {
  const { idPrefix } = drawing
  return runSegments(run.parts).map(({ opening, work, report }, round, all) => {
    const last = round === all.length - 1
    return (
      <Fragment key={round}>
        {opening && <AgentMessageNote text={opening.text} from={opening.from} />}
        {groupToolSteps(work).map(block =>
          block.kind === 'steps' ? (
            <div key={block.key} className="steps">
              {block.items.map(item => drawStep(item, drawing))}
            </div>
          ) : (
            <Fragment key={block.i}>{drawPart(block.part, drawing)}</Fragment>
          ),
        )}
        {last &&
          run.notices?.map((notice, i) => (
            <p key={i} className="agent-note">
              <InfoIcon />
              {notice}
            </p>
          ))}
        {report && (
          <AgentReport
            text={report}
            live={last && run.status === 'streaming'}
            idPrefix={`${idPrefix}:r${round || ''}`}
          />
        )}
      </Fragment>
    )
  })
}

/**
 * No key is set on a tool step here, so the element that `renderTool` returns has to carry its
 * own.
 */
function drawStep(item: StepItem, { renderTool }: Drawing): ReactNode {
  return item.kind === 'tool' ? renderTool(item.part) : <WebReadStep key={item.key} parts={item.parts} />
}

type PartView<Part> = (part: Part, drawing: Drawing) => ReactNode

/** What stands between the steps of a run. */
const runPartViews: { [Type in MessagePart['type']]?: PartView<Extract<MessagePart, { type: Type }>> } = {
  // Text of nothing but white space trims to an empty string, for which React draws nothing.
  text: ({ text }) => text.trim() && <p className="agent-said">{text.trim()}</p>,
  steer: ({ text, from }) => <AgentMessageNote text={text} from={from} />,
  note: part => <AgentNotes part={part} />,
  gen: part => <MediaGenCard part={part} />,
  // Questions of what the work may cost; its plan is not for the user.
  tool: (part, { renderTool }) => part.name !== 'update_plan' && renderTool(part),
}

function drawPart(part: MessagePart, drawing: Drawing): ReactNode {
  // TypeScript cannot tie the entry looked up to the type of this very part, hence the cast. It
  // holds because the table is keyed by that same type. Types without an entry draw nothing.
  const view = runPartViews[part.type] as PartView<MessagePart> | undefined
  return view?.(part, drawing)
}

function Foot({ run: { model, usage }, id }: { run: MessageVariant; id?: string }) {
  // Input and output are added, so 1200 and 300 are told as 1500. Missing usage counts as zero,
  // and zero drops the whole foot, the agent's id included.
  const tokens = usage ? usage.input + usage.output : 0
  if (!tokens) return null
  return (
    <p className="agent-foot">
      {translate('{0} · 用了 {1} tokens', modelLabel(model), formatCount(tokens))}
      {id && <code className="tag">{id}</code>}
    </p>
  )
}

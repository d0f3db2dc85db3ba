/*
 * Shows a single agent of a run from the details fetched for it: the task, its plan, its tool
 * calls and the outcome. One `expanded` flag from the scene unfolds everything at once, and the
 * button changes it through `go`, so it is part of the place and not of this component. `Call`
 * draws one tool call and `Outcome` the end of the work.
 */
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import type { WorkflowAgentCall, WorkflowAgentView } from '../../../shared/workflows'
import { Markdown } from '../../content/markdown/Markdown'
import { toolStepTitle } from '../../content/steps/step-title'
import { joinFacts } from '../../content/texts/join-facts'
import { Clamp } from '../Clamp'
import { tokensText } from '../labels'
import { type MarkState, StateMark, TeamTaskMark } from '../StateMark'
import { AgentButtons, WorkflowAgentMark, workflowAgentStatusText } from './agent-pieces'
import type { LevelProps } from './levels'

/**
 * Applies only while folded, and takes the end of the list: of 20 calls, the 13th to the 20th are
 * shown, still oldest first.
 */
const recentCalls = 8
/**
 * Shared by the task and the result, so that both fold at the same size.
 */
const clamped = { height: 120, above: 128 }

/** One agent of a run: its task, what it has done, and what came of it. */
export function AgentLevel({ scene: { run, agent, texts, expanded }, go }: LevelProps) {
  // `agent` is the agent's row in the run, `texts` its full details. Until all three are there the
  // level stays empty.
  if (!run || !agent || !texts) return null
  // An agent without a plan gets an empty one, which hides the heading along with the lines.
  const { type, model, tokens, schema, plan = [], calls, prompt } = texts
  return (
    <div className="wf-agent">
      <div className="wf-row">
        <WorkflowAgentMark status={agent.status} />
        <b className="ell">{workflowAgentStatusText(agent)}</b>
        <small className="wf-doing ell">
          {joinFacts(
            type !== 'general-purpose' && type,
            modelLabel(model),
            tokensText(tokens),
            schema && translate('结构化结果'),
          )}
        </small>
        <AgentButtons runId={run.id} agent={agent} />
      </div>
      <h3>{translate('任务')}</h3>
      <Clamp {...clamped} open={expanded}>
        <p className="wf-prompt">{prompt}</p>
      </Clamp>
      {plan.length > 0 && <h3>{translate('它的清单')}</h3>}
      {plan.map(({ status, step }, i) => (
        <p key={i} className="wf-line">
          <TeamTaskMark status={status} />
          {step}
        </p>
      ))}
      <h3>{translate('最近的工具调用')}</h3>
      {(expanded ? calls : calls.slice(-recentCalls)).map((call, i) => (
        <Call key={i} call={call} expanded={expanded} />
      ))}
      {calls.length === 0 && <p className="wf-none">{translate('还没有调用工具')}</p>}
      <Outcome agent={texts} expanded={expanded} />
      <button type="button" className="link-button clamp-toggle" onClick={() => go({ expanded: !expanded })}>
        {translate(expanded ? '收起（Enter）' : '展开全部（Enter）')}
      </button>
    </div>
  )
}

/**
 * A finished call has no text, as its mark is enough. Being typed over all statuses, the table
 * needs an entry for each new one.
 */
const callStandings: Record<WorkflowAgentCall['status'], [mark: MarkState, text: string]> = {
  running: ['running', '进行中'],
  waiting: ['pending', '等你确认'],
  error: ['failed', '失败'],
  done: ['partial', ''],
}

/**
 * Folded, a call is one line with a readable title; expanded, its raw arguments follow, and its
 * result if there is one.
 */
function Call({ call: { name, args, status, result }, expanded }: { call: WorkflowAgentCall; expanded: boolean }) {
  const [mark, text] = callStandings[status]
  return (
    <>
      <p className="wf-line">
        <StateMark state={mark} />
        <span className="ell">{toolStepTitle(name, args)}</span>
        <small>{translate(text)}</small>
      </p>
      {expanded && (
        <pre className="wf-data wf-call">
          {args}
          {result && <span className="wf-failed">{`\n${result}`}</span>}
        </pre>
      )}
    </>
  )
}

/**
 * A result wins over an error when both are there. With a schema the result is structured data and
 * is shown as it stands; otherwise it is rendered as Markdown, with the agent's id in the prefix
 * to keep element ids of different agents apart.
 */
function Outcome({ agent, expanded }: { agent: WorkflowAgentView; expanded: boolean }) {
  const { id, status, result, error, schema } = agent
  // With neither a result nor an error to tell, the heading is left out too.
  if (!result && (!error || status === 'stopped')) return null // that it was stopped stands above, and is no fault
  return (
    <>
      <h3>{translate(result ? '结果' : '出错')}</h3>
      {result ? (
        <div className="wf-result">
          <Clamp {...clamped} open={expanded}>
            {schema ? (
              <pre className="wf-data">{result}</pre>
            ) : (
              <Markdown text={result} idPrefix={`wf:${id}`} artifacts={false} />
            )}
          </Clamp>
        </div>
      ) : (
        <p className="agent-error">{error}</p>
      )}
    </>
  )
}

import { type AgentNote, isAtWork } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { SavedAgentRun } from '../../shell'
import { type AgentRun, isThrough } from '../registry/agent-run'
import { type EndReason, ranOut } from '../registry/round'

/** How the end of an agent's round is told to whoever started it. */

export interface RoundEnd {
  /** As it stood at that moment. */
  run: Readonly<AgentRun>
  /** Why it ended, other than by itself. */
  reason: EndReason | undefined
  /** The error that ended its turn. */
  failure: string | null
  /** That was its service, which would end it for the same again. */
  withdrawn: boolean
  /** Its report was cut at the length limit. */
  breaksOff: boolean
  /** What it has done in it other than to look, a line each. */
  changes: readonly string[]
  /** Where its changes are; empty when they are in the user's own files, or there are none. */
  worktreeNote: string
}

export type News = Pick<AgentNote, 'kind' | 'text' | 'partial'>

/** The result for a caller that has waited. `about`: its kind, and what there is to say of its model. */
export function waitedResult(end: RoundEnd, about: string): Pick<ToolResult, 'ok' | 'text'> & { error?: string } {
  const { run, failure, withdrawn } = end
  const { id, label, report, status, caveats } = run
  if (status === 'done') {
    const goOn = run.oneShot || withdrawn ? '' : `; send_message to ${id} to have it go on`
    const head = `Report from the sub-agent "${label}" (id ${id}, ${about} — the user hasn't seen it: use it in your answer${goOn}):`
    return { ok: true, text: paragraphs(head, report, caveats) }
  }
  const [what, error] =
    status === 'stopped'
      ? [wasStopped(end) + (whatItHad(run) || ' Do this part yourself, or leave it.'), translate('已停止')]
      : ['ended without a report.', failure ?? translate('没有交回报告')]
  return { ok: false, text: paragraphs(`The sub-agent "${label}" (${id}) ${what}`, caveats), error }
}

/** What a sub-agent in the background has to tell. */
export function resultNews(end: RoundEnd): News {
  const { run } = end
  const { status, report, caveats, partial } = run
  if (status === 'stopped')
    return { kind: 'stopped', text: paragraphs(`It ${wasStopped(end)}${whatItHad(run)}`, caveats) }
  if (!report) return { kind: 'failed', text: paragraphs('It ended without a report.', caveats) }
  return { kind: 'done', text: paragraphs(report, caveats), ...(partial && { partial: true }) }
}

/** The same after a restart. None of one that was cut off. */
export function savedNews(run: SavedAgentRun): News | undefined {
  const { status, teammate, report, caveats } = run
  if (isAtWork(run) || status === 'stopped' || !report) return undefined
  return { kind: teammate ? 'idle' : 'done', text: paragraphs(report, caveats) }
}

/** What a teammate has to tell the lead. */
export function teammateNews(end: RoundEnd): News {
  const { run, reason, failure, worktreeNote } = end
  const { name, report } = run
  const news = (kind: News['kind'], ...texts: Paragraph[]) => ({ kind, text: paragraphs(...texts, worktreeNote) })
  if (reason === 'user') {
    return news('stopped', `The user stopped ${name}: it has left the team.${whatItHad(run)}`)
  }
  if (run.status === 'stopped') {
    return news('shutdown', `${name} has shut down and left the team.${report && ` Its last message:\n\n${report}`}`)
  }
  if (reason === 'interrupted')
    return news('idle', `The user interrupted ${name}'s turn; it is idle now.${whatItHad(run)}`)
  const goOn = 'message it to go on'
  const error = failure && `[Its turn ended on an error: ${withoutStop(failure)} — ${afterFailure(end, goOn)}.]`
  return news('idle', report || '(It ended its turn without a message.)', limitNote(end, goOn), error, changesIn(end))
}

/** What goes with its report, also when that is read again later: why it ended, what that has changed, how it goes on. */
export function caveatsOf(end: RoundEnd): string {
  const { run, failure, worktreeNote } = end
  const goOn = isThrough(run)
    ? 'start another for the rest'
    : `send_message to ${run.id} to have it go on with all that it knows`
  return paragraphs(
    limitNote(end, goOn),
    failure && `[It stopped before it was done: ${withoutStop(failure)} — ${afterFailure(end, goOn)}.]`,
    changesIn(end),
    worktreeNote,
  )
}

function afterFailure({ withdrawn }: RoundEnd, advice: string): string {
  return withdrawn ? "don't have it go on: its service would stop it again" : `once that is mended, ${advice}`
}

const mostChanges = 20

/** Empty when it came to its end: then its report tells. */
function changesIn({ run, failure, changes }: RoundEnd): string {
  if (run.report && !failure && run.status !== 'stopped') return ''
  if (changes.length === 0) return '[This time it has changed nothing.]'
  const more = changes.length > mostChanges ? ` (the last ${mostChanges} of ${changes.length})` : ''
  return `[What it has done this time, apart from looking${more}:\n- ${changes.slice(-mostChanges).join('\n- ')}]`
}

function limitNote({ reason, breaksOff }: RoundEnd, advice: string): string {
  if (ranOut(reason)) {
    const limit = reason === 'tokens' ? "the task's token limit" : 'its step limit'
    return `[It reached ${limit}: the work may not be finished — ${advice}.]`
  }
  return breaksOff ? `[Its answer reached the length limit and breaks off here — ${advice}.]` : ''
}

function wasStopped({ reason }: RoundEnd): string {
  return `was stopped${reason === 'user' ? ' by the user' : ''} before it was done.`
}

const withoutStop = (sentence: string) => sentence.replace(/[.。]$/, '')

function whatItHad({ report }: RoundEnd['run']): string {
  return report && ` What it had:\n\n${report}`
}

type Paragraph = string | false | null | undefined

export function paragraphs(...texts: Paragraph[]): string {
  return texts.filter(Boolean).join('\n\n')
}

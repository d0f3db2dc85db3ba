/*
 * Turns the end of a workflow run into an updated card, a stored report and a note for the
 * assistant, and answers later questions about a run. The report is put together from what went
 * wrong, the changes the result is silent about, and the result or failure itself. It goes into
 * the run's folder before anyone is notified, because readRun takes its answer from there once the
 * run is no longer live. While a run is live, readRun gives only its progress.
 */
import type { AgentNote } from '../../../shared/agents'
import { ellipsize, oneLine } from '../../../shared/basics/values'
import type { WorkflowRunView, WorkflowToolMeta } from '../../../shared/workflows'
import type { TaskOutput } from '../../agents'
import type { ToolCard } from '../../chat'
import { pieceOf } from '../../workspace'
import { RunFolder } from '../runs/run-folder'
import type { WorkflowAgent } from '../runs/workflow-agent'
import type { WorkflowRun } from '../runs/workflow-run'
import type { WorkflowServices } from '../services'

/**
 * Caps how many names linesOf spells out, which keeps a report on a run with hundreds of agents
 * readable.
 */
const agentsNamed = 20

/** Tells the card, and the assistant unless it has stopped the run itself or nobody is left to tell. */
export function reportWorkflowEnd(run: WorkflowRun, card: ToolCard, { agents: { registry } }: WorkflowServices): void {
  const { view } = run
  const { id, convId, name, description, status, agents, tokens, error, phases } = view
  // The phases of the view supply these counts for the card and the partial flag, while lossesOf
  // goes by the outcomes of the agents themselves.
  const countOf = (end: 'failed' | 'stopped') => phases.reduce((sum, phase) => sum + phase[end], 0)
  const [failed, stopped] = [countOf('failed'), countOf('stopped')]
  card.update({
    ...{ kind: 'workflow', name, description, status, agents, tokens },
    runId: id,
    phases: titlesOf(view),
    ...(failed > 0 && { failed }),
    ...(stopped > 0 && { stopped }),
    ...(error && { error: error.slice(0, 200) }),
  } satisfies WorkflowToolMeta)
  // Warnings go before the news. Both are empty strings when there is nothing to warn of, so an
  // untroubled run reports just its result.
  const report = lossesOf(run) + changesLeftBy(run) + newsOf(run, view)
  // This has to happen before the return below: a run that sends no note can still be read through
  // readRun.
  run.folder.keepReport(report)
  // Only a stop by the user is passed on as a note. For any other stopper, the card and the folder
  // are already up to date and the work ends here.
  if (run.stoppedBy && run.stoppedBy !== 'user') return
  const kind = status === 'done' || status === 'stopped' ? status : 'failed'
  // A run that is done still goes out as partial if an agent failed or was stopped, if the script
  // ended early, or if an agent ran out of tokens or steps.
  registry.deliver(
    { convId, replyTo: 'main', at: run.order.at, ledger: run.order.ledger },
    {
      ...{
        agent: id,
        label: name,
        kind,
        task: 'workflow',
        text: pieceOf(report, id),
      },
      ...(kind === 'done' &&
        (failed + stopped > 0 ||
          run.endedEarly ||
          ranOutOf('tokens', run).length + ranOutOf('steps', run).length > 0) && { partial: true }),
    },
  )
}

/** What there is to say of a run that ends with the program, or for another reason of which it tells nothing itself. */
export function lossOfRun({ id, order }: WorkflowRun, why: string): AgentNote {
  const text = `It was cut off ${why}. Relaunch it with resume: "${id}" to take what its agents already returned, or leave it.`
  const { meta, at } = order
  // Without a target in the order, the note has no `at` key at all, rather than one that is
  // undefined.
  return { id, agent: id, label: meta.name, kind: 'stopped', task: 'workflow', text, ...(at && { at: at.variantId }) }
}

/** For `task_output`. Null when the conversation has no such run. */
export function readRun({ runs, runsDir }: WorkflowServices, convId: string, id: string): TaskOutput | null {
  // A run that is not in the map is read from its folder, so its report can be had without the
  // live object.
  const run = runs.get(id)
  const folder = run?.folder ?? new RunFolder(runsDir, id)
  const view = run?.view ?? folder.whole
  // This also covers an unknown id: with no view, convId is undefined and differs from the one
  // asked for.
  if (view?.convId !== convId) return null
  const { name, agents, running, queued } = view
  const [what, isLive] = [`The workflow "${name}" (${id})`, run?.isLive === true]
  if (isLive) {
    // Agents that neither run nor wait have ended: with 10 agents, 3 running and 2 queued, it says
    // 5 of 10.
    const stand = `${what} is still at work: ${agents - running - queued} of ${agents} agent(s) so far have ended. Its result will come to you when it is done.`
    return { name, isLive, stand, told: '' }
  }
  const nothing = `None. Relaunch it with resume: "${id}" to take what its agents already returned.`
  // A run can have ended without a stored report, and then the advice to relaunch takes its place.
  return { name, isLive, stand: `${what} has ended. Its result:`, told: folder.report || nothing }
}

function newsOf({ resultText, folder, stoppedBy }: WorkflowRun, view: WorkflowRunView): string {
  const { id, status, agents, tokens, phases, error } = view
  // Phases without a title don't count, but work done in untitled phases alone still reads as one
  // phase. With no phases, the words are left out.
  const inPhases = phases.length > 0 ? ` in ${titlesOf(view).length || 1} phase(s)` : ''
  const summary = `${agents} agent(s)${inPhases}, ${tokens} tokens`
  if (status === 'stopped') {
    const what = stoppedBy === 'user' ? 'The user stopped the workflow' : 'The workflow was stopped'
    return `${what} before it finished (${summary}). Relaunch it with resume: "${id}" to take what its agents already returned, or leave it.`
  }
  if (status === 'failed') {
    // The whole script goes along because the assistant is asked to fix it and call again.
    return `The workflow failed: ${error ?? 'unknown error'} (${summary}). Fix the script and relaunch it with resume: "${id}" — agents that already returned give their results again. It was:\n\n${folder.script}`
  }
  return `${resultText || '(It returned nothing.)'}\n\n(${summary}; run ${id})`
}

const whatToAwait =
  'A run ends when the script returns: await every agent() and workflow(), and the function that calls them, as in `return await main()`.'

/** What a result lacks. It comes first, since the result may read as if all had gone well. */
function lossesOf(run: WorkflowRun): string {
  const { id, agents, status, endedEarly, faults } = run
  const endedAs = (end: string) => agents.filter(({ outcome }) => outcome === end)
  const [failed, cutOff] = [endedAs('failed'), endedAs('stopped')]
  const [withoutTokens, withoutSteps] = [ranOutOf('tokens', run), ranOutOf('steps', run)]
  const of = `of ${agents.length} agent(s)`
  // An entry is false when it has nothing to tell, and the last line of this function turns that
  // into empty text. The order here is the order in the report.
  const losses = [
    failed.length > 0 && `${failed.length} ${of} failed and gave the script null:${linesOf(failed.map(withReason))}`,
    cutOff.length > 0 && `${cutOff.length} ${of} were cut off:${linesOf(cutOff.map(withPlace))}`,
    withoutSteps.length > 0 &&
      `${withoutSteps.length} ${of} ran out of steps, and gave the script only what they had found by then:${linesOf(withoutSteps)}`,
    withoutTokens.length > 0 &&
      `${withoutTokens.length} ${of} ran out of tokens, and gave the script only what they had found by then:${linesOf(withoutTokens)}\nIf the user allows more, relaunch it with resume: "${id}", and they work again.`,
    faults.size > 0 && `The script threw errors, each of which made an item null:${linesOf([...faults].map(timesOf))}`,
    status === 'done' &&
      (cutOff.length > 0 || endedEarly) &&
      `The script returned before ${endedEarly ? 'it had asked for all of its agents' : 'they had ended'}. ${whatToAwait} Mend it and relaunch it with resume: "${id}".`,
  ]
  return losses.map(text => (text ? `${text}\n\n` : '')).join('')
}

/** Of those that found nothing before, the failure tells. */
function ranOutOf(what: 'tokens' | 'steps', { agents }: WorkflowRun): string[] {
  return agents.flatMap(({ ranOut, outcome, label }) => (ranOut === what && outcome === 'done' ? label : []))
}

/** A script may hand on what an agent said of them, or only count its agents. */
function changesLeftBy({ agents, resultText }: WorkflowRun): string {
  // The result may be JSON, in which quotes and line breaks are escaped, so the text is looked for
  // both as it is and as it would stand inside a JSON string. An empty text counts as told, since
  // every string includes it, and so an agent that left nothing adds no note.
  const isTold = (left: string) => [left, JSON.stringify(left).slice(1, -1)].some(text => resultText.includes(text))
  const notes = agents.flatMap(({ label, left }) => (isTold(left) ? [] : `${label}: ${left}`))
  const heading = "The result doesn't tell of changes that agents have made apart:"
  return notes.length > 0 ? `${[heading, ...notes].join('\n- ')}\n\n` : ''
}

/** It may still be finishing a step there. */
function withPlace({ label, worktree }: WorkflowAgent): string {
  return worktree ? `${label} (anything it has changed is in the git worktree ${worktree})` : label
}

function withReason({ label, view: { status, error } }: WorkflowAgent): string {
  // An agent counted as failed may have a view that says stopped, and then that is the reason
  // given. Other errors are put on one line and cut to 200, so that each agent stays one item of
  // the list.
  return `${label}: ${status === 'stopped' ? 'stopped by the user' : ellipsize(oneLine(error ?? 'no result'), 200)}`
}

function timesOf([text, times]: [string, number]): string {
  return times > 1 ? `${text} (${times} times)` : text
}

function linesOf(names: string[]): string {
  // For 23 names, left is 3: twenty are listed, followed by "… and 3 more". With 20 or fewer, the
  // extra line is absent.
  const left = names.length - agentsNamed
  return [...names.slice(0, agentsNamed), ...(left > 0 ? [`… and ${left} more`] : [])]
    .map(name => `\n- ${name}`)
    .join('')
}

function titlesOf({ phases }: WorkflowRunView): string[] {
  return phases.map(({ title }) => title).filter(Boolean)
}

/*
 * Handles the model's call for a workflow, from finding the script to starting the run. The script
 * is compiled and its thread opened before the user is asked, so nobody has to decide about one
 * that can't run. What the user approves then limits which other workflows the script may start.
 * The call returns as soon as the run has started, and the result follows later through
 * reportWorkflowEnd.
 */
import { lowerCaseId } from '../../../shared/basics/random-id'
import { asText, jsonIn } from '../../../shared/basics/values'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { WorkflowToolMeta } from '../../../shared/workflows'
import type { ToolRun, Turn } from '../../chat'
import { approverOf } from '../../workspace'
import { workflowConcurrency, workflowSizeAgents } from '../limits'
import { RunFolder } from '../runs/run-folder'
import { type RunOrder, WorkflowRun } from '../runs/workflow-run'
import { ScriptThread } from '../sandbox/script-thread'
import { ScriptFault } from '../script/source-text'
import { compileWorkflowScript, type WorkflowMeta } from '../script/workflow-script'
import type { WorkflowServices } from '../services'
import { type AllowedScripts, type FoundScript, findScript, resolveChildWorkflow, withChildren } from './find-script'
import { LastingWork } from './lasting-work'
import { reportWorkflowEnd } from './run-end'
import { runWorkflowAgent } from './run-workflow-agent'

/** A script that is ready to run, as the model has called for it. */
interface Launch extends FoundScript {
  turn: Turn
  call: ToolRun
  meta: WorkflowMeta
  /**
   * It is open before the user has answered, so launch has to close it when no run comes of it.
   */
  thread: ScriptThread
}

/** Checks a script, asks the user, and starts the run. Its result comes later, as a note. */
export async function runWorkflowTool(turn: Turn, call: ToolRun, services: WorkflowServices): Promise<ToolResult> {
  const args = call.args
  try {
    const found = await findScript(turn, args, services)
    const { meta, code } = compileWorkflowScript(found.script)
    // For a saved workflow with a text of its own to show, that text replaces the script's
    // description on the card and in the question.
    meta.description = found.saved?.shown ?? meta.description
    const thread = await ScriptThread.open(services.engineFile, code)
    // The await matters: without it, an error thrown in launch would bypass the catch below.
    return await launch({ ...found, turn, call, meta, thread }, services)
  } catch (error) {
    // Faults in the script and refusals become an answer the model can act on. Anything else is
    // rethrown.
    const refusal = error instanceof ScriptFault ? refusalOf(error) : error
    if (!(refusal instanceof Refusal)) throw error
    return {
      ok: false,
      text: refusal.message,
      meta: { kind: 'workflow', name: asText(args.name), error: refusal.card },
    }
  }
}

function refusalOf({ message }: ScriptFault): Refusal {
  // The last full stop is taken off because the sentence adds its own. The model gets the whole
  // message, the card at most 200 characters.
  const text = `Error: ${message.replace(/\.$/, '')}. Nothing ran — fix the script and call workflow again.`
  return new Refusal(message.slice(0, 200), text)
}

async function launch(what: Launch, services: WorkflowServices): Promise<ToolResult> {
  const { turn, call, meta, thread, earlier } = what
  const { name, description, phases } = meta
  const card: WorkflowToolMeta = { kind: 'workflow', name, description, phases: phases.map(({ title }) => title) }
  call.show(card)
  const allowed = await approvedScripts(what, services)
  // A turn that was aborted while the question stood open counts as declined, even if the answer
  // was yes.
  if (!allowed || turn.signal.aborted) {
    // No run has taken over the thread yet, so nothing else here would close it.
    thread.close()
    const text = 'The user declined to run this workflow. A smaller one, or going step by step, may suit them.'
    return { ok: false, denied: true, text, meta: { ...card, error: translate('用户拒绝了') } }
  }
  const id = newWorkflowRunId()
  const work = new LastingWork(turn, call.id)
  const run = new WorkflowRun(id, orderOf(what), new RunFolder(services.runsDir, id), thread, {
    runAgent(agent, signal, follow) {
      const show = work.follow(agent)
      const onEvent = (event: TurnEvent) => {
        follow(event)
        show(event)
      }
      return runWorkflowAgent(turn, agent, { signal, onEvent }, services)
    },
    // The list approved above is used for the whole run, so a child the user could not have seen
    // is refused when the script asks for it.
    resolveChild: ref => resolveChildWorkflow(turn, ref, allowed, services),
    changed: services.changed,
    ended(ended) {
      work.end()
      reportWorkflowEnd(ended, call, services)
      services.agents.registry.changed(turn.convId)
    },
  })
  // The run is in the map before it starts, so readRun can find it from its first moment.
  services.runs.set(id, run)
  run.start()
  services.agents.registry.changed(turn.convId)
  const relaunch = earlier ? `, a relaunch of ${earlier.id}` : ''
  return {
    ok: true,
    text: `Started the workflow "${name}" (run ${id}${relaunch}) in the background; the user can watch its progress. Its result will come to you as a notification when it ends — don't wait for it or check on it: end your turn now (you'll be woken with the result).`,
    meta: { ...card, runId: id, status: run.status },
  }
}

/**
 * Null when the user says no. "Allow for this conversation" lasts beyond it for a saved workflow: there it is the
 * user's own command.
 */
async function approvedScripts(launch: Launch, services: WorkflowServices): Promise<AllowedScripts | null> {
  const { turn, call, meta, script, saved } = launch
  const { consent } = services
  const { convId, roots, request } = turn
  const { name, description, phases } = meta
  const [where] = roots
  const key = `${name}@${where ?? ''}`
  const { mode } = approverOf(turn, call)
  // In these cases nobody is asked, and the scripts it may start are not even collected.
  if (mode === 'full' || (mode === 'auto' && (request.ultracode || consent.given))) return 'any'
  const scripts = withChildren(turn, script, services)
  // Consent is compared with this text, so a change in the script or in a child asks again. The
  // separator keeps the borders: "a" and "bc" don't match "ab" and "c".
  const whole = scripts.join('\0')
  // Consent for a saved workflow is looked up by name and folder, and the other kind by
  // conversation. Either is enough.
  if ((saved && consent.isAllowed(key, whole)) || consent.isAllowedIn(convId, whole)) return scripts
  const { decision } = await call.choose({
    risk: 'workflow',
    scope: `workflow:${name}`,
    title: translate('运行工作流「{0}」', name),
    detail: description,
    workflow: {
      ...{ name, description, script: allThatRuns(script, scripts, givenArgs(launch)) },
      phases: phases.map(({ title }) => title),
      saved: saved !== undefined,
      ...(where && { where }),
    },
  })
  if (decision === 'deny') return null
  // The same answer is stored differently: under the key for a saved workflow, and under the
  // conversation for a script written by the model.
  if (decision === 'session' && saved) consent.allow(key, whole)
  else if (decision === 'session') consent.allowIn(convId, whole)
  // This also follows a plain "allow", and from then on auto mode starts workflows without asking.
  consent.give()
  return scripts
}

/** What the user allows: also the arguments, which go to agents as their tasks, and the workflows that it starts. */
function allThatRuns(script: string, scripts: readonly string[], args: unknown): string {
  const given = args == null ? [] : [`// args\n${JSON.stringify(args, null, 2)}`]
  // The main script comes first without a heading, so it is filtered out of the list to avoid
  // showing it twice.
  return [script, ...given, ...scripts.filter(one => one !== script).map(one => `// workflow()\n${one}`)].join('\n\n')
}

/** Models often write an object as the text of its JSON. A script that reads that itself gets the text. */
function givenArgs({ call, script }: Launch): unknown {
  const given = call.args.args
  // '{"a": 1}' becomes an object, unless the script contains something like JSON.parse(args),
  // which would fail on one. Text that doesn't begin with a brace or bracket stays as it is.
  const isWrittenOut = /^\s*[{[]/.test(asText(given)) && !/JSON\.parse\(\s*args\b/.test(script)
  // If parsing yields nothing, the text is passed on as given.
  return (isWrittenOut && jsonIn(asText(given))) || given
}

function orderOf(launch: Launch): RunOrder {
  const { turn, call, script, meta, earlier } = launch
  const { requestId, target: at, ultracode } = turn.request
  const { agents: settings } = turn.settings
  const before = earlier?.folder.given
  // A missing or unreadable budget becomes NaN, which is not above 0. Like zero or a negative
  // number, it gives way to the budget of the earlier run, or to none.
  const budget = Number(call.args.budget)
  // Args fall back only when they are null or undefined, so an explicit 0, false or empty string
  // still replaces the earlier ones. With ultracode there is no largeAt, and 25 applies when the
  // size setting yields no number.
  return {
    ...{ requestId, at, script, meta },
    convId: turn.convId,
    callId: call.id,
    ledger: turn.ledger,
    args: givenArgs(launch) ?? before?.args ?? null,
    budget: budget > 0 ? budget : (before?.budget ?? null),
    concurrency: workflowConcurrency(settings),
    largeAt: ultracode ? null : (workflowSizeAgents[settings?.workflowSize ?? 'unrestricted'] ?? 25),
    relaunchOf: earlier?.id,
    journal: earlier?.folder.storedJournal ?? [],
  }
}

function newWorkflowRunId(): string {
  // Five base-36 digits of milliseconds repeat after 36^5 ms, about 16.8 hours, so the random part
  // also has to keep runs apart.
  return `w${Date.now().toString(36).slice(-5)}${lowerCaseId(4)}`
}

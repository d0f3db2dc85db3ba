/*
 * Carries out an order for a sub-agent: checks it, prepares its place, model and first messages,
 * registers the run and starts it. The run in the registry is what the later steps share: the
 * card, the texts for the model and the choice between waiting and background are read from it.
 * Refusals come before registration, as a pair of one text for the model and one for the user.
 * Only isolation and the wait for a report suspend the work; the rest happens in one go, and the
 * limits on agents depend on that.
 */
import type { AgentKind, AgentToolMeta } from '../../../shared/agents'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import { narrowest, termsOf } from '../../../shared/tools/leave'
import type { ToolResult } from '../../../shared/tools/tool'
import type { ToolCard } from '../../chat'
import { approverOf, newTaskId } from '../../workspace'
import { forkKindName } from '../kinds/builtin-kinds'
import { kindSources } from '../kinds/find-kinds'
import { prepareAgentMemoryDir } from '../kinds/memory-folder'
import { chooseSubAgentModel, type ModelOverrides } from '../kinds/sub-agent-model'
import { type AgentRun, reportsOf } from '../registry/agent-run'
import { continuedWith, subAgentFirstMessages } from '../runs/agent-messages'
import { type AgentMakeup, newAgentRun } from '../runs/agent-turn'
import { SubAgent } from '../runs/sub-agent'
import { Workplace } from '../runs/workplace'
import { teamTaskToolDefs } from '../team/task-tool-defs'
import { asData } from '../words/as-data'
import { teamLeadGuidance } from '../words/guidance'
import { paragraphs, waitedResult } from '../words/round-end'
import { type AgentOrder, admit, refuseCrowd } from './agent-order'
import { type Refusal, refused } from './call-parts'
import type { Caller } from './caller'
import { sendMessageToolDef } from './tool-defs'

/** Starts a sub-agent, fork or teammate, or brings a saved one back. A refusal leaves nothing behind. */
export async function startAgent(caller: Caller, card: ToolCard, order: AgentOrder): Promise<ToolResult> {
  const { turn, services } = caller
  const kind = admit(caller, order)
  // A kind is an object and a refusal an array, which is how the two are told apart.
  if (Array.isArray(kind)) return refused(order.label, kind)
  // A revived agent keeps its id, so references to it from before the restart still fit.
  const id = order.saved?.id ?? newTaskId('a')
  const place = new Workplace(turn, `agent-${id}`)
  // A revived agent goes back to the worktree it had, without asking for approval again. A fork is
  // never isolated here, even if the order asks for it.
  if (order.saved?.worktree) place.worktree = order.saved.worktree
  else if (kind.name !== forkKindName && (order.isolated || kind.isolation)) {
    // The user may take long to approve, so isolate repeats the crowd check at its end. From there
    // to registry.add nothing is awaited, so no other agent can take the name or the last free
    // place in between. Keep it so when adding steps.
    const refusal = await isolate(caller, card, order, kind, place)
    if (refusal) return refused(order.label, refusal)
  }
  if (!turn.request.incognito) {
    const sources = kindSources(services.dataDir, turn.roots, turn.settings)
    place.memory = prepareAgentMemoryDir(kind, sources, services.dataDir)
  }

  const { request: overrides, note } = modelFor(caller, order, kind)
  const run = newRun(caller, order, kind, { id, callId: card.id, overrides })
  const makeup = { run, kind, overrides, place }
  // Built before the run is registered, so the list of teammates it contains does not name the new
  // agent itself.
  const messages = firstMessages(caller, order, makeup)
  const agent = new SubAgent(
    { ...services, turn, callId: card.id, updateCard: latest => card.update(cardOf(latest)) },
    makeup,
  )
  services.registry.add(run)
  card.show(cardOf(run))
  if (run.teammate) leadTeam(caller)

  const about = note ? `${kind.name}; ${note}` : kind.name
  // Asks the run and not the order, because newRun may have decided otherwise: teammates and
  // revived agents are in the background whatever was ordered.
  if (!run.background) return waitFor(caller, agent, messages, about)
  agent.start(messages)
  return { ok: true, text: startedText(run, order, about), meta: cardOf(run) }
}

async function isolate(
  caller: Caller,
  card: ToolCard,
  order: AgentOrder,
  kind: AgentKind,
  place: Workplace,
): Promise<Refusal | null> {
  // Where the kind itself demands isolation, leaving it out of the order would change nothing, so
  // the model is told to pick another kind.
  const instead = kind.isolation ? 'Start one of another kind' : 'Start it without isolation'
  if (place.folders.length === 0) {
    return [
      `Error: isolation "worktree" needs a folder that is a git repository open in this conversation. ${instead}.`,
      translate('没有打开 git 仓库，没法隔离'),
    ]
  }
  const obstacle = await place.isolate(approverOf(caller.turn, card))
  if (obstacle) {
    return [
      `Error: can't give the sub-agent a git worktree of its own — ${obstacle}. ${instead}, or do this part yourself.`,
      translate('没法建 git worktree：{0}', obstacle),
    ]
  }
  // Both may have changed during the approval. After a stop the text for the model is empty;
  // otherwise the limit and the names are checked against the agents there are now.
  const meanwhile: Refusal | null = caller.turn.signal.aborted ? ['', translate('已停止')] : refuseCrowd(caller, order)
  // The worktree exists by this point, so the place is settled before the refusal goes back.
  if (meanwhile) await place.settle()
  return meanwhile
}

/** A fork stays on its caller's model, whose cache it shares. */
function modelFor({ turn }: Caller, order: AgentOrder, kind: AgentKind): { request: ModelOverrides; note?: string } {
  // With no overrides, newRun takes the model straight from the caller's request.
  if (kind.name === forkKindName) return { request: {} }
  const wish = { called: order.model, kind: kind.model, soft: kind.softModel, effort: kind.effort }
  return chooseSubAgentModel(wish, turn.settings, turn.request)
}

function newRun(
  caller: Caller,
  { label, name, teammate, planning, background, saved }: AgentOrder,
  kind: AgentKind,
  { id, callId, overrides }: { id: string; callId: string; overrides: ModelOverrides },
): AgentRun {
  const { turn, run: parent } = caller
  const terms = termsOf(turn)
  // Overrides are spread last and win over the caller's request. The parent's at serves only where
  // neither leaves a target.
  const { model, target: at = parent?.at } = { ...turn.request, ...overrides }
  // For background, an order from inside a teammate is waited for even if it says otherwise,
  // unless the agent is a teammate or revived. Depth counts from 1 for agents of the main
  // assistant. A revived run takes its saved terms and the caller's present ones through
  // narrowest, under the present task id, so the old terms don't simply apply again.
  return newAgentRun({
    id,
    convId: turn.convId,
    label,
    type: kind.name,
    ledger: turn.ledger,
    terms: saved ? narrowest({ ...saved, taskId: terms.taskId }, terms) : terms,
    depth: (parent?.depth ?? 0) + 1,
    parent: parent?.id ?? null,
    model,
    background: teammate || saved !== undefined || ((background || kind.background === true) && !caller.isInTeammate),
    path: [...(parent?.path ?? []), callId],
    oneShot: !teammate && kind.source === 'builtin' && kind.readOnly === true,
    replyTo: caller.address,
    ...(at && { at }),
    ...(name && { name }),
    ...(teammate && { teammate }),
    ...(planning && { planning }),
    ...(saved && { earlier: reportsOf(saved), inbox: saved.inbox ?? [] }),
  })
}

function firstMessages(caller: Caller, order: AgentOrder, makeup: AgentMakeup): ProviderMessage[] {
  const { turn, services } = caller
  const task = asData(order.task)
  // A saved run without a history has nothing to continue, so it falls through and begins like a
  // new agent, with the message as its task.
  if (order.saved?.history) {
    return continuedWith(
      order.saved.history,
      paragraphs(`[Message from ${caller.sender}]: ${task}`, ownNote(restarted)),
    )
  }
  // An unnamed teammate yields an empty array, which flatMap drops, so the list holds no
  // undefined.
  return subAgentFirstMessages(turn, makeup, {
    task,
    teammates: services.registry.teammates(turn.convId).flatMap(({ name }) => name ?? []),
    skills: makeup.kind.skills ? services.preloadSkills(turn, makeup.kind.skills) : '',
  })
}

/** It may have been promised news of that. */
const restarted =
  '[Tavrin: Tavrin has been started again since your last step. What you had left working in the background ended with it and sends no news: task_output tells what a sub-agent has found, send_message has it go on.]'

/** With its first teammate the main assistant becomes the lead, whatever the user's words were. */
function leadTeam(caller: Caller): void {
  // Runs for each teammate, but adds the tools and guidance once. The second condition matters for
  // revived teammates, which admit lets through without asking mayAddTeammates.
  if (caller.hasTeam || !caller.mayAddTeammates) return
  caller.hasTeam = true
  caller.turn.addTools([sendMessageToolDef('lead'), ...teamTaskToolDefs])
  caller.turn.addGuidance(teamLeadGuidance)
}

async function waitFor(
  caller: Caller,
  agent: SubAgent,
  messages: ProviderMessage[],
  about: string,
): Promise<ToolResult> {
  const { run } = agent
  const end = await caller.waitOutsideGate(() => agent.startAndWait(messages))
  // No end means that the user sent the agent to the background. The tool call still succeeds, and
  // the text tells the model that the report comes later.
  if (!end) {
    const text = `The user moved the sub-agent "${run.label}" (id ${run.id}, ${run.type}) to the background: it goes on by itself, and its report will come to you as a notification when it is done. Don't wait for it — carry on with the rest of the task.`
    return { ok: true, text, meta: cardOf(run) }
  }
  const { ok, text, error } = waitedResult(end, about)
  return { ok, text, meta: { ...cardOf(end.run), ...(error && { error }) } }
}

function startedText({ id, label, name, teammate, planning }: AgentRun, { saved }: AgentOrder, about: string): string {
  // Comes first because a revived teammate also has teammate set, and would otherwise be announced
  // as newly started.
  if (saved) {
    return `"${label}" (${id}) goes on from where it stopped before Tavrin restarted (its work was kept), in the background, with your message. Its reply will come to you as a notification — don't wait for it.`
  }
  if (!teammate) {
    return `Started the sub-agent "${label}" (id ${id}, ${about}) in the background. Its report will come to you as a notification when it is done — don't wait for it or check on it: carry on with other work, or finish your answer (you'll be woken with its report).`
  }
  const mode = planning ? '; in plan mode: it sends you its plan before doing the work' : ''
  return `Started the teammate "${name}" (id ${id}, ${about}${mode}). It works in the background and stays on the team: message it by name (send_message), keep the work in the shared task list (task_list); each time it goes idle you get its last message. Don't wait for it or check on it — carry on with other work, or end your turn (you'll be woken).`
}

/**
 * Called again on each update of the run, so it copies the values of that moment. Flags that are
 * off are left out instead of being sent as false.
 */
function cardOf({ id, label, type, model, background, teammate, partial }: Readonly<AgentRun>): AgentToolMeta {
  return {
    kind: 'agent',
    name: label,
    id,
    type,
    model,
    ...(background && { background }),
    ...(teammate && { teammate }),
    ...(partial && { partial }),
  }
}

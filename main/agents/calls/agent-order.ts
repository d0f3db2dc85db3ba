/*
 * Turns the arguments of a tool call, or a saved run, into one form of order, and decides whether
 * it may be started. Both ways lead to admit, which asks in turn whether the caller may start
 * agents, whether there is a task, whether a teammate is allowed, which kind is meant and whether
 * there is room. The first refusal ends the check. Revived agents skip the rules that only concern
 * newcomers. The check for room is also used alone, after a wait.
 */
import type { AgentKind } from '../../../shared/agents'
import { ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { SavedAgentRun } from '../../shell'
import { forkKindName, forkOf, generalKind } from '../kinds/builtin-kinds'
import { resolveAgentKind } from '../kinds/find-kinds'
import { isSameName, teamLeadName } from '../team/task-list'
import { type Args, type Refusal, textIn } from './call-parts'
import type { Caller } from './caller'
import { agentsUnavailable } from './refusals'

/** An agent as somebody asks for it. */
export interface AgentOrder {
  label: string
  /** What it has to do. An agent from before a restart: the message to go on with. */
  task: string
  /** The name of its kind, as written. */
  type: string
  /**
   * Empty for a sub-agent that was given none; a teammate gets one in any case.
   */
  name: string
  model: string
  background: boolean
  isolated: boolean
  teammate: boolean
  planning: boolean
  /** It has worked before the program was started again. */
  saved?: SavedAgentRun
}

/**
 * The flags need a real true: the string "true" counts as no. For a teammate, "Test Runner"
 * becomes "Test-Runner", since others address it by name; lacking both name and description it
 * becomes teammate-3 when teammates is 2.
 */
export function readOrder(args: Args, teammates: number): AgentOrder {
  const written = ellipsize(textIn(args, 'description', 'name').replace(/\s+/g, ' '), 80)
  const teammate = args.teammate === true
  const name = textIn(args, 'name')
  return {
    label: written || translate('子智能体'),
    task: textIn(args, 'prompt', 'task'),
    type: textIn(args, 'subagent_type', 'type'),
    name: teammate
      ? (name || written).replace(/\s+/g, '-').slice(0, 40) || `teammate-${teammates + 1}`
      : name.slice(0, 60),
    model: textIn(args, 'model'),
    background: args.run_in_background === true || args.background === true,
    isolated: textIn(args, 'isolation').toLowerCase() === 'worktree',
    teammate,
    planning: teammate && textIn(args, 'mode').toLowerCase() === 'plan',
  }
}

export function revivalOrder(saved: SavedAgentRun, task: string): AgentOrder {
  // The order matters: the default of name reads teammate and label, which must be unpacked before
  // it. Isolated stays false below because startAgent takes the old worktree from saved.
  const { label, type, model, teammate = false, planning = false, name = teammate ? label : '' } = saved
  return { label, task, type, name, model, background: true, isolated: false, teammate, planning, saved }
}

/** The kind of the agent, or why it can't be started. */
export function admit(caller: Caller, order: AgentOrder): AgentKind | Refusal {
  if (!caller.mayStartAgents) return agentsUnavailable()
  if (!order.task) return ['Error: give the sub-agent its task in "prompt".', translate('没有给出任务')]
  // A null from refuseTeammate means no objection, and only then is the kind looked up.
  const kind = refuseTeammate(caller, order) ?? kindFor(caller, order)
  return Array.isArray(kind) ? kind : (refuseCrowd(caller, order) ?? kind)
}

const isFork = ({ type }: AgentOrder) => type.toLowerCase() === forkKindName

function refuseTeammate({ run, mayAddTeammates }: Caller, order: AgentOrder): Refusal | null {
  // A revived teammate was admitted before the restart, so neither the setting nor the rule about
  // forks is applied to it again.
  if (!order.teammate || order.saved) return null
  const instead = 'Start a sub-agent instead (without teammate).'
  // A caller with a run of its own is itself an agent, not the main assistant.
  if (run) {
    return [
      `Error: only the team lead (the main assistant) can add teammates — there are no nested teams. ${instead}`,
      translate('只有领队能加队友'),
    ]
  }
  if (!mayAddTeammates) {
    return [`Error: agent teams are turned off here (设置 → 子智能体). ${instead}`, translate('智能体团队没有打开')]
  }
  if (!isFork(order)) return null
  return [
    "Error: a fork can't be a teammate. Start a teammate of another kind (general-purpose, or one of yours).",
    translate('分叉不能当队友'),
  ]
}

function kindFor(caller: Caller, order: AgentOrder): AgentKind | Refusal {
  const { type, saved } = order
  const own = caller.turn.sub?.def
  const names = caller.startableKinds.map(kind => kind.name).join(', ')
  if (isFork(order)) {
    // A saved fork may go on even where the caller could not start a new one.
    if (saved || caller.mayFork) return forkOf(own)
    const text =
      own?.name === forkKindName
        ? "Error: a fork can't start forks of its own. Start a general-purpose sub-agent instead, with everything it needs in prompt."
        : `Error: you can only start these kinds: ${names}.`
    return [text, translate('分叉不能再分叉')]
  }
  const kind = resolveAgentKind(caller.kinds, type)
  // The kind may have been removed or renamed since the run was saved. The fallbacks end in
  // generalKind, so a revival is never refused for its kind.
  if (saved) return kind ?? resolveAgentKind(caller.kinds, '') ?? generalKind
  if (kind && caller.mayStart(kind.name)) return kind
  const text = own?.spawn
    ? `Error: you can only start these kinds of sub-agent: ${names || '(none)'}.`
    : `Error: there is no sub-agent kind "${type}". The kinds: ${names}, ${forkKindName}.`
  return [text, translate('没有这种子智能体：{0}', type || generalKind.name)]
}

const agentsPerConversation = 500

/** What depends on the other agents. They may come while this one is being prepared, so it is asked again then. */
export function refuseCrowd({ services, turn }: Caller, { teammate, saved, name }: AgentOrder): Refusal | null {
  const started = services.registry.agentsOf(turn.convId).length
  // With 499 there is room for one more; at 500 the next is refused, whether new or revived.
  if (started >= agentsPerConversation) {
    return [
      `Error: this conversation has started ${started} sub-agents already, the most it may. Do the rest yourself.`,
      translate('这个对话开的子智能体已经够多了'),
    ]
  }
  // Names matter only for new teammates; other agents may share one.
  if (!teammate || saved) return null
  const namesake = services.registry.teammates(turn.convId).find(other => isSameName(other.name, name))
  // The lead's name is reserved even though no teammate holds it, as messages are addressed by
  // name.
  if (!namesake && !isSameName(name, teamLeadName)) return null
  const text = namesake
    ? `Error: there is already a teammate named "${name}" on the team (${namesake.status}). Give the new one another name, or send_message to ${name}.`
    : `Error: "${teamLeadName}" is the team lead's name. Give the new one another name.`
  return [text, translate('已经有叫这个名字的队友了')]
}

/*
 * Puts together what a turn gets of the agent tools: declarations, guidance, a background text and
 * the function that runs calls. One Caller is made for the offer and shared by all of these.
 * Declarations are fixed when the offer is made, but a call is checked against the caller again
 * when it runs, so a team gained in between counts. A tool that isn't open answers with its
 * refusal instead of running.
 */
import type { FunctionTool, ToolResult } from '../../../shared/tools/tool'
import type { ToolOffer, ToolRun, Turn } from '../../chat'
import { forkKindName } from '../kinds/builtin-kinds'
import { agentModelChoices } from '../kinds/sub-agent-model'
import type { AgentServices } from '../services'
import { teamTaskToolDefs } from '../team/task-tool-defs'
import { createTask, getTask, listTasks, updateTask } from '../team/task-tools'
import { subAgentGuidance, teamLeadGuidance } from '../words/guidance'
import { startAgent } from './agent-call'
import { readOrder } from './agent-order'
import type { Args } from './call-parts'
import { Caller } from './caller'
import { sendMessage } from './message-call'
import { type AgentToolName, refusals } from './refusals'
import { stopTask, taskOutput } from './task-calls'
import { handInPlan } from './team-protocol'
import { agentToolDef, exitPlanModeToolDef, sendMessageToolDef, stopTaskToolDef, taskOutputToolDef } from './tool-defs'

interface AgentTool {
  run(caller: Caller, args: Args, call: ToolRun): ToolResult | Promise<ToolResult>
  /** Absent: open to every turn that has the family. */
  isOpenTo?(caller: Caller): boolean
}

/**
 * `hasTeam` is read at each call, not when the table is built, because it can change during the
 * turn.
 */
const teamTool = (run: AgentTool['run']): AgentTool => ({ run, isOpenTo: caller => caller.hasTeam })

/**
 * Typed by the names in `refusals`, so a tool can't be added there without an entry here.
 */
const tools: Record<AgentToolName, AgentTool> = {
  agent: {
    run(caller, args, call) {
      const teammates = caller.services.registry.teammates(caller.turn.convId)
      return startAgent(caller, call, readOrder(args, teammates.length))
    },
  },
  send_message: {
    run: (caller, args, call) => sendMessage(caller, call, args),
    isOpenTo: caller => caller.maySendMessages,
  },
  task_output: { run: taskOutput },
  stop_task: { run: stopTask },
  stop_agent: { run: stopTask },
  exit_plan_mode: { run: handInPlan },
  task_create: teamTool(createTask),
  task_update: teamTool(updateTask),
  task_list: teamTool(listTasks),
  task_get: teamTool(getTask),
}

export function offerAgentTools(turn: Turn, services: AgentServices): ToolOffer | null {
  const caller = new Caller(turn, services)
  const declarations = declarationsFor(caller)
  const wishes = projectWishes(turn)
  // The project's text alone is reason enough for an offer: an agent with no tool of this family
  // still has to get it.
  if (declarations.length === 0 && !wishes) return null
  if (caller.mayStartAgents) {
    // The gate belongs to the conversation, so a turn that can't start agents must not set it: its
    // `most` may be 0. With 8 agents allowed the limit is 8, with `ultracode` 1000.
    services.registry.gateOf(turn.convId).setLimit(turn.request.ultracode ? 1000 : caller.most)
  }
  return {
    tools: declarations,
    together: ['agent'],
    guidance: guidanceFor(caller),
    background: () => wishes,
    async run(call) {
      const name = call.name as AgentToolName
      // Both are taken off their entry and called without it, so neither may use `this`.
      const { run, isOpenTo } = tools[name]
      // Only a plain false refuses. Without `isOpenTo` the result is undefined, and the call goes
      // through.
      return isOpenTo?.(caller) === false ? refusals[name]() : run(caller, call.args, call)
    },
  }
}

/** Agents see nothing of the conversation, where this stands; only a fork does. */
function projectWishes({ sub, request }: Turn): string {
  // Without `sub`, in the main assistant's turn, this is undefined and the result is an empty
  // text.
  const hears = sub && sub.def.name !== forkKindName && !sub.def.omitInstructions
  return (hears && request.project) || ''
}

function declarationsFor(caller: Caller): FunctionTool[] {
  const { turn, most, mayStartAgents, hasTeam, run } = caller
  const { settings, roots, isOllama, sub } = turn
  // Background commands are tasks too, so these tools are also offered where no agent may be
  // started, if there is a root and commands are allowed.
  const hasTasks = !isOllama && (mayStartAgents || (roots.length > 0 && settings.workspace.commands))
  const declarations: FunctionTool[] = []
  if (mayStartAgents) {
    const { startableKinds: kinds, mayFork: fork, mayAddTeammates: teams } = caller
    declarations.push(agentToolDef({ most, kinds, fork, teams, models: agentModelChoices(settings) }))
  }
  if (hasTasks) declarations.push(taskOutputToolDef, stopTaskToolDef)
  // The definition depends on the role: with a team, an agent gets the teammate's and the main
  // assistant the lead's; without one, no role is given.
  if (caller.maySendMessages) declarations.push(sendMessageToolDef(hasTeam ? (run ? 'teammate' : 'lead') : undefined))
  if (hasTeam) declarations.push(...teamTaskToolDefs)
  if (sub?.planning) declarations.push(exitPlanModeToolDef)
  return declarations
}

function guidanceFor({ turn, most, mayStartAgents, hasTeam, run }: Caller): ToolOffer['guidance'] {
  // Guidance goes only to callers that may start agents. A teammate has the team's tools but not
  // the lead's guidance.
  if (!mayStartAgents) return {}
  return {
    agents: subAgentGuidance({ most, research: turn.request.research === true, sub: run !== undefined }),
    ...(hasTeam && !run && { team: teamLeadGuidance }),
  }
}

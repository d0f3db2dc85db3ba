import { setMaxListeners } from 'node:events'
import type { FunctionTool, ToolResult } from '../../shared/tool'
import type { ToolFamily, ToolOffer, ToolRun } from '../chat'
import { startAgent } from './calls/agent-call'
import { agentsUnavailable, readOrder } from './calls/agent-order'
import { type Args, refused } from './calls/call-parts'
import { Caller } from './calls/caller'
import { sendMessage } from './calls/message-call'
import { stopTask, taskOutput } from './calls/task-calls'
import { handInPlan, notPlanning } from './calls/team-protocol'
import {
  agentToolDef,
  exitPlanModeToolDef,
  sendMessageToolDef,
  stopTaskToolDef,
  taskOutputToolDef,
} from './calls/tool-defs'
import { agentModelChoices } from './kinds/sub-agent-model'
import type { AgentServices } from './services'
import { teamTaskToolDefs } from './team/task-tool-defs'
import { createTask, getTask, listTasks, noTeam, updateTask } from './team/task-tools'
import { subAgentGuidance, teamLeadGuidance } from './words/guidance'

interface AgentTool {
  run(caller: Caller, args: Args, call: ToolRun): ToolResult | Promise<ToolResult>
  /** Absent: open to every turn that has the family. */
  isOpenTo?(caller: Caller): boolean
  /** The answer to a turn that may not use it. Absent: there are no agents here. */
  refuse?(): ToolResult
}

const teamTool = (run: AgentTool['run']): AgentTool => ({ run, isOpenTo: caller => caller.hasTeam, refuse: noTeam })

const tools = new Map<string, AgentTool>(
  Object.entries({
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
    exit_plan_mode: { run: handInPlan, refuse: notPlanning },
    task_create: teamTool(createTask),
    task_update: teamTool(updateTask),
    task_list: teamTool(listTasks),
    task_get: teamTool(getTask),
  } satisfies Record<string, AgentTool>),
)

/**
 * The tools that start, message, read and stop agents, and those of their team. They are one family: a turn that starts
 * its first teammate gets the team's tools on the way.
 */
export function agentTools(services: AgentServices): ToolFamily {
  const refuse = (name: string) => tools.get(name)?.refuse?.() ?? refused('', agentsUnavailable())
  return {
    owns: name => tools.has(name),
    refuse,
    offer(turn) {
      const caller = new Caller(turn, services)
      const declarations = declarationsFor(caller)
      if (declarations.length === 0) return null
      if (caller.mayStartAgents) {
        services.registry.gateOf(turn.convId).setLimit(turn.request.ultracode ? 1000 : caller.most)
        setMaxListeners(1000, turn.signal) // every agent that is waited for listens to it
      }
      return {
        tools: declarations,
        together: ['agent'],
        guidance: guidanceFor(caller),
        async run(call) {
          const tool = tools.get(call.name)
          return tool && tool.isOpenTo?.(caller) !== false ? tool.run(caller, call.args ?? {}, call) : refuse(call.name)
        },
      }
    },
  }
}

function declarationsFor(caller: Caller): FunctionTool[] {
  const { turn, most, mayStartAgents, hasTeam, run } = caller
  const { settings, roots, isOllama, sub } = turn
  const hasTasks = !isOllama && (mayStartAgents || (roots.length > 0 && settings.workspace.commands))
  const declarations: FunctionTool[] = []
  if (mayStartAgents) {
    const { startableKinds: kinds, mayFork: fork, mayAddTeammates: teams } = caller
    declarations.push(agentToolDef({ most, kinds, fork, teams, models: agentModelChoices(settings) }))
  }
  if (hasTasks) declarations.push(taskOutputToolDef, stopTaskToolDef)
  if (caller.maySendMessages) declarations.push(sendMessageToolDef(hasTeam ? (run ? 'teammate' : 'lead') : undefined))
  if (hasTeam) declarations.push(...teamTaskToolDefs)
  if (sub?.planning) declarations.push(exitPlanModeToolDef)
  return declarations
}

function guidanceFor({ turn, most, mayStartAgents, hasTeam, run }: Caller): ToolOffer['guidance'] {
  if (!mayStartAgents) return {}
  return {
    agents: subAgentGuidance({ most, research: turn.request.research === true, sub: run !== undefined }),
    ...(hasTeam && !run && { team: teamLeadGuidance }),
  }
}

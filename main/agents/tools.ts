import { translate } from '../../shared/texts/translate'
import type { FunctionTool, ToolParameters, ToolResult } from '../../shared/tool'
import type { ToolFamily, Turn } from '../chat'
import { readTaskOutput } from '../workspace'
import type { AgentRegistry } from './agent-registry'

/** The tools that read and stop what goes on in the background. */
export function taskTools(registry: AgentRegistry): ToolFamily {
  return {
    owns: name => name === 'task_output' || stopNames.includes(name),
    offer(turn) {
      if (turn.isOllama || turn.roots.length === 0 || !turn.settings.workspace.commands) return null
      return {
        tools: [taskOutputToolDef, stopTaskToolDef],
        run: async ({ name, args }) =>
          stopNames.includes(name) ? stopTask(registry, turn, args ?? {}) : taskOutput(registry, turn, args ?? {}),
      }
    },
  }
}

const stopNames = ['stop_task', 'stop_agent']

type Args = Record<string, unknown>

async function taskOutput(registry: AgentRegistry, { convId, signal }: Turn, args: Args): Promise<ToolResult> {
  const id = idIn(args, 'task_id', 'id', 'shell_id')
  const task = registry.shell(convId, id)
  if (!task) return noSuchTask(registry, convId, id)
  const timeoutMs = Math.min(600_000, Math.max(0, Number(args.timeout) || 30_000))
  const text = await readTaskOutput(task, { block: args.block === true, timeoutMs, signal })
  return { ok: true, text, meta: { kind: 'agent', name: task.label } }
}

function stopTask(registry: AgentRegistry, { convId }: Turn, args: Args): ToolResult {
  const id = idIn(args, 'task_id', 'id', 'shell_id', 'name')
  const stopped = registry.stop(convId, id, 'model')
  if (!stopped) return noSuchTask(registry, convId, id)
  const name = `"${stopped.label}" (${stopped.id})`
  const text = stopped.running ? `Stopped ${name}.` : `${name} has already ended.`
  return { ok: true, text, meta: { kind: 'agent', name: stopped.label } }
}

function idIn(args: Args, ...names: string[]): string {
  const given = names.map(name => args[name]).find(value => value != null && value !== '')
  return String(given ?? '').trim()
}

function noSuchTask(registry: AgentRegistry, convId: string, id: string): ToolResult {
  const tasks = registry.list(convId).map(task => `${task.id} — ${task.type} "${task.label}" — ${task.status}`)
  const others = tasks.length > 0 ? [' Its background tasks:', ...tasks].join('\n') : ''
  return {
    ok: false,
    text: `Error: there is no task "${id}" in this conversation.${others}`,
    meta: { kind: 'agent', name: id, error: translate('没有这个任务') },
  }
}

const taskId = { type: 'string', description: "The task's id (a sub-agent's name also works)." }

const taskOutputToolDef = define(
  'task_output',
  "What a background task has produced so far: a command's output since you last read it and whether it has ended (its exit code), a monitor's latest lines, or a sub-agent's report (or what it is doing). You are told anyway when a task ends: read it only when you need the output before then. With block: true it waits until the task ends, at most timeout ms — only when there is nothing else to do meanwhile.",
  {
    task_id: taskId,
    block: { type: 'boolean', description: 'Wait until it ends (default false).' },
    timeout: {
      type: 'integer',
      description: 'With block: the most milliseconds to wait (default 30000, at most 600000).',
    },
  },
)

const stopTaskToolDef = define(
  'stop_task',
  'Stop a background task now: a sub-agent (by its id or name — it ends with what it has so far), a command running in the background, or a monitor (by its task id).',
  { task_id: taskId },
)

function define(name: string, description: string, properties: ToolParameters['properties']): FunctionTool {
  const parameters: ToolParameters = { type: 'object', properties, required: ['task_id'] }
  return { type: 'function', function: { name, description, parameters } }
}

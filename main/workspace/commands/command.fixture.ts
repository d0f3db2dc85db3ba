/*
 * Stands in for a conversation turn, so that tests can run commands and monitors without the app.
 * The registry and context hand whatever they are told to plain arrays, which a test reads
 * afterwards. The two share those arrays, so one CommandTurn gathers the results of all its runs.
 */
import type { AgentNote } from '../../../shared/agents'
import type { ToolResult } from '../../../shared/tools/tool'
import type { CommandMeta } from '../../../shared/workspace'
import { runCommandTask } from './command-task'
import type { ShellContext, ShellRequest, ShellTask, TaskRegistry } from './shell-task'

/** A turn that runs commands, and all that is heard of them. */
export class CommandTurn {
  readonly tasks: ShellTask[] = []
  readonly notes: Omit<AgentNote, 'id'>[] = []
  readonly cards: CommandMeta[] = []
  live = ''
  /**
   * Must be declared above context, whose initializer reads its signal at once.
   */
  readonly stop = new AbortController()
  readonly registry: TaskRegistry = {
    // A task added twice is listed once.
    addShell: task => void (this.tasks.includes(task) || this.tasks.push(task)),
    removeShell: task => void this.tasks.splice(this.tasks.indexOf(task), 1),
    commandsIn: () => this.tasks,
    changed: () => {},
    deliver: (_, note) => void this.notes.push(note),
  }
  readonly context: ShellContext = {
    roots: ['/tmp'],
    convId: 'conversation',
    parent: null,
    depth: 0,
    replyTo: 'main',
    ledger: { spent: 0, limit: 0 },
    path: ['call'],
    update: card => void this.cards.push(card),
    progress: text => {
      this.live += text
    },
    signal: this.stop.signal,
  }

  async run(command: string, request: Partial<ShellRequest> = {}): Promise<ToolResult & { meta: CommandMeta }> {
    const asked = { command, cwd: '/tmp', timeoutSec: 20, background: false, ...request }
    return (await runCommandTask(this.registry, this.context, asked)) as ToolResult & { meta: CommandMeta }
  }
}

/**
 * Polls every 10 ms with no limit of its own; a condition that never holds ends with the test's
 * timeout.
 */
export async function until(isSo: () => unknown): Promise<void> {
  while (!isSo()) await new Promise(resolve => setTimeout(resolve, 10))
}

/*
 * Lets the model start a background watch on a command or a WebSocket. The arguments are checked
 * first, then the user's approval is sought, and only then does startMonitor open the source
 * through a callback. Refusals and failures to open come back as a ToolResult with a card, not as
 * exceptions. The declaration at the end tells the model the same limits that the code enforces.
 */
import { ellipsize, listOf, valueText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import type { CommandMeta } from '../../../shared/workspace'
import { type Approver, approveAction, approveCommand, deniedText } from '../approve-action'
import { failureText } from '../failure-text'
import type { OwnFiles } from '../own-files'
import { startMonitor } from './monitor'
import type { ShellContext, TaskRegistry } from './shell-task'
import { watchCommand, watchSocket } from './watched-source'

/** The longest that a monitor runs. */
const longestMs = 1_800_000
/**
 * Also taken when the given time is missing, zero or no number.
 */
const usualMs = 300_000

export interface MonitorContext extends Approver {
  roots: readonly string[]
  /** Whether commands are allowed at this call. */
  commands: boolean
  own?: OwnFiles
  registry: TaskRegistry
  task: ShellContext
  openSocket(url: string, protocols: string[]): Promise<WebSocket>
  /** False for what may be private: programs of this computer and its network. */
  isOpen(url: string): Promise<boolean>
}

/** Starts to watch a command or a WebSocket. */
export async function runMonitorTool(args: Record<string, unknown>, context: MonitorContext): Promise<ToolResult> {
  const { commands, registry, task } = context
  const cwd = context.roots[0] ?? ''
  const command = valueText(args.command).trim()
  const socket = readSocket(args.ws)
  const source = command || socket?.url || ''
  // Without a description the source itself serves: a command is cut to 60 characters, a URL stays
  // whole.
  const description = ellipsize(valueText(args.description).trim(), 80) || (command ? ellipsize(source, 60) : source)
  // Made before the checks, so that a refused call can still show what was asked for.
  const card: CommandMeta = { kind: 'cmd', command: source, cwd, description }
  const refuse = (text: string, error: string): ToolResult => ({ ok: false, text, meta: { ...card, error } })

  if (!commands || !cwd) {
    const error = translate('运行命令没有开启（设置 → 本地文件 → 允许运行命令和脚本）')
    return refuse('Error: monitors need a folder open with commands allowed.', error)
  }
  // True when both are given and when neither is. A ws value with another scheme reads as null, so
  // alone it counts as neither, and beside a command it is ignored.
  if (!command === !socket) {
    return refuse('Error: give either command or ws (a ws:// or wss:// url).', translate('参数格式有误'))
  }
  const title = translate('开始监视')
  // The protocols are part of the approval's scope, one per line after the URL: consent to one
  // connection doesn't cover the same URL with other protocols.
  const detail = [source, ...(socket?.protocols ?? [])].join('\n')
  const mayStart = socket
    ? await approveAction(
        context,
        { risk: 'command', scope: `command:${detail}`, title, detail, cwd },
        await context.isOpen(socket.url), // it runs nothing
      )
    : await approveCommand(context, title, command, cwd)
  if (!mayStart) {
    return { ...refuse(deniedText, translate('用户拒绝了')), denied: true }
  }
  const options = { description, cwd, timeoutMs: timeLimit(args.timeout_ms) }
  try {
    // The question to the user may have stood open for long. If the turn was stopped meanwhile,
    // this throws before anything starts, and the catch below turns it into a refusal.
    task.signal.throwIfAborted()
    // The await is needed: with a bare return, a rejected start would pass by the catch and reach
    // the caller as an exception.
    return await startMonitor(registry, task, options, async onLine =>
      socket
        ? watchSocket(await context.openSocket(socket.url, socket.protocols), onLine, task.signal)
        : watchCommand(command, cwd, onLine),
    )
  } catch (error) {
    const reason = failureText(error)
    return refuse(`Error: can't ${socket ? 'open the WebSocket' : 'run the command'}: ${reason}`, reason)
  }
}

/**
 * Missing, null, 0 and 0.4 all come to NaN or 0 and so to 300,000; 500 and -5 are raised to 1000,
 * and 5,000,000 is lowered to 1,800,000.
 */
function timeLimit(value: unknown): number {
  return Math.min(longestMs, Math.max(1000, Math.round(Number(value)) || usualMs))
}

/**
 * Null means that there is no usable socket, whether ws is absent, has no text as url or names
 * another scheme. The scheme may be in capitals.
 */
function readSocket(value: unknown): { url: string; protocols: string[] } | null {
  const { url, protocols } = (value ?? {}) as Record<string, unknown>
  if (typeof url !== 'string' || !/^wss?:\/\//i.test(url)) return null
  return { url, protocols: listOf(protocols).map(String) }
}

/**
 * Chosen once as the module loads, since the shell and its buffering habits depend on the
 * platform.
 */
const example =
  process.platform === 'win32'
    ? "Commands run in PowerShell, e.g. Get-Content .\\app.log -Wait -Tail 0 | Select-String -Pattern 'ERROR|Traceback|Done' ; or a loop: while ($true) { ...; Start-Sleep 30 }."
    : 'Commands run in bash, e.g. tail -f app.log | grep --line-buffered -E "ERROR|Traceback|Done" ; every stage of a pipe must flush per line (grep --line-buffered, awk with fflush()); head never flushes.'

/**
 * The numbers in these texts are written out by hand: 300000 and 1800000 repeat the constants
 * above, 200 ms and 30 events a minute those in monitor.ts. Change them together. Only description
 * is required here, because the choice between command and ws is checked in runMonitorTool.
 */
export const monitorToolDef = functionTool(
  'monitor',
  [
    "Watch something in the background: every line that a command writes to stdout comes to you as a notification while you carry on (lines within 200 ms come as one). Notifications are not the user's replies.",
    'For a single notification ("tell me when the server is ready", "when the build finishes") use run_command in the background instead, with a loop that exits when the condition holds. For one notification per occurrence, give a command that never ends by itself; for one per occurrence until a known end, a command that prints lines and then exits.',
    example,
    'Filter to the lines you would act on, failures as well as success: a monitor that only greps for the good outcome stays silent through a crash, and silence looks like "still running". Poll remote services every 30 s or more. More than 30 events a minute stops the monitor.',
    'With ws instead of a command it listens on a WebSocket: each text message is an event.',
    'It ends when the command exits (you get its exit code), after timeout_ms (default 300000, at most 1800000; you are told and may start it again), or with stop_task.',
  ].join('\n\n'),
  {
    description: toolArgument.text(
      'What it watches, in a few words (shown with every notification), e.g. "errors in deploy.log".',
    ),
    command: toolArgument.text('The command (its stdout lines are the events).'),
    ws: {
      type: 'object',
      description: 'Instead of a command: a WebSocket to listen on.',
      properties: { url: toolArgument.text(), protocols: { type: 'array', items: toolArgument.text() } },
      required: ['url'],
    },
    timeout_ms: toolArgument.integer('Stop it after this many milliseconds (default 300000, at most 1800000).'),
  },
  ['description'],
)

/*
 * Takes a command line from the model through a fixed row of checks and hands it to the shell that
 * the context provides. `checkAndRun` looks at permission, arguments, folder and the agent's
 * limits, then asks for approval, and copies what would be overwritten before anything runs. One
 * `OverwrittenFiles` goes along from the approval to the shell's request. `runCommand` turns
 * whatever is thrown on the way into a failed result. The tool's declaration at the end tells the
 * model the same limits in words that fit the platform.
 */
import { ellipsize, numberBetween, valueText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import type { CommandMeta } from '../../../shared/workspace'
import { judgeCommand } from '../../safety'
import { type Approver, approveCommand, deniedText } from '../approve-action'
import { statOf } from '../disk/stat-of'
import { failureText } from '../failure-text'
import type { OwnFiles } from '../own-files'
import { resolveToolPath } from '../tool-path'
import { OverwrittenFiles } from '../undo/overwritten-files'
import type { ShellRequest } from './shell-task'

const { text, integer, flag } = toolArgument

export interface CommandContext extends Approver {
  /**
   * The open folders, against which the working folder is resolved.
   */
  roots: readonly string[]
  /** Whether commands are allowed at this call. */
  commands: boolean
  /** The agent changes nothing. */
  onlyLooks?: boolean | undefined
  backupDir: string
  /** Versions of files as the chat's commands have left them, by `versionOf`. */
  left: Set<string>
  own?: OwnFiles
  /** Runs what has passed the checks. */
  shell(request: ShellRequest): Promise<ToolResult>
}

/** Runs a command line in an open folder. Never throws. */
export async function runCommand(args: Record<string, unknown>, context: CommandContext): Promise<ToolResult> {
  try {
    // The "await" is needed: without it, a rejection would go to the caller and miss the catch
    // below.
    return await checkAndRun(args, context)
  } catch (caught) {
    const error = failureText(caught)
    // The arguments may be the very thing that is wrong, so the command is turned into text again
    // here. `cwd` stays empty because the failure may have come before a folder was found.
    const meta: CommandMeta = { kind: 'cmd', command: valueText(args.command), cwd: '', error }
    return { ok: false, text: `Error: ${error}`, meta }
  }
}

async function checkAndRun(args: Record<string, unknown>, context: CommandContext): Promise<ToolResult> {
  const { commands, roots, shell } = context
  if (!commands) throw new ToolInputError(translate('运行命令没有开启（设置 → 本地文件 → 允许运行命令和脚本）'))
  const command = valueText(args.command).trim()
  if (!command) throw new ToolInputError(translate('缺少命令'))
  const cwd = await workingFolder(args.cwd, roots)
  // Throws before the approval, so the user is never asked about a command that this agent may not
  // run.
  if (context.onlyLooks && !(await judgeCommand(command, cwd, roots)).onlyLooks) {
    throw new ToolInputError(
      translate(
        '这个智能体只查看，不改动：它只运行查看用的命令（ls、cat、grep、find、git log 等），不写文件。需要别的命令，就写进报告里',
      ),
    )
  }
  // Only a real true counts; the text "true" runs the command in the foreground.
  const background = args.run_in_background === true
  const title = translate(background ? '在后台运行命令' : '运行命令')
  const overwritten = new OverwrittenFiles(context)
  // The verdict on the command reaches `overwritten` through this callback, and `copy` below works
  // on the same object. A refusal is returned, not thrown, so that it carries `denied` and the
  // folder.
  if (!(await approveCommand(context, title, command, cwd, verdict => overwritten.find(verdict)))) {
    return { ok: false, denied: true, text: deniedText, meta: { kind: 'cmd', command, cwd } }
  }
  await workingFolder(cwd, roots) // the question may have been open for long
  // Has to stand between the approval and the shell: earlier, it would copy for commands that are
  // then refused, and later, the old contents could be gone.
  await overwritten.copy()
  const description = typeof args.description === 'string' ? ellipsize(args.description.trim(), 80) : ''
  // An empty description spreads as an empty string, which adds no key to the request.
  return shell({
    command,
    cwd,
    timeoutSec: numberBetween(args.timeout, 120, 2, 600),
    background,
    overwritten,
    ...(description && { description }),
  })
}

async function workingFolder(argument: unknown, roots: readonly string[]): Promise<string> {
  const path = await resolveToolPath(argument, roots)
  // A path that does not exist and one that is a file end in the same error.
  if (!(await statOf(path))?.isDirectory()) throw new ToolInputError(translate('不是文件夹：{0}', path))
  return path
}

const isWindows = process.platform === 'win32'

/**
 * Chosen once, when the module loads. The advice against "&&" is there because Windows PowerShell
 * does not know it.
 */
const place = isWindows
  ? 'Run a command in Windows PowerShell inside the folders the user opened (python script.py, npm test, pip install, git status). Returns its output and exit code. Separate commands with ";", not "&&", and put paths with spaces in quotes. Change texts with the file tools, never with Get-Content and Set-Content: their old encoding damages Chinese. To open a file, page or program for the user, run explorer.exe with its full path or address (its exit code is always 1): whatever a command starts by itself ends with this program, unsaved work and all.'
  : 'Run a shell command in bash inside the folders the user opened (npm test, python script.py, git status). Returns its output and exit code. Put paths with spaces in quotes. Gather files from several folders with mv -n, and give what it leaves behind another name: plain mv overwrites those that share one.'

/**
 * `checkAndRun` reads the arguments by these names, and the 120 and 600 seconds named here are
 * also passed to `numberBetween` there. Change both together.
 */
export const runCommandToolDef = functionTool(
  'run_command',
  `${place} Use it to build, test, run scripts, install packages and use git — not to read, search or write files: the file tools do that better. Only Word, Excel and PDF files take a script to be made or changed: work on a copy. Commands can't answer questions, so pass the flags that skip them (-y, --yes, --no-input). A server or a long job goes in the background (run_in_background). Don't run destructive commands (deleting, git reset --hard, force-pushing) unless the user asked for exactly that, and don't commit or push unless asked.`,
  {
    command: text('The command line to run.'),
    description: text('What it does, in a few words for the user, e.g. "运行测试", "启动开发服务器".'),
    cwd: text('Working directory. Defaults to the first authorised folder.'),
    timeout: integer(
      "Seconds to wait for it (default 120, at most 600). A command still running then is not stopped: it goes on in the background, and you're told when it ends.",
    ),
    run_in_background: flag(
      "Start it and go on at once: a server, a long build, a training run. You're told when it ends, with its exit code and the end of its output. Meanwhile task_output reads what it writes and stop_task stops it; don't poll it with sleep.",
    ),
  },
  ['command'],
)

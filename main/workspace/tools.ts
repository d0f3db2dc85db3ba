/*
 * Offers a model the tools for files, commands and monitors, and hands each call to the module
 * that carries it out. For each turn, offer looks up what earlier turns of the same conversation
 * have left in the maps of workspaceTools, and the run that it returns goes through runCall and
 * then reports the result to the review of the turn. File tools and commands share the record of
 * files written in a conversation, which monitorTools gets from outside.
 */
import { translate } from '../../shared/texts/translate'
import { modeOf } from '../../shared/tools/leave'
import type { ToolResult } from '../../shared/tools/tool'
import { failedCall } from '../../shared/tools/tool-failure'
import type { ToolFamily, ToolRun, Turn } from '../chat'
import { getReadyForCommands } from '../safety'
import type { Program } from '../shell'
import { approverOf, fileContextOf, type SlidesHelp, shellContextOf } from './call-context'
import { WorkReview } from './checks/work-review'
import { runCommandTask } from './commands/command-task'
import { monitorToolDef, runMonitorTool } from './commands/monitor-tool'
import { runCommand, runCommandToolDef } from './commands/run-command'
import type { TaskRegistry } from './commands/shell-task'
import { silentFolders, unlessSilent } from './disk/silent-folders'
import { fileToolDefs, sentFileToolDef } from './files/file-tool-defs'
import { lendMedia } from './files/lend-media'
import { InnerInstructions, instructionsPrompt } from './files/project-instructions'
import { isFileTool, runFileTool } from './files/run-file-tool'
import { noteMade } from './git/own-worktrees'
import { FilesOfChats } from './own-files'
import { backupsIn } from './undo/backups'

/** The tools with which the model works in the folders that the user opened. */
export function workspaceTools(
  program: Program,
  registry: TaskRegistry,
  slides?: SlidesHelp,
  written = new FilesOfChats(program),
): ToolFamily {
  /** For each conversation and agent, the versions of files that it knows. */
  const known = new Map<string, Set<string>>()
  /** For each conversation, the versions that its commands have left. */
  const left = new Map<string, Set<string>>()
  /** For each conversation and agent, how the last check of its changes failed. */
  const checked = new Map<string, { failure?: string | undefined }>()
  return {
    owns: name => isFileTool(name) || name === 'run_command',
    offer(turn) {
      const { roots, sub, settings, request } = turn
      // Without a folder only read_file is left, and only when files belong to an earlier part of
      // the chat or something sent was cut. A call by another name gets the refusal.
      if (roots.length === 0) {
        const run = async (call: ToolRun) =>
          call.name === 'read_file'
            ? runFileTool(call.name, call.args, fileContextOf(program, turn, call, slides))
            : noFolder()
        const isMissed = request.earlier?.files.length || request.sent?.some(({ cut }) => cut)
        return isMissed ? { tools: [sentFileToolDef], run } : null
      }
      const { folders } = settings.workspace
      const instructions = sub?.def.omitInstructions ? null : new InnerInstructions(roots, folders)
      // The agent is part of the key: what one agent has read doesn't count as known to another in
      // the same conversation.
      const reader = `${turn.convId} ${sub?.agent.id ?? ''}`
      const versions = known.get(reader) ?? new Set()
      known.set(reader, versions)
      // The object is stored before the review gets it, so a failure that is noted in it is still
      // there in the next turn. Replacing the object instead of changing it would lose that.
      const last = checked.get(reader) ?? {}
      checked.set(reader, last)
      const review = new WorkReview(turn, last, written)
      // Keyed by the conversation alone, so its agents share what commands have left.
      const own = left.get(turn.convId) ?? new Set()
      left.set(turn.convId, own)
      // Happens with the offer, before any command is called, and only where commands are on and
      // the mode is auto.
      if (settings.workspace.commands && modeOf(turn) === 'auto') getReadyForCommands()
      return {
        tools: settings.workspace.commands ? [...fileToolDefs, runCommandToolDef] : fileToolDefs,
        background: () => (instructions ? instructionsPrompt(roots, folders) : ''),
        async run(call) {
          // The order matters: the review and the worktree get the result as the tool gave it, and
          // only then may instructions be told along with it.
          const result = await runCall({ program, registry, slides, known: versions, left: own, written }, turn, call)
          review.follow(result)
          if (sub?.worktree && isFileTool(call.name)) noteMade(sub.worktree, result)
          return instructions ? instructions.tellWith(result) : result
        },
        lendMedia: (path, signal, before) =>
          lendMedia(path, { roots, mode: modeOf(turn), signal }, program, signal, before),
        review: message => review.run(message),
      }
    },
    refuse: noFolder,
  }
}

const noFolder = () => failedCall(translate('Error: 这次对话没有打开本地文件夹'), translate('没有打开本地文件夹'))

interface Means {
  program: Program
  registry: TaskRegistry
  slides: SlidesHelp | undefined
  known: Set<string>
  left: Set<string>
  written: FilesOfChats
}

async function runCall(means: Means, turn: Turn, call: ToolRun): Promise<ToolResult> {
  const { program, registry, slides, known, left, written } = means
  const { name, args } = call
  // Comes before either kind of tool: when there is a result already, it is the answer and the
  // call isn't begun.
  const silent = await silentFolders(turn)
  if (silent) return silent
  if (isFileTool(name)) {
    const context = { ...fileContextOf(program, turn, call, slides), known }
    // The inner context is the one that unlessSilent hands over, and it hides the outer one on
    // purpose of the name: the tool has to work with the inner.
    const result = await unlessSilent(context, context => runFileTool(name, args, context))
    // Only calls that changed something enter the record of the conversation, reading doesn't.
    if (result.changed) written.of(turn.convId).follow(result.meta)
    return result
  }
  // Whatever is no file tool ends here, so a new name in owns needs a branch of its own above. The
  // setting for commands is passed on with each call, not only looked at for the offer.
  return runCommand(args, {
    ...approverOf(turn, call),
    roots: turn.roots,
    commands: turn.settings.workspace.commands,
    onlyLooks: turn.sub?.def.readOnly,
    backupDir: backupsIn(program.dataDir),
    left,
    own: written.of(turn.convId),
    shell: request => runCommandTask(registry, shellContextOf(turn, call), request),
  })
}

/** Watching commands and sockets in the background. */
export function monitorTools(
  { platform }: Program,
  registry: TaskRegistry,
  nearby: { isOpen(address: string, turn: Turn): Promise<boolean> },
  written: FilesOfChats,
): ToolFamily {
  // Takes part in the same record as workspaceTools only if the caller gives both the same
  // FilesOfChats. Left out there, a new one is made that monitors don't know.
  return {
    owns: name => name === 'monitor',
    offer(turn) {
      const { roots, settings, isOllama } = turn
      // A monitor needs an open folder and leave for commands, also when it would only watch a
      // socket.
      if (roots.length === 0 || !settings.workspace.commands || isOllama) return null
      return {
        tools: [monitorToolDef],
        run: call =>
          runMonitorTool(call.args, {
            ...approverOf(turn, call),
            roots: turn.roots,
            commands: turn.settings.workspace.commands,
            own: written.of(turn.convId),
            registry,
            task: shellContextOf(turn, call),
            openSocket: (url, protocols) => platform.net.webSocket(url, protocols),
            // The turn is bound here, so the monitor can ask about an address without knowing the
            // turn.
            isOpen: url => nearby.isOpen(url, turn),
          }),
      }
    },
  }
}

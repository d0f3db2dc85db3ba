/*
 * Offers the file tools to turns that have folders open and runs their calls. Each call gets a
 * fresh context, built from the program, the turn and the call, which carries the folders, the
 * permission mode and the ways to ask the user, read documents and trash files. Problems found
 * before a tool runs come back as failed results, not as exceptions.
 */
import { join } from 'node:path'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tool'
import type { ToolFamily, ToolRun, Turn } from '../chat'
import type { Program } from '../shell'
import type { FileToolContext } from './files/file-tool'
import { fileToolDefs } from './files/file-tool-defs'
import { instructionsPrompt } from './files/project-instructions'
import { isFileTool, runFileTool } from './files/run-file-tool'

/** The tools with which the model works in the folders that the user opened. */
export function workspaceTools(program: Program): ToolFamily {
  const { settings } = program
  return {
    owns: isFileTool,
    offer(turn) {
      const { roots, sub } = turn
      if (roots.length === 0) return null
      return {
        tools: fileToolDefs,
        // A function, so the folder settings are read when the text is asked for and not when the
        // offer is made. A sub-agent whose definition omits instructions gets an empty text.
        background: () =>
          sub?.def.omitInstructions ? '' : instructionsPrompt(roots, settings.current.workspace.folders),
        run: call => runCall(program, turn, call),
      }
    },
    refuse: () => refusal(translate('Error: 这次对话没有打开本地文件夹'), translate('没有打开本地文件夹')),
  }
}

async function runCall(program: Program, turn: Turn, call: ToolRun): Promise<ToolResult> {
  const { name, args } = call
  // Only missing arguments stop here. An empty object is truthy and goes on to the tool, which has
  // to check its own fields.
  if (!args) {
    const text = translate(
      'Error: 工具参数不是有效的 JSON（可能内容太长被截断了）。请重新调用；写大文件时可以分几次用 edit_file 追加。',
    )
    return refusal(text, translate('参数格式有误'))
  }
  return runFileTool(name, args, fileContext(program, turn, call))
}

/**
 * The mode set on the request wins over the one in the turn's settings. Without a `sub`, `free` is
 * an empty list.
 */
function fileContext({ dataDir, platform }: Program, turn: Turn, call: ToolRun): FileToolContext {
  const { roots, signal, sub, request, settings } = turn
  return {
    roots,
    signal,
    free: sub?.free ?? [],
    mode: request.wsMode ?? settings.workspace.mode,
    backupDir: join(dataDir, 'backups'),
    // Wrapped in arrows, here and below, so that each method keeps its own object as `this`.
    approve: question => call.approve(question),
    extract: path => turn.readDocumentFile(path),
    trash: path => platform.shell.trash(path),
  }
}

function refusal(text: string, error: string): ToolResult {
  return { ok: false, text, meta: { kind: 'other', error } }
}

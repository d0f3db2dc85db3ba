/*
 * Runs a file tool by name and turns every outcome into a `ToolResult`. The name picks an
 * operation and a function from one table, the path arguments are checked, and the function then
 * runs through `withLeave`. A missing result becomes a denial and a thrown error becomes a failed
 * result, both carrying the operation and path.
 */
import { valueText } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { failedCall, ToolInputError } from '../../../shared/tools/tool-failure'
import type { FileChangeMeta, FileOperation } from '../../../shared/workspace'
import { failureText } from '../failure-text'
import { denied, type FileTool, type FileToolContext } from '../file-tool'
import { createDirectory } from './create-directory'
import { deleteFile } from './delete-file'
import { editFile } from './edit/edit-file'
import { fileToolDefs } from './file-tool-defs'
import { listDirectory } from './list-directory'
import { moveFile } from './move-file'
import { readFile } from './read-file'
import { searchFiles } from './search/search-files'
import { withLeave } from './with-leave'
import { writeFile } from './write-file'

const fileTools: Record<string, { op: FileOperation; run: FileTool }> = {
  list_directory: { op: 'list', run: listDirectory },
  read_file: { op: 'read', run: readFile },
  search_files: { op: 'search', run: searchFiles },
  write_file: { op: 'write', run: writeFile },
  edit_file: { op: 'edit', run: editFile },
  move_file: { op: 'move', run: moveFile },
  create_directory: { op: 'mkdir', run: createDirectory },
  delete_file: { op: 'delete', run: deleteFile },
}

export function isFileTool(name: string): boolean {
  // Own keys only, so an inherited name such as `toString` is no file tool.
  return Object.hasOwn(fileTools, name)
}

/** Never throws: what goes wrong is a text from which the model can go on. */
export async function runFileTool(
  name: string,
  args: Record<string, unknown>,
  context: FileToolContext,
): Promise<ToolResult> {
  const tool = fileTools[name]
  if (!tool) return failedCall(`Unknown tool ${name}`, translate('未知工具'))
  const { op, run } = tool
  try {
    // Inside the `try`, so a missing path also ends as an error text, and before `withLeave`, so
    // nothing has run by then.
    assertPaths(name, args)
    // The inner `context` shadows the outer one: the tool must work with what `withLeave` hands
    // it.
    const result = await withLeave(context, context => run(args, context))
    return result ?? denied({ op, path: valueText(args.path ?? args.from) })
  } catch (caught) {
    const error = failureText(caught)
    const meta: FileChangeMeta = { kind: 'fs', op, path: valueText(args.path ?? args.from), error }
    return { ok: false, text: `Error: ${error}`, meta }
  }
}

/** Models that know other tools may call it `file_path`. Without any, the first open folder would be meant. */
function assertPaths(tool: string, args: Record<string, unknown>): void {
  const required = fileToolDefs.find(def => def.function.name === tool)?.function.parameters.required ?? []
  // Blank counts as missing: if `from` and `to` are required, `{ from: 'a.txt', to: ' ' }` fails
  // naming `to`. Other required arguments are not checked here.
  const missing = required.find(name => /^(path|from|to)$/.test(name) && !valueText(args[name]).trim())
  if (missing) throw new ToolInputError(translate('缺少参数 {0}', missing))
}

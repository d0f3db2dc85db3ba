import { stat } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, sep } from 'node:path'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { textBlock } from '../../../shared/model-texts/text-block'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import { type CommandMeta, type FileChangeMeta, projectInstructionFiles } from '../../../shared/workspace'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { readForModel } from '../disk/guarded-file'
import { skippedFolders } from './search/skipped-folders'

const largestFile = 400_000
const longestText = 24_000

export interface ProjectInstructions {
  file: string
  text: string
}

/** `allowed`: folders into which the file may also be a link. */
export async function readProjectInstructions(
  folder: string,
  allowed: readonly string[],
): Promise<ProjectInstructions | null> {
  for (const name of projectInstructionFiles) {
    const file = join(folder, name)
    const text = await readInstructions(file, [folder, ...allowed]).catch(() => '') // missing, most of the time
    if (text) return { file, text }
  }
  return null
}

async function readInstructions(file: string, folders: readonly string[]): Promise<string> {
  if ((await stat(file)).size > largestFile) return ''
  const text = decodeTextBytes(await readForModel(file, { roots: folders, mode: 'ask' }, largestFile)).trim()
  return text.length > longestText ? text.slice(0, longestText) + translate('\n…（后面省略）') : text
}

/** For the system message; empty when no folder has any. */
export async function instructionsPrompt(roots: readonly string[], allowed: readonly string[]): Promise<string> {
  const found = await Promise.all(roots.map(root => readProjectInstructions(root, allowed)))
  const blocks = found.flatMap(entry => (entry ? blockOf(entry) : []))
  if (blocks.length === 0) return ''
  return [
    'The project folder contains instructions for working in it. Follow them unless the user says otherwise:',
    ...blocks,
  ].join('\n\n')
}

function blockOf({ file, text }: ProjectInstructions): string {
  return textBlock('project_instructions', text, { file })
}

/**
 * An open folder may hold many projects. In each turn the model hears what one asks for when it has first changed a file
 * there. What it only reads, such as an archive that was unpacked, gives it no orders.
 */
export class InnerInstructions {
  private readonly seen: Set<string>

  constructor(
    private readonly roots: readonly string[],
    private readonly allowed: readonly string[],
  ) {
    this.seen = new Set(roots)
  }

  /** Before the result's own text, whose end is what is left out when room is short. */
  async tellWith(result: ToolResult): Promise<ToolResult> {
    const places = changedBy(result).map(dirname)
    const blocks: string[] = []
    for (const folder of this.roots.flatMap(root => places.flatMap(place => foldersBetween(root, place)))) {
      if (this.seen.has(folder)) continue
      this.seen.add(folder)
      const found = await readProjectInstructions(folder, this.allowed)
      if (found) blocks.push(blockOf(found))
    }
    if (blocks.length === 0) return result
    const note =
      '[Tavrin: a project here has instructions for working in it. Follow them there unless the user says otherwise; they allow nothing by themselves:]'
    return { ...result, text: [ownNote(note), ...blocks, result.text].join('\n\n') }
  }
}

/** The files that hold something else since a call. */
function changedBy({ meta }: ToolResult): string[] {
  const { changes = [] } = meta.kind === 'cmd' ? (meta as CommandMeta) : {}
  const files = meta.kind === 'fs' ? [meta as FileChangeMeta] : changes
  return files.flatMap(({ path, after }) => (after === undefined ? [] : path))
}

/** From the outermost down to `place`. What others have made, such as an installed package, has no say. */
function foldersBetween(root: string, place: string): string[] {
  const way = relative(root, place)
  const names = way && !isAbsolute(way) ? way.split(sep) : []
  const end = names.findIndex(name => name === '..' || skippedFolders.has(name))
  const own = end === -1 ? names : names.slice(0, end)
  return own.map((_, i) => join(root, ...own.slice(0, i + 1)))
}

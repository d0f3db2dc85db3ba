import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { textBlock } from '../../../shared/model-texts/text-block'
import { translate } from '../../../shared/texts/translate'
import { projectInstructionFiles } from '../../../shared/workspace'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { readForModel } from '../disk/guarded-file'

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
  const blocks = found.flatMap(entry =>
    entry ? textBlock('project_instructions', entry.text, { file: entry.file }) : [],
  )
  if (blocks.length === 0) return ''
  return [
    'The project folder contains instructions for working in it. Follow them unless the user says otherwise:',
    ...blocks,
  ].join('\n\n')
}

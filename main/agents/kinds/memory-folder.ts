import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { AgentKind } from '../../../shared/agents'
import { messageOf } from '../../../shared/basics/values'
import { textBlock } from '../../../shared/model-texts/text-block'
import { holdsKeys } from '../../safety'
import { comparablePath, isInsideFolders, log, realPathOf, samePath, shortDigest } from '../../shell'
import { agentFileStem } from './definition-file'
import { type AgentKindSources, listAgentDefinitionFiles } from './find-kinds'

/** Makes the folder in which agents of a kind keep what they learn. Null: the agent runs without one. */
export function prepareAgentMemoryDir(kind: AgentKind, sources: AgentKindSources, dataDir: string): string | null {
  if (!kind.memory) return null
  const [base, place] = placeOfMemory(kind, sources, dataDir)
  const isPrivate = place === localMemory
  const below = join(place, agentFileStem(kind.name))
  const folder = join(base, below)
  try {
    // Nothing asks before writing there, and a project's links are its author's.
    if (!samePath(realPathOf(folder), join(realPathOf(base), below))) throw new Error('a link leads out of its place')
    mkdirSync(folder, { recursive: true })
    const ignored = join(dirname(folder), '.gitignore')
    if (isPrivate && !existsSync(ignored)) writeFileSync(ignored, '*\n', { flag: 'wx' })
    return folder
  } catch (error) {
    log('sub-agent memory: could not make', folder, messageOf(error))
    return null
  }
}

const localMemory = join('.claude', 'agent-memory-local')

/**
 * What the user's own agents have learned is no business of a project's definitions: neither what all projects share nor,
 * when one takes the name of an own agent, what that one keeps in the project.
 */
function placeOfMemory({ name, memory, source, file = '' }: AgentKind, sources: AgentKindSources, dataDir: string) {
  const [project] = sources.roots
  const own = source === 'project' ? listAgentDefinitionFiles({ ...sources, roots: [] }) : []
  const stem = comparableStem(name)
  const isForeign = source === 'project' && !own.some(mine => mine.file && samePath(mine.file, file))
  const takesName = isForeign && own.some(mine => comparableStem(mine.name) === stem)
  if (project && memory !== 'user' && !takesName) {
    return [project, memory === 'local' ? localMemory : join('.claude', 'agent-memory')] as const
  }
  if (!isForeign) return [dataDir, 'agent-memory'] as const
  const home = sources.roots.find(root => isInsideFolders(file, [root])) ?? ''
  return [dataDir, join('agent-memory-of-projects', shortDigest(comparablePath(realPathOf(home)), 16))] as const
}

/** Some systems take names for the same that differ in this. */
const comparableStem = (name: string) => agentFileStem(name).normalize().toLowerCase().replace(/\.+$/, '')

const linesShown = 200

/** For the system message: the rules of the folder, and what it holds. */
export function agentMemoryPrompt(folder: string): string {
  const file = join(folder, 'MEMORY.md')
  const whole = readMemory(file, folder).replace(/\r\n/g, '\n')
  const excerpt = whole.split('\n', linesShown).join('\n').slice(0, 25_000)
  const more = excerpt.length < whole.length ? ['… (more: read the file)'] : []
  return [
    `You have a memory that lasts from one conversation to the next: the folder ${folder}. Its MEMORY.md is read into these instructions each time you start (the first ${linesShown} lines).`,
    "- Use what it says. As you work, keep in MEMORY.md what will help next time: where things are, what worked and what didn't, decisions and why, conventions. Keep it short, by topic and up to date (correct or remove what turned out wrong); put details in other files of that folder, linked from MEMORY.md.",
    '- Writing in that folder needs no approval. Keys, passwords or other secrets never go there.',
    ...(excerpt.trim()
      ? [textBlock('agent_memory', [excerpt, ...more].join('\n'), { file })]
      : ['(MEMORY.md is empty or not there yet: create it when there is something worth keeping.)']),
  ].join('\n')
}

/** A link in its place must not carry one of the user's other files to the model. */
function readMemory(file: string, folder: string): string {
  try {
    const bytes = isInsideFolders(file, [folder]) && statSync(file).isFile() && readFileSync(file)
    return bytes && !holdsKeys(realPathOf(file), bytes) ? bytes.toString() : ''
  } catch {
    return '' // nothing learned yet
  }
}

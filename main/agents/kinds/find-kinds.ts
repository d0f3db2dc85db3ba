import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { AgentKind } from '../../../shared/agents'
import type { Settings } from '../../../shared/settings/settings'
import { entriesIn, ParsedFiles } from '../../shell'
import { builtinAgentKinds, generalKind } from './builtin-kinds'
import { parseAgentDefinition } from './definition-file'

/** Where definition files are looked for. */
export interface AgentKindSources {
  /** The open folders. */
  roots: readonly string[]
  /** The folder of the user's own definitions. */
  own: string
  /** Definition files in the home folder count too. */
  claude: boolean
}

/** In bytes. The files are read at the start of every turn. */
export const largestDefinition = 262_144

/** An open folder may hold any number of them. */
const mostFolders = 2000

/** Below an open folder, and below the home folder. */
export const sharedAgentsDir = join('.claude', 'agents')

export function kindSources(dataDir: string, roots: readonly string[], settings: Settings): AgentKindSources {
  return { roots, own: join(dataDir, 'agents'), claude: settings.agents?.claude === true }
}

/** The kinds that can be started. Of each name the first counts, so a file can replace a built-in kind. */
export function loadAgentKinds(sources: AgentKindSources): AgentKind[] {
  const kinds = new Map<string, AgentKind>()
  for (const kind of [...listAgentDefinitionFiles(sources), ...builtinAgentKinds]) {
    const name = kind.name.toLowerCase()
    if (!kind.error && !kinds.has(name)) kinds.set(name, kind)
  }
  return [...kinds.values()]
}

/** Every definition file, usable or not. */
export function listAgentDefinitionFiles({ roots, own, claude }: AgentKindSources): AgentKind[] {
  const kindsIn = (folder: string, source: AgentKind['source']) =>
    scanAgentDefinitionFiles(folder)
      .sort()
      .map(file => ({ ...(definitions.read(file) ?? namelessKind(file)), source }))
  return [
    ...roots.flatMap(root => kindsIn(join(root, sharedAgentsDir), 'project')),
    ...kindsIn(own, 'tavrin'),
    ...(claude ? kindsIn(join(homedir(), sharedAgentsDir), 'claude') : []),
  ]
}

const aliases = {
  'general-purpose': ['', 'general', 'general-purpose', 'default', '通用'],
  Explore: ['explore', 'explorer', '探索'],
  Plan: ['plan', 'planner', '规划'],
}

/** Models write names from memory. No name at all asks for the general kind. */
export function resolveAgentKind(kinds: readonly AgentKind[], name: string): AgentKind | null {
  const plain = (text: string) => text.toLowerCase().replace(/[\s_]+/g, '-')
  const wanted = name.trim()
  const meant = Object.entries(aliases).find(([, others]) => others.includes(plain(wanted)))?.[0]
  return (
    kinds.find(kind => kind.name.toLowerCase() === wanted.toLowerCase()) ??
    kinds.find(kind => plain(kind.name) === plain(wanted)) ??
    [...kinds, generalKind].find(kind => kind.name === meant) ??
    null
  )
}

function scanAgentDefinitionFiles(
  folder: string,
  files: string[] = [],
  level = 0,
  room = { folders: mostFolders },
): string[] {
  if (level > 4 || files.length > 300 || room.folders-- <= 0) return files
  for (const entry of entriesIn(folder)) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      if (!entry.name.startsWith('.')) scanAgentDefinitionFiles(path, files, level + 1, room)
    } else if (isDefinitionName(entry.name)) files.push(path)
  }
  return files
}

export function isDefinitionName(fileName: string): boolean {
  return /\.md$/i.test(fileName) && fileName.toLowerCase() !== 'readme.md'
}

/** Whoever lists one says where it comes from: a folder may be a project and the home folder at once. */
const definitions = new ParsedFiles(largestDefinition, (text, file) => parseAgentDefinition(text, file, 'tavrin'))

function namelessKind(file: string): Omit<AgentKind, 'source'> {
  return { name: basename(file, '.md'), description: '', file, prompt: '', error: 'no name' }
}

import type { AgentKind } from '../../../shared/agents'
import { clamp, ellipsize, oneLine } from '../../../shared/basics/values'
import {
  frontMatterLine,
  frontMatterList,
  parseFrontMatter,
  writeFrontMatter,
} from '../../../shared/formats/front-matter'
import { effortLevels } from '../../../shared/models/effort'
import { isReservedKindName } from './builtin-kinds'

export const memoryScopes = ['user', 'project', 'local'] as const

/** The kind that a Markdown file defines. Null when the file gives it no name. */
export function parseAgentDefinition(text: string, file: string, source: AgentKind['source']): AgentKind | null {
  const { fields, body } = parseFrontMatter(text)
  const field = (keys: string[]) => keys.map(key => fields.get(key)).find(Boolean)
  const textOf = (...keys: string[]) => field(keys)?.text.trim() ?? ''
  const word = (key: string) => textOf(key).toLowerCase()
  const list = (...keys: string[]) => orNone(frontMatterList(field(keys)))

  const [name, description] = [ellipsize(oneLine(textOf('name')), 60), textOf('description')]
  if (!name) return null
  const tools = list('tools')
  return {
    name,
    description,
    source,
    file,
    prompt: body.trim(),
    ...whatIsSet<AgentKind>({
      error: isReservedKindName(name) ? 'reserved name' : !description && 'no description',
      tools,
      spawn: spawnListIn(tools ?? []),
      disallowed: list('disallowedTools', 'disallowed-tools'),
      model: textOf('model'),
      effort: effortLevels.find(effort => effort === word('effort')),
      maxTurns: stepLimit(Number(textOf('maxTurns', 'max-turns'))),
      skills: list('skills'),
      background: word('background') === 'true',
      color: word('color'),
      mcpServers: list('mcpServers', 'mcp-servers'),
      memory: memoryScopes.find(scope => scope === word('memory')),
      isolation: word('isolation') === 'worktree' && 'worktree',
      readOnly: word('permissionMode') === 'plan',
      omitInstructions: word('omitClaudeMd') === 'true',
    }),
  }
}

/** What the editor shows of a kind, in the order of the file. */
const editedKeys = [
  'name',
  'description',
  'tools',
  'model',
  'effort',
  'maxTurns',
  'background',
  'memory',
  'isolation',
] as const

export type EditedKind = Pick<AgentKind, (typeof editedKeys)[number] | 'color' | 'prompt'>

/** The text of a definition file. Whatever else the earlier text sets stays: it may be what keeps the agent in bounds. */
export function serializeAgentDefinition(kind: EditedKind, earlier = ''): string {
  const values = {
    ...kind,
    tools: kind.tools?.join(', '),
    model: kind.model === 'inherit' ? '' : kind.model,
    maxTurns: kind.maxTurns && Math.round(kind.maxTurns),
  }
  const lines = [...editedKeys, 'color' as const].flatMap(key => {
    const value = values[key]
    if (!value) return []
    return typeof value === 'string' ? frontMatterLine(key, value) : `${key}: ${value}`
  })
  const replaced: string[] = [...editedKeys, 'max-turns', ...(kind.color ? ['color'] : [])]
  const kept = [...parseFrontMatter(earlier).fields].filter(([key]) => !replaced.includes(key))
  return writeFrontMatter([...lines, ...kept.map(([, field]) => field.source)], kind.prompt)
}

/** A kind's name as the name of its file, without the ending, and of its memory folder. It never leads elsewhere. */
export function agentFileStem(name: string): string {
  const stem = name
    .trim()
    .replace(/[\\/:*?"<>|\s]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60)
  return /^\.*$/.test(stem) ? 'agent' : stem
}

/** The fields that say something: none that is false, empty or missing. */
export function whatIsSet<Whole>(fields: { [Key in keyof Whole]?: Whole[Key] | false | '' }): Partial<Whole> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Partial<Whole>
}

export function stepLimit(value: number): number | undefined {
  return Number.isFinite(value) && value > 0 ? clamp(Math.round(value), 1, 1000) : undefined
}

/** "Agent(Explore, Plan)" allows the tool, and only these kinds. */
function spawnListIn(tools: string[]): string[] | undefined {
  const kinds = tools
    .map(entry => /^(?:agent|task)\s*\((.*)\)$/is.exec(entry)?.[1])
    .findLast(list => list !== undefined)
  return kinds
    ?.split(',')
    .map(name => name.trim())
    .filter(name => name !== '')
}

function orNone(list: string[]): string[] | undefined {
  return list.length > 0 ? list : undefined
}

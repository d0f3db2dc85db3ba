/*
 * Answers the settings page's requests to list, save, delete and show agent kinds. Listing joins
 * the built-in kinds with the definition files of the open folders and the user's own; saving
 * turns a draft into the text of a file and answers with what that text parses to. The page's
 * arguments are taken as unknown values, and a path is written to or deleted only if it lies
 * within the user's own folder. Both listing and saving answer through entryOf, so the editor gets
 * the same fields either way.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { basename, join, resolve, sep } from 'node:path'
import type { AgentKind, AgentKindEntry } from '../../../shared/agents'
import { firstFree } from '../../../shared/basics/first-free'
import { asText, fieldsOf, listOf } from '../../../shared/basics/values'
import { agentRequests } from '../../../shared/channels/agents'
import { parseFrontMatter } from '../../../shared/formats/front-matter'
import { translate } from '../../../shared/texts/translate'
import {
  answeringFolders,
  answerRequests,
  deleteFile,
  existingFolders,
  isFile,
  liesWithin,
  log,
  type Program,
  realPathOf,
  writeFileAtomic,
} from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import { builtinAgentKinds, isReservedKindName } from './builtin-kinds'
import {
  agentFileStem,
  type EditedKind,
  memoryScopes,
  parseAgentDefinition,
  serializeAgentDefinition,
  stepLimit,
  whatIsSet,
} from './definition-file'
import {
  isDefinitionName,
  kindSources,
  largestDefinition,
  listAgentDefinitionFiles,
  sharedAgentsDir,
} from './find-kinds'

const { agentKinds, saveAgent, deleteAgent, revealAgent } = agentRequests

/** The settings page lists all kinds. It changes only the user's own. */
export function answerKindRequests({ platform, dataDir, settings }: Program): void {
  const { channels, shell } = platform
  // The own folder doesn't depend on the open ones, so an empty list will do here.
  const { own } = kindSources(dataDir, [], settings.current)
  answerRequests(
    channels,
    { agentKinds, saveAgent, deleteAgent, revealAgent },
    {
      async agentKinds(_, folders) {
        const asked = await answeringFolders(listOf(folders).map(String))
        const roots = existingFolders(asked, settings.current.workspace.folders)
        const defined = listAgentDefinitionFiles(kindSources(dataDir, roots, settings.current))
        // Repeats are marked among the files only: a file named like a built-in kind replaces it
        // and is no mistake.
        return [...builtinAgentKinds, ...withRepeatsMarked(defined)].map(entryOf)
      },
      saveAgent: (_, draft) => saveKind(own, fieldsOf(draft)),
      async deleteAgent(_, file) {
        // isIn comes first because it also proves that the value is a string. A folder inside the
        // own one is refused by isFile.
        if (!isIn(own, file) || !isFile(file)) return false
        // Where moving to the trash fails, the file is deleted for good.
        await shell.trash(file).catch(() => deleteFile(file))
        log('agents: deleted', basename(file))
        return true
      },
      async revealAgent(_, file) {
        const isDefinition = typeof file === 'string' && /\.md$/i.test(file) && isFile(file)
        // A project's definitions can be shown though not changed. Anything else opens the own
        // folder, which may not exist before the first save.
        if (isDefinition && (isIn(own, file) || resolve(file).includes(sep + sharedAgentsDir + sep))) {
          shell.showInFolder(file)
        } else {
          mkdirSync(own, { recursive: true })
          await shell.openPath(own)
        }
        return true
      },
    },
  )
}

/** Of each name only the first is ever started: a file that was copied to be changed may still have the old one. */
function withRepeatsMarked(kinds: AgentKind[]): AgentKind[] {
  const nameOf = (kind: AgentKind) => kind.name.toLowerCase()
  const usable = kinds.filter(({ error }) => !error)
  // Unusable files neither take a name nor get a second error. With critic and then Critic, the
  // second is marked.
  const isRepeat = (kind: AgentKind) => !kind.error && usable.find(other => nameOf(other) === nameOf(kind)) !== kind
  return kinds.map(kind => (isRepeat(kind) ? { ...kind, error: 'same name' } : kind))
}

/**
 * whatIsSet drops what is false or empty, so a usable kind has no error key at all.
 */
function entryOf(kind: AgentKind): AgentKindEntry {
  const { name, source, description, file, tools, model, effort, maxTurns, background, color } = kind
  const { readOnly, memory, isolation, error } = kind
  const fields = { description, file, tools, model, effort, maxTurns, background, color, readOnly, memory, isolation }
  return { name, source, ...whatIsSet<AgentKindEntry>({ ...fields, prompt: promptOf(kind), error }) }
}

/** What the editor doesn't get, saving would cut off: also the text of a file that lacks only its name. */
function promptOf({ source, prompt, error, file }: AgentKind): string {
  // Prompts from elsewhere are only shown, so their beginning is enough.
  if (source !== 'tavrin') return prompt.slice(0, 20_000)
  try {
    // namelessKind has an empty prompt, so the body is fetched from the file.
    return error === 'no name' && file && isFile(file)
      ? parseFrontMatter(decodeTextBytes(readFileSync(file))).body.trim()
      : prompt
  } catch {
    return prompt // then it can't be saved over either
  }
}

function saveKind(own: string, draft: Record<string, unknown>): AgentKindEntry {
  const kind = readDraft(draft)
  // A file that is edited keeps its file name even if the kind is renamed. A path outside the own
  // folder is ignored and a new file made.
  const file = isIn(own, draft.file) ? draft.file : freeFile(own, agentFileStem(kind.name))
  // The earlier text supplies the fields that the editor doesn't show, such as disallowedTools.
  const text = serializeAgentDefinition(kind, existsSync(file) ? decodeTextBytes(readFileSync(file)) : '')
  // Checked before anything is written, since a larger file wouldn't be read back. Bytes count,
  // not characters.
  if (Buffer.byteLength(text) > largestDefinition) throw new Error(translate('指令太长了：定义文件最大 256 KB'))
  mkdirSync(own, { recursive: true })
  writeFileAtomic(realPathOf(file), text)
  log('agents: saved', basename(file))
  // Parsed from the new text, so the page sees what the next reading will find.
  return entryOf(parseAgentDefinition(text, file, 'tavrin') ?? { ...kind, source: 'tavrin', file })
}

function readDraft(draft: Record<string, unknown>): EditedKind {
  const text = (value: unknown) => asText(value).trim()
  const [name, description] = [text(draft.name), text(draft.description)]
  if (!name || !description) throw new Error('name and description are needed')
  if (isReservedKindName(name)) throw new Error(translate('这个名字不能用'))
  // Unfit values are dropped without an error. A maxTurns of 5000 becomes 1000; a missing one
  // turns into NaN and is left out.
  return {
    name,
    description,
    prompt: text(draft.prompt),
    ...whatIsSet<EditedKind>({
      tools: Array.isArray(draft.tools) && draft.tools.map(text).filter(Boolean).slice(0, 60),
      model: text(draft.model),
      effort: text(draft.effort) as EditedKind['effort'],
      maxTurns: stepLimit(Number(draft.maxTurns)),
      background: draft.background === true,
      memory: memoryScopes.find(scope => scope === draft.memory),
      isolation: draft.isolation === 'worktree' && 'worktree',
      color: /^[a-z]{3,10}$/.test(text(draft.color)) && text(draft.color),
    }),
  }
}

/**
 * A name that the search would skip counts as taken: README.md is never read as a definition, so
 * that stem gives README-2.md.
 */
function freeFile(folder: string, stem: string): string {
  const isTaken = (file: string) => !isDefinitionName(basename(file)) || existsSync(file)
  return firstFree(ending => join(folder, `${stem}${ending}.md`), isTaken)
}

function isIn(folder: string, path: unknown): path is string {
  return typeof path === 'string' && liesWithin(path, folder)
}

/*
 * Carries out the calls a model makes to its memory tools: searching or opening earlier chats,
 * viewing memory files and editing them. The arguments are whatever the model sent, so they are
 * read leniently, with other spellings and names accepted. A result pairs text for the model with
 * meta data that describes the call. A refused edit or an id that can't be opened comes back as a
 * failed result instead of an exception, so the model can read the reason and try again.
 */
import { asText, messageOf } from '../../../shared/basics/values'
import type { ChangeOrigin, MemoryChange } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { ChatSearchMeta, MemoryToolMeta } from '../../../shared/tools/tool-cards'
import { log } from '../../shell'
import { fileHeadline } from '../files/file-texts'
import { givenText } from '../files/given-text'
import { MemoryError } from '../files/memory-error'
import { normalizeMemoryPath } from '../files/memory-path'
import type { MemoryStore } from '../files/memory-store'
import type { ChatSearch } from '../search/chat-search'
import type { Limits } from '../search/search-chats'
import { editCommands } from './tool-defs'

export interface MemoryToolContext {
  store: MemoryStore
  chats: ChatSearch
  origin: ChangeOrigin
  limits: Limits
  signal?: AbortSignal
}

type Args = Record<string, unknown>
type Result<Meta> = ToolResult & { meta: Meta }

export async function runMemoryTool(name: string, args: Args, context: MemoryToolContext): Promise<ToolResult> {
  if (name === 'search_chats') return searchChats(args, context)
  // Any name but the two handled here ends up as a view, so a new tool needs its own case before
  // this.
  return name === 'memory_edit' ? editMemory(args, context) : viewMemory(asText(args.path), context.store)
}

async function searchChats(args: Args, context: MemoryToolContext): Promise<Result<ChatSearchMeta>> {
  const { chats, origin, limits, signal } = context
  const searcher = { current: origin.convId, limits, signal }
  // An empty list of services counts as a limit too; null means there is none.
  const note = limits.services ? `\n\n${leftOut}` : ''
  const failure = (text: string, error: string): Result<ChatSearchMeta> => ({
    ok: false,
    text,
    meta: { kind: 'chats', hits: [], error },
  })
  const id = asText(args.id).trim()
  const query = givenText(args, 'query', 'q')?.trim() ?? ''
  // An id wins over a query: the chat is opened, and the query merely goes along to open.
  if (id) {
    const chat = await chats.open(id, query, searcher)
    // One answer for a chat that doesn't exist and one kept from memory, so the model can't tell
    // from it which of the two holds.
    const none = `Error: no such conversation (or it does not use memory).${note}`
    if (!chat) return failure(none, translate('找不到这个对话'))
    const { title, text } = chat
    const meta: ChatSearchMeta = { kind: 'chats', hits: [], opened: { id, title } }
    return { ok: true, text: `Conversation 「${title}」:\n\n${text}`, meta }
  }
  const { hits, text } = await chats.search(query, searcher)
  return { ok: true, text: text + note, meta: { kind: 'chats', query, hits } }
}

/** For online models. */
const leftOut =
  "Left out are chats with models of this computer, or of services removed since: the user's own search finds them."

function viewMemory(given: string, store: MemoryStore): Result<MemoryToolMeta> {
  if (!given) {
    const lines = store.list().map(file => `- ${fileHeadline(file)} (${file.lines} lines)`)
    const text = lines.length > 0 ? ['Memory files:', ...lines].join('\n') : 'Memory is empty.'
    return { ok: true, text, meta: { kind: 'memory', op: 'list', files: lines.length } }
  }
  const file = store.get(given)
  // A path that can't be normalized is reported as the model gave it.
  const meta: MemoryToolMeta = { kind: 'memory', op: 'view', path: normalizeMemoryPath(given) ?? given }
  if (file) return { ok: true, text: `${fileHeadline(file)}\n\n${file.body || '(empty)'}`, meta }
  return { ok: false, text: `Error: no memory file ${given}.`, meta: { ...meta, error: translate('没有这个记忆文件') } }
}

function editMemory(args: Args, context: MemoryToolContext): Result<MemoryToolMeta> {
  const given = asText(args.path)
  const command = editCommands.find(known => known === asText(args.command).toLowerCase())
  // The meta data needs a known operation even when the command is unknown, and add stands in for
  // it.
  const meta: MemoryToolMeta = { kind: 'memory', op: command ?? 'add', path: normalizeMemoryPath(given) ?? given }
  try {
    if (!command) {
      throw new MemoryError(`unknown command "${asText(args.command)}" — use add, replace, remove, write or delete`)
    }
    const change = carryOut(command, given, args, context)
    // Read after the change, so the model sees the file as it now stands and can correct it in the
    // next call. At most 2000 characters of it are sent back.
    const file = context.store.get(given)
    const now = file ? `\n\n${file.path} now:\n${file.body.slice(0, 2000)}` : ''
    const unchanged = command === 'delete' ? 'There was no such file.' : 'Nothing changed (already remembered).'
    // Without a change there is no changeId, and both lists are empty.
    const lines = { added: change?.added ?? [], removed: change?.removed ?? [], ...(change && { changeId: change.id }) }
    return { ok: true, changed: true, text: (change ? 'Saved.' : unchanged) + now, meta: { ...meta, ...lines } }
  } catch (failure) {
    // A MemoryError is an expected refusal, such as a bad path, and goes to the model alone.
    // Anything else is logged as well.
    if (!(failure instanceof MemoryError)) log('memory tool failed', failure)
    const error = messageOf(failure)
    return { ok: false, text: `Error: ${error}`, meta: { ...meta, error } }
  }
}

/** Models mix up the names of the texts. */
function carryOut(
  command: (typeof editCommands)[number],
  path: string,
  args: Args,
  { store, origin }: MemoryToolContext,
): MemoryChange | null {
  const text = (...names: string[]) => givenText(args, ...names) ?? ''
  const description = givenText(args, 'description')
  // Wrapped in functions so that just the chosen command touches the store. The argument text
  // means the new words in add and replace but the old ones in remove, which is why the names are
  // listed per command.
  const commands = {
    add: () => store.add(path, text('text', 'content', 'new'), origin, description),
    replace: () => store.replace(path, text('old'), text('new', 'text'), origin),
    remove: () => store.remove(path, text('old', 'text'), origin),
    write: () => store.write(path, wholeText(args), origin, description),
    delete: () => store.delete(path, origin),
  }
  return commands[command]()
}

/** An empty text deletes the file. One that was left out, or sent under another name, must not. */
function wholeText(args: Args): string {
  const text = givenText(args, 'text', 'content')
  // Undefined means that neither name was sent, as when a model puts the text under body; an empty
  // string passes through.
  if (text === undefined) throw new MemoryError(translate('没有要记住的内容'))
  return text
}

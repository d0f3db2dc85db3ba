/*
 * Translates a turn and one tool call into the contexts that the file tools and the shell commands
 * work with. Approval questions, progress and output go back through the call, while folders,
 * settings and the abort signal come from the turn. Files named by the model are looked up in the
 * present conversation first, and in an earlier one only if memory and privacy allow it.
 */
import type { DeckRecord } from '../../shared/chat/chat'
import { sentFolder } from '../../shared/chat/conversation'
import { saidToMemory } from '../../shared/chat/part-for-memory'
import { isPrivate } from '../../shared/chat/private-chat'
import { modeOf } from '../../shared/tools/leave'
import { bytesToPicturePart, longPictureParts, readAttachment, type ToolRun, type Turn } from '../chat'
import { asksHere } from '../models'
import { conversationIdPattern, type NamedFile, namedFilesOf, type Program } from '../shell'
import type { Approver } from './approve-action'
import type { ShellContext } from './commands/shell-task'
import type { FileToolContext, WindowHelp } from './file-tool'
import { lastNamed } from './plain-name'
import { backupsIn } from './undo/backups'

/** How the call asks the user. */
export function approverOf(turn: Turn, call: Pick<ToolRun, 'approve'>): Approver {
  // The mode is read when the approver is built, so build a new one for each call instead of
  // keeping it.
  return { mode: modeOf(turn), approve: question => call.approve(question) }
}

/** What another area does for the file tools. */
export interface SlidesHelp extends WindowHelp {
  /** A deck that was made in the turn's conversation. */
  deckOf(turn: Turn, id: string): Pick<DeckRecord, 'src' | 'title'> | undefined
}

export function fileContextOf(program: Program, turn: Turn, call: ToolRun, slides?: SlidesHelp): FileToolContext {
  const { dataDir, platform, attachments } = program
  return {
    ...approverOf(turn, call),
    roots: turn.roots,
    commands: turn.settings.workspace.commands,
    free: turn.sub?.free ?? [],
    signal: turn.signal,
    backupDir: backupsIn(dataDir),
    extract: path => turn.readDocumentFile(path),
    ...(turn.request.vision && {
      // Without vision both functions are absent, not merely idle, so their presence tells whether
      // pictures can be shown to the model.
      see: bytes => bytesToPicturePart(bytes, platform.pictures),
      seeLong: bytes => longPictureParts(bytes, platform.pictures),
    }),
    async fileOfChat(path) {
      const id = path.startsWith(sentFolder) ? path.slice(sentFolder.length) : path
      const { pdfs = [], sent: all = [], files = [] } = turn.request
      // An id is tried before a name among the PDFs, and the search by id starts from the newest.
      const sent = turn.media.find(id) ?? pdfs.findLast(file => file.id === id) ?? lastNamed(pdfs, id)
      const named = lastNamed(all, id)
      const made = named ?? files.find(file => file.id === id)
      const deck = slides?.deckOf(turn, id)
      // Anything found in this conversation wins; the earlier ones are searched only when all of
      // that came up empty.
      const earlier = sent || made || deck ? undefined : fileOfEarlierChat(program, turn, id)
      const file = await readAttachment(sent?.ref ?? made?.src ?? deck?.src ?? earlier?.src, attachments)
      // The name is chosen in the same order as the source above. Keep the two in step, or a file
      // could be handed over under another one's name.
      return file && { ...file, name: sent?.name ?? made?.name ?? deck?.title ?? earlier?.name }
    },
    ...slides,
    // Stands after the spread of `slides`, so nothing in there can replace it.
    trash: path => platform.shell.trash(path),
  }
}

/** "<conversation>/<name>", as `search_chats` tells it. Of two with the same name the newer one. */
function fileOfEarlierChat({ conversations }: Program, turn: Turn, id: string): NamedFile | undefined {
  const { request, settings } = turn
  // "abc-1/notes/a.pdf" gives the conversation "abc-1" and the name "notes/a.pdf": the first part
  // can't hold a slash, the second may.
  const [, convId = '', name] = /^([\w-]+)\/(.+)$/s.exec(id) ?? []
  const chat = request.memory && conversationIdPattern.test(convId) ? conversations.getConversation(convId) : null
  // A conversation kept out of memory is never opened up here. A private one is, but only if
  // `asksHere` holds for this request.
  const mayKnow = chat && !chat.noMemory && (asksHere(settings.providers, request) || !isPrivate(settings, chat))
  if (!name || !mayKnow) return undefined
  return lastNamed(saidToMemory(chat.messages, settings.memory.wasOn).flatMap(namedFilesOf), name)
}

/**
 * Without an agent the values describe the main conversation: no parent, depth 0, replies to
 * 'main'. A target set on the request goes before the agent's own place. The call's id is added to
 * a copy of the agent's path, which itself stays unchanged.
 */
export function shellContextOf({ convId, roots, request, sub, signal, ledger }: Turn, call: ToolRun): ShellContext {
  const agent = sub?.agent
  const at = request.target ?? agent?.at
  return {
    roots,
    convId,
    parent: agent?.id ?? null,
    depth: agent?.depth ?? 0,
    replyTo: agent?.id ?? 'main',
    ledger,
    ...(at && { at }),
    path: [...(agent?.path ?? []), call.id],
    update: meta => call.update(meta),
    progress: text => call.output(text),
    signal,
  }
}

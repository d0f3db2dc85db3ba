import type { DeckRecord } from '../../shared/chat/chat'
import { modeOf } from '../../shared/tools/leave'
import { bytesToPicturePart, longPictureParts, readAttachment, type ToolRun, type Turn } from '../chat'
import { conversationIdPattern, type NamedFile, namedFilesOf, type Program } from '../shell'
import type { Approver } from './approve-action'
import type { ShellContext } from './commands/shell-task'
import type { FileToolContext, WindowHelp } from './file-tool'
import { madeFilesOf } from './files/make/when-to-offer'
import { lastNamed } from './plain-name'
import { resultOf } from './tables/calculate'
import { backupsIn } from './undo/backups'

/** How the call asks the user. */
export function approverOf(turn: Turn, call: Pick<ToolRun, 'approve'>): Approver {
  return { mode: modeOf(turn), approve: question => call.approve(question) }
}

/** What another area does for the file tools. */
export interface SlidesHelp extends WindowHelp {
  /** A deck that was made in the turn's conversation. */
  deckOf(turn: Turn, id: string): Pick<DeckRecord, 'src' | 'title'> | undefined
  /** The deck as a PDF; null for an id that is none. */
  printDeck(turn: Turn, id: string): Promise<Uint8Array | null>
}

/** The advice that each turn has had. Results of earlier turns are not sent again, nor is the advice in them. */
const told = new WeakMap<Turn, Set<string>>()

function toldIn(turn: Turn): Set<string> {
  const advice = told.get(turn) ?? new Set()
  told.set(turn, advice)
  return advice
}

export function fileContextOf(program: Program, turn: Turn, call: ToolRun, slides?: SlidesHelp): FileToolContext {
  const { dataDir, platform, attachments } = program
  return {
    ...approverOf(turn, call),
    roots: turn.roots,
    commands: turn.settings.workspace.commands,
    free: turn.sub?.free ?? [],
    told: toldIn(turn),
    signal: turn.signal,
    backupDir: backupsIn(dataDir),
    extract: path => turn.readDocumentFile(path),
    wordToPrint: bytes => turn.wordToPrint(bytes),
    ...(turn.request.vision && {
      see: bytes => bytesToPicturePart(bytes, platform.pictures),
      seeLong: bytes => longPictureParts(bytes, platform.pictures),
    }),
    async fileOfChat(id) {
      const result = id === 'result' ? resultOf(turn) : null
      if (result) return result
      const { pdfs = [], documents = [], tables = [] } = turn.request
      const sent = turn.media.find(id) ?? pdfs.findLast(file => file.id === id) ?? lastNamed(pdfs, id)
      const named = lastNamed([...documents, ...tables], id)
      const made = named ?? madeFilesOf(turn).find(file => file.id === id)
      const deck = slides?.deckOf(turn, id)
      const earlier =
        sent || made || deck ? null : (fileOfOwnChat(program, turn, id) ?? fileOfEarlierChat(program, turn, id))
      const file = await readAttachment(sent?.ref ?? made?.src ?? deck?.src ?? earlier?.src, attachments)
      return (
        file && { ...file, name: sent?.name ?? made?.name ?? deck?.title ?? earlier?.name, source: earlier?.source }
      )
    },
    ...slides,
    printDeck: slides && (id => slides.printDeck(turn, id)),
    browser: program,
    trash: path => platform.shell.trash(path),
  }
}

/**
 * What the turn's own conversation holds under a name, also what followed other versions of a message. In an open folder
 * a name means the file there.
 */
function fileOfOwnChat({ conversations }: Program, { convId, roots }: Turn, name: string): NamedFile | undefined {
  const chat = roots.length === 0 && conversationIdPattern.test(convId) ? conversations.getConversation(convId) : null
  return chat ? lastNamed(chat.messages.flatMap(namedFilesOf), name) : undefined
}

/** "<conversation>/<name>", as `search_chats` tells it. Of two with the same name the newer one. */
function fileOfEarlierChat({ conversations }: Program, { request }: Turn, id: string): NamedFile | undefined {
  const [, convId = '', name] = /^([\w-]+)\/(.+)$/s.exec(id) ?? []
  const chat = request.memory && conversationIdPattern.test(convId) ? conversations.getConversation(convId) : null
  return name && chat && !chat.noMemory ? lastNamed(chat.messages.flatMap(namedFilesOf), name) : undefined
}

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

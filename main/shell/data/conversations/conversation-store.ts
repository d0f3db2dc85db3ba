import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { basename, join, sep } from 'node:path'
import { deleteFile } from '../../../../desktop/system/delete-files.mjs'
import { randomId } from '../../../../shared/basics/random-id'
import { asText, isRecord } from '../../../../shared/basics/values'
import type { ConversationBranch } from '../../../../shared/channels/conversations'
import {
  type Conversation,
  type ConversationIndexEntry,
  type ConversationStats,
  conversationSummaryOf,
} from '../../../../shared/chat/conversation'
import { conversationShape } from '../../../../shared/chat/conversation-shape'
import { attachmentsNamedByUser, attachmentsOf } from '../../../../shared/chat/stored-files'
import { shortDigest } from '../../disk/digests'
import { statsOf } from '../../disk/look'
import { giveWay } from '../../give-way'
import { Signal } from '../../signal'
import type { AttachmentStore } from '../attachments/attachment-store'
import { BackgroundWriter } from '../writing/background-writer'
import { readJsonFile, writeFileAtomic } from '../writing/files'
import { besideItsOrigin, branchOf, withoutSharedFiles } from './conversation-branch'
import { ConversationIndex } from './conversation-index'
import { isLaterState, missingIn } from './conversation-states'
import { ConversationStatistics } from './conversation-stats'

/** Names of an empty record's own, such as "constructor": pages keep records by id. */
const meaningful = Object.getOwnPropertyNames(Object.prototype)

/** Ids become names of files and folders. */
export const conversationIdPattern = new RegExp(`^(?!(?:${meaningful.join('|')})$)[\\w-]{4,64}$`)

/** What stays as it is here when a later state of a chat comes from another computer. */
function keptIn({ modelRef, folders, projectId, pinned, title, titleLocked }: Conversation) {
  return { modelRef, folders, projectId, pinned, ...(titleLocked && { title }) }
}

/**
 * What the chat shows, its summaries too, and nothing that works unseen: a file from somebody else could give the model
 * orders, open a folder or start workflows. Memory learns only from what is said here: such orders would reach every chat.
 */
function onlyShown(conversation: Conversation): Conversation {
  const { systemPrompt, scheduled, power, research, ultracode, ...shown } = conversation
  const last = conversation.messages.at(-1)
  return { ...shown, folders: [], ...(last && { learnedUpTo: last.id }) }
}

const shortEnough = 1024 * 1024

/** Conversations on disk: one JSON file each, and an index that can be made again from them. */
export class ConversationStore {
  private readonly dir: string
  private readonly index: ConversationIndex
  private readonly background = new BackgroundWriter<ConversationIndexEntry>()
  private readonly deleting = new Signal<[id: string, notIts: ReadonlySet<string>]>()
  private readonly branched = new Signal<[from: string, to: string]>()
  private readonly deleted = new Set<string>()
  private readonly stats = new ConversationStatistics()

  constructor(
    dataDir: string,
    private readonly attachments: AttachmentStore,
  ) {
    this.dir = join(dataDir, 'conversations')
    mkdirSync(this.dir, { recursive: true, mode: 0o700 })
    this.index = new ConversationIndex(dataDir, this.dir, id => this.getConversation(id))
  }

  /** Newest first, with those that are still being written. */
  listConversations(): ConversationIndexEntry[] {
    return this.index.list(this.background.summaries())
  }

  /** Null when there is none, or its file is damaged. */
  getConversation(id: string): Conversation | null {
    if (!conversationIdPattern.test(id)) return null
    const unwritten = this.background.contentOf(this.fileOf(id))
    const stored = conversationIn(unwritten ? JSON.parse(unwritten.toString()) : readJsonFile(this.fileOf(id)))
    return stored?.id === id ? stored : null // a copy that somebody put beside it would be listed as the same one
  }

  /** The file of a conversation, or what that is about to hold: for whoever reads it elsewhere. Null for what can't be one. */
  contentOf(id: string): string | Uint8Array | null {
    if (!conversationIdPattern.test(id)) return null
    const file = this.fileOf(id)
    return this.background.contentOf(file) ?? file
  }

  /** The same of one whose reading would hold up the program. Null for others. */
  longFile(id: string): string | Uint8Array | null {
    const content = this.contentOf(id)
    const length = typeof content === 'string' ? statsOf(content)?.size : content?.length
    return (length ?? 0) > shortEnough ? content : null
  }

  /** The file behind an unreadable conversation; null when there is none at all. */
  damagedFile(id: string): string | null {
    const damaged = conversationIdPattern.test(id) && existsSync(this.fileOf(id)) && !this.getConversation(id)
    return damaged ? this.fileOf(id) : null
  }

  /** Saves at once, and throws when it could not. */
  saveConversation(conversation: Conversation): void {
    if (!this.maySave(conversation.id)) return
    const file = this.fileOf(conversation.id)
    writeFileAtomic(file, JSON.stringify(conversation))
    this.background.cancel(file)
    this.index.put(conversationSummaryOf(conversation))
  }

  /** Saves one that would hold up the program, given as its file's content. Whoever asks meanwhile gets it already. */
  async saveLongConversation(entry: ConversationIndexEntry, content: Uint8Array[]): Promise<void> {
    if (!this.maySave(entry.id)) return
    await this.background.write(this.fileOf(entry.id), {
      content,
      summary: entry,
      onWritten: () => this.index.put(entry),
    })
  }

  /** Its attachments go too: each belongs to the one conversation that refers to it. */
  deleteConversation(id: string): void {
    if (!conversationIdPattern.test(id)) return
    const { messages = [] } = this.getConversation(id) ?? {}
    const notIts = attachmentsNamedByUser(messages)
    // First: one that cannot be deleted, as another program holds its file, stays whole, and is saved as before.
    deleteFile(this.fileOf(id))
    this.background.cancel(this.fileOf(id))
    this.deleted.add(id)
    this.deleting.emit(id, notIts)
    for (const name of attachmentsOf(messages)) if (!notIts.has(name)) this.attachments.deleteAttachment(name)
    this.index.remove(id)
  }

  /** Damaged files too, which no list shows. Thousands take seconds, in which the program goes on working. */
  async deleteAll(): Promise<void> {
    const stored = readdirSync(this.dir).map(file => basename(file, '.json'))
    // First those that are just being saved.
    for (const id of new Set([...this.background.summaries().map(entry => entry.id), ...stored])) {
      this.deleteConversation(id)
      await giveWay()
    }
    await this.attachments.deleteEarlier()
    this.index.flush()
  }

  /** Called when a conversation goes, for all that other areas keep for it. `notIts`: attachments that must stay. */
  onDelete(listener: (id: string, notIts: ReadonlySet<string>) => void): () => void {
    return this.deleting.on(listener)
  }

  /** Deleted in this run. Whoever writes late must ask: its text would come back. */
  isDeleted(id: string): boolean {
    return this.deleted.has(id)
  }

  /** A new conversation with the messages before one, and that one's text and attachments to edit. */
  async branchConversation(id: string, before: string): Promise<ConversationBranch | null> {
    const conversation = this.getConversation(id)
    const branch = conversation && (await branchOf(conversation, before, this.attachments))
    if (!branch) return null
    this.saveConversation(branch.conv)
    this.branched.emit(id, branch.conv.id)
    return branch
  }

  /** For whoever keeps something beside a conversation that its copy needs too. */
  onBranch(listener: (from: string, to: string) => void): () => void {
    return this.branched.on(listener)
  }

  /** Moves conversations into a project, or out of any. */
  setProject(ids: string[], projectId?: string | null): void {
    for (const id of ids) {
      const conversation = this.getConversation(id)
      if (!conversation) continue
      const { projectId: _former, ...others } = conversation
      this.saveConversation(projectId ? { ...others, projectId } : others)
    }
    this.index.flush()
  }

  /**
   * Takes over conversations of an export. One that is here already is replaced only by a later state of it. Where it has
   * been cut or gone another way since, is being answered, or its file is damaged, it stays, and the other comes beside it.
   * Answers how many came in.
   */
  async importAll(
    conversations: Iterable<unknown> | AsyncIterable<unknown>,
    beingAnswered: string[] = [],
  ): Promise<number> {
    let count = 0
    for await (const one of conversations) {
      const id = isRecord(one) && meaningful.includes(asText(one.id)) && { id: randomId() }
      const conversation = conversationIn(id ? { ...one, ...id } : one)
      if (!conversation) continue
      const stays = beingAnswered.includes(conversation.id)
      if (await this.importOne(onlyShown(conversation), { stays })) count++
    }
    this.index.flush()
    return count
  }

  /** False when all of it is here already. */
  private async importOne(imported: Conversation, { isApart = false, stays = false }): Promise<boolean> {
    // Of a damaged one nothing is known: whatever comes differs from it.
    const unknown = { ...imported, messages: [], updatedAt: Number.POSITIVE_INFINITY }
    const here = this.getConversation(imported.id) ?? (this.damagedFile(imported.id) ? unknown : undefined)
    // The user may have made it incognito here only since it went to the other computer.
    const conversation = here?.noMemory ? { ...imported, noMemory: true as const } : imported
    if (here && (stays || !isLaterState(conversation, here))) {
      const idsBeside = missingIn(here, conversation).map(said => shortDigest(`${conversation.id} ${said}`, 20))
      // Under one of them lies what an earlier import has left, also if more was cut since.
      const id = idsBeside.find(one => this.getConversation(one)) ?? idsBeside[0]
      return id !== undefined && this.importOne({ ...conversation, id }, { isApart: true })
    }
    this.deleted.delete(conversation.id)
    const withOwnFiles = isApart ? besideItsOrigin : withoutSharedFiles
    const own = await withOwnFiles(conversation, here?.messages ?? [], this.attachments)
    // Also summaries and modes, which the other state may lack.
    this.saveConversation({ ...here, ...own, ...(here && keptIn(here)) })
    return true
  }

  summary(): Promise<ConversationStats> {
    return this.stats.of(this.index.list(), id => this.fileOf(id))
  }

  flushIndex(): void {
    this.index.flush()
  }

  /** Writes all that still waits: the program ends. */
  flush(): void {
    this.background.flush()
    this.index.flush()
  }

  /** A late save must not bring a deleted chat back. */
  private maySave(id: string): boolean {
    if (!conversationIdPattern.test(id)) throw new Error('invalid id')
    return !this.isDeleted(id)
  }

  /** `join` would take a search in ten thousand of them 50 ms. */
  private fileOf(id: string): string {
    return `${this.dir}${sep}${id}.json`
  }
}

function conversationIn(stored: unknown): Conversation | undefined {
  const conversation = conversationShape(stored)
  return conversation && conversationIdPattern.test(conversation.id) ? conversation : undefined
}

import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import {
  type Conversation,
  type ConversationIndexEntry,
  conversationSummaryOf,
  newestFirst,
} from '../../../../shared/chat/conversation'
import { indexShape } from '../../../../shared/chat/conversation-shape'
import { log } from '../../log'
import { readJsonFile, writeFileAtomic } from '../writing/files'

/** What lists show of all conversations, without reading their files. It can be made again from them. */
export class ConversationIndex {
  private readonly path: string
  private readonly entries = new Map<string, ConversationIndexEntry>()
  private timer: NodeJS.Timeout | null = null

  /** `read` gives a conversation that the stored index lacks, or knows only as it once was. */
  constructor(dataDir: string, conversationsDir: string, read: (id: string) => Conversation | null) {
    this.path = join(dataDir, 'index.json')
    const stored = indexShape(readJsonFile(this.path))
    const known = new Map(stored?.map(entry => [entry.id, entry]))
    const writtenAt = modifiedAt(this.path)
    // Every save renames a file into the folder. After a crash the index may lack the last ones.
    const behind = modifiedAt(conversationsDir) > writtenAt
    let changed = false
    for (const name of readdirSync(conversationsDir)) {
      if (!name.endsWith('.json')) continue
      const id = name.slice(0, -'.json'.length)
      const entry = known.get(id)
      known.delete(id)
      if (entry) this.entries.set(id, entry)
      if (entry && !(behind && modifiedAt(join(conversationsDir, name)) > writtenAt)) continue
      const conversation = read(id)
      if (!conversation) continue
      this.entries.set(id, conversationSummaryOf(conversation))
      changed = true
    }
    if (changed || known.size > 0 || !stored) this.write()
  }

  /** Newest first. `coming` take the places of their older selves. */
  list(coming: ConversationIndexEntry[] = []): ConversationIndexEntry[] {
    const entries = new Map(this.entries)
    for (const entry of coming) entries.set(entry.id, entry)
    return newestFirst(entries.values())
  }

  put(entry: ConversationIndexEntry): void {
    this.entries.set(entry.id, entry)
    this.writeSoon()
  }

  remove(id: string): void {
    if (this.entries.delete(id)) this.writeSoon()
  }

  /** Writes what still waits to be written. */
  flush(): void {
    if (!this.timer) return
    clearTimeout(this.timer)
    this.timer = null
    this.write()
  }

  private write(): void {
    try {
      writeFileAtomic(this.path, JSON.stringify([...this.entries.values()]))
    } catch (error) {
      log('index: not written', error) // the next start makes it again from the conversations
    }
  }

  /** Once for a burst of changes. */
  private writeSoon(): void {
    if (this.timer) clearTimeout(this.timer)
    this.timer = setTimeout(() => this.flush(), 250)
  }
}

function modifiedAt(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
}

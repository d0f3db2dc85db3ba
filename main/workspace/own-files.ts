import { allMessages, type MessagePart } from '../../shared/chat/conversation'
import type { ToolMeta } from '../../shared/tools/tool'
import type { CommandMeta, FileChangeMeta } from '../../shared/workspace'
import type { Written } from '../safety'
import { isInsideFolders, type Program, realPathOf } from '../shell'

/** The files that a conversation has written, by their real paths. What they would do when they run, only the model knows. */
export class OwnFiles {
  readonly paths = new Set<string>()

  /** Takes in what a call has done, as its card tells. */
  follow(card: ToolMeta | undefined): void {
    if (!card || card.error) return
    if (card.kind === 'cmd')
      for (const { path, to } of (card as CommandMeta).changes ?? []) to ? this.move(path, to) : this.add(path)
    if (card.kind !== 'fs') return
    const { op, path, to } = card as FileChangeMeta
    if (op === 'write' || op === 'edit') this.add(path)
    if (op === 'move' && to) this.move(path, to)
  }

  /** Takes in where a command line writes. */
  followLine(written: readonly Written[]): void {
    for (const { path, from } of written)
      if (from !== undefined) this.move(from, path)
      else if (!/[*?]/.test(path)) this.add(path)
  }

  private add(path: string): void {
    this.paths.add(realPathOf(path))
  }

  /** Also of a copy, and for all that lies in a folder. */
  private move(from: string, to: string): void {
    const source = realPathOf(from)
    for (const path of [...this.paths])
      if (isInsideFolders(path, [source])) this.paths.add(realPathOf(to) + path.slice(source.length))
  }
}

/** Knows them for each conversation, also from before the program was started. */
export class FilesOfChats {
  private readonly known = new Map<string, OwnFiles>()

  constructor(private readonly program: Pick<Program, 'conversations'>) {}

  of(convId: string): OwnFiles {
    const known = this.known.get(convId)
    if (known) return known
    const files = new OwnFiles()
    this.known.set(convId, files)
    for (const message of allMessages(this.program.conversations.getConversation(convId)?.messages ?? []))
      if (message.role === 'assistant') for (const { parts } of message.variants) followAll(parts, files)
    return files
  }
}

function followAll(parts: readonly MessagePart[], files: OwnFiles): void {
  for (const part of parts) {
    if (part.type !== 'tool') continue
    if (part.status === 'done') files.follow(part.meta)
    followAll(part.sub?.parts ?? [], files)
  }
}

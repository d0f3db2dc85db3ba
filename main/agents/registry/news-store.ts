import { mkdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { AgentNote } from '../../../shared/agents'
import { shape } from '../../../shared/basics/shape'
import {
  conversationIdPattern,
  deleteFile,
  finishWrites,
  LatestWriter,
  lateWrites,
  namesIn,
  readJsonFile,
  statsOf,
  writeFileAtomic,
} from '../../shell'

/** A note, and who has been told of it. */
export interface HeldNote {
  note: AgentNote
  /** It wakes nobody, and is told with the next turn. */
  quiet?: true
  /** The request that was told of it last. */
  toldTo?: string
  /** The answers that have come to a good end with it. */
  heardBy: string[]
}

export interface KeptNews {
  notes: readonly HeldNote[]
  /** What there will be to say of the work that is going on, should it end with the program. */
  losses: AgentNote[]
}

const { text, list, record, or } = shape
const noteShape = record<AgentNote>({ id: text, agent: text, label: text, kind: text, text }, { at: text })
const newsShape = record<KeptNews>({
  notes: or(list(record<HeldNote>({ note: noteShape, heardBy: list(text) }, { toldTo: text })), []),
  losses: or(list(noteShape), []),
})

/** What a conversation's assistant has heard of its background work, and has still to hear, for the time after a restart. */
export class NewsStore {
  private readonly dir: string
  private readonly writer = new LatestWriter<[path: string, news: KeptNews]>(([path, news]) =>
    lateWrites.write(path, () => {
      mkdirSync(this.dir, { recursive: true, mode: 0o700 })
      writeFileAtomic(path, JSON.stringify(news))
    }),
  )

  constructor(
    dataDir: string,
    private readonly isDeleted: (convId: string) => boolean,
    /** What an agent has come to that had ended, though this wasn't noted here before a crash. */
    private readonly endOf: (convId: string, agent: string) => Pick<AgentNote, 'kind' | 'text'> | undefined,
  ) {
    this.dir = join(dataDir, 'tasks/news')
    finishWrites(this.dir)
  }

  /** Conversations whose agents or workflows were lately at work when the program ended. */
  cutOff(): string[] {
    return namesIn(this.dir)
      .filter(name => name.endsWith('.json') && Date.now() - (statsOf(join(this.dir, name))?.mtimeMs ?? 0) < dayMs)
      .filter(name => newsShape(readJsonFile(join(this.dir, name)))?.losses.some(isWork))
      .map(name => basename(name, '.json'))
  }

  /** The user's next message tells of it. By itself nothing of that wakes the assistant: it may be long ago. */
  afterRestart(convId: string): HeldNote[] {
    const path = this.pathOf(convId)
    const { notes, losses } = newsShape(path && readJsonFile(path)) ?? { notes: [], losses: [] }
    // Some may have come to their end, and told of it, while the program closed.
    const hasTold = ({ agent }: AgentNote) =>
      notes.some(({ note, toldTo }) => note.agent === agent && ends.has(note.kind) && toldTo === undefined)
    const lost = losses.filter(loss => !hasTold(loss)).map(loss => ({ ...loss, ...this.endOf(convId, loss.agent) }))
    return [...notes, ...lost.map(note => ({ note, heardBy: [] }))].map(held => ({ ...held, quiet: true }))
  }

  write(convId: string, news: KeptNews): void {
    const path = this.pathOf(convId)
    if (news.notes.length + news.losses.length === 0) this.drop(convId)
    else if (path && !this.isDeleted(convId)) this.writer.save(convId, [path, news])
  }

  drop(convId: string): void {
    this.writer.forget(convId)
    const path = this.pathOf(convId)
    if (!path) return
    lateWrites.forget(path)
    deleteFile(path)
  }

  flush(): void {
    this.writer.flush()
  }

  private pathOf(convId: string): string | null {
    return conversationIdPattern.test(convId) ? join(this.dir, `${convId}.json`) : null
  }
}

const dayMs = 86_400_000

/** A command may be a server, which never ends. */
export function isWork({ task }: AgentNote): boolean {
  return !task || task === 'workflow'
}

const ends = new Set<AgentNote['kind']>(['done', 'failed', 'stopped'])

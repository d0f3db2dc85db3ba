import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { deleteTree } from '../../../../desktop/system/delete-files.mjs'
import { shape } from '../../../../shared/basics/shape'
import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { SteerMessage } from '../../../../shared/chat/turn-events'
import type { ProviderMessage } from '../../../../shared/models/provider-messages'
import { lateWrites } from '../../disk/late-writes'
import { namesIn, statsOf } from '../../disk/look'
import { ParsedFiles } from '../../disk/parsed-files'
import { inThread } from '../../in-thread'
import { log } from '../../log'
import type { QuitReason } from '../../program'
import { readJsonFile, writeFileAtomic } from '../writing/files'
import { jsonPieces } from '../writing/json-pieces'
import { LatestWriter } from '../writing/latest-writer'
import { dropPicturesForRestart, historyShape, textLength } from './checkpoint-messages'
import type { HangWorks } from './hang-thread'

/** All that a turn needs to go on from where it was, after the program has ended in the middle of it. */
export interface TurnCheckpoint {
  v: 1
  requestId: string
  convId: string
  /** The answer being written. */
  target: ReplyTarget
  messages: ProviderMessage[]
  /** The step to run next. */
  step: number
  /** Where the current task begins in `messages`. */
  taskStart: number
  model: string
  /** What the user asked, at most 200 characters. */
  ask: string
  updatedAt: number
  /** Tokens that the task had used, and might use. */
  ledger?: { spent: number; limit: number }
  /** How often the task was taken up again. */
  resumed?: number
  /** What the user had said into the turn and the model had not read yet. */
  unread?: SteerMessage[]
  /** Why the program ended meanwhile, or that the request failed. Absent after a crash. */
  left?: QuitReason | 'failure' | 'hang'
}

/** A checkpoint without its messages; `size` is the length of the stored text. `said`: the model spoke last, calling nothing. */
export type ListedCheckpoint = Omit<TurnCheckpoint, 'messages'> & { size: number; said?: true }

/** Longer texts are written without their older pictures. */
export const checkpointTrimSize = 24 * 1024 * 1024
const keptFor = 7 * 24 * 3_600_000

const workOnHangs = inThread<HangWorks>(() => import('./hang-thread?thread-file'))

const checkpointShape = shape.record<TurnCheckpoint>(
  {
    v: stored => (stored === 1 ? stored : undefined),
    requestId: shape.text,
    convId: shape.text,
    target: shape.record<ReplyTarget>({ convId: shape.text, msgId: shape.text, variantId: shape.text }),
    messages: historyShape,
    step: shape.or(shape.number, 0),
    taskStart: shape.or(shape.number, 0),
    ask: shape.or(shape.text, ''),
    updatedAt: shape.number,
  },
  {
    ledger: shape.record({ spent: shape.number, limit: shape.number }),
    resumed: shape.number,
    unread: shape.list(shape.record<SteerMessage>({ id: shape.text, text: shape.text })),
  },
)

/** The progress of running turns, one file for each request. */
export class CheckpointStore {
  /** The program ends: what is here stays for the next start. */
  closed = false
  private readonly dir: string
  /** A folder for each conversation. */
  private readonly asideDir: string
  /** Last written when the program hung. */
  private readonly hangMark: string
  /** Megabytes each, and the list is asked for with every conversation that is deleted. */
  private readonly listed = new ParsedFiles(Number.POSITIVE_INFINITY, withoutMessages)
  private readonly writer = new LatestWriter<TurnCheckpoint>(checkpoint => this.write(checkpoint))

  constructor(
    dataDir: string,
    private readonly isDeleted: (convId: string) => boolean,
    private readonly trimSize = checkpointTrimSize,
  ) {
    this.dir = join(dataDir, 'tasks')
    this.asideDir = join(this.dir, 'aside')
    this.hangMark = join(dataDir, 'hung')
  }

  /** From now on. Turns that have not come further since the program hung would only hang it again. */
  noteHangs(longestMs = 5000): void {
    workOnHangs('noteHangs', { mark: this.hangMark, longestMs }).catch(error =>
      log('checkpoint: hangs are not noted', error),
    )
  }

  /** Written within 1.5 s, or `now`. */
  save(checkpoint: TurnCheckpoint, now = false): void {
    if (!this.closed && !this.isDeleted(checkpoint.convId)) this.writer.save(checkpoint.requestId, checkpoint, now)
  }

  /** The turn has ended, or nobody wants to go on with it. */
  drop(requestId: string): void {
    if (this.closed) return
    this.writer.forget(requestId)
    lateWrites.forget(this.fileOf(requestId))
    remove(this.fileOf(requestId))
  }

  /** Nobody goes on with the task. Its steps stay for the next turns of its conversation. */
  setAside(checkpoint: TurnCheckpoint): void {
    const messages = checkpoint.messages.slice(checkpoint.taskStart)
    if (this.closed || messages.length < 2) return
    this.put(this.asideFile(checkpoint.target), { ...checkpoint, messages, taskStart: 0 })
  }

  /** What was done for an answer that broke off, from the user's message on. */
  stepsOf(answer: Omit<ReplyTarget, 'msgId'>): Pick<TurnCheckpoint, 'messages' | 'model'> | null {
    return checkpointShape(readJsonFile(this.asideFile(answer))) ?? null
  }

  load(requestId: string): TurnCheckpoint | null {
    return checkpointShape(readJsonFile(this.fileOf(requestId))) ?? null
  }

  /** Newest first. */
  list(): ListedCheckpoint[] {
    const hungAt = statsOf(this.hangMark)?.mtimeMs ?? 0
    return namesIn(this.dir)
      .filter(name => name.endsWith('.json'))
      .map(name => this.listed.read(join(this.dir, name)))
      .filter(checkpoint => checkpoint !== null)
      .map(
        (checkpoint): ListedCheckpoint =>
          checkpoint.updatedAt < hungAt ? { left: 'hang', ...checkpoint } : checkpoint,
      )
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }

  /** The task is taken up again. */
  taken(requestId: string): void {
    const checkpoint = this.load(requestId)
    if (checkpoint) this.write({ ...checkpoint, resumed: (checkpoint.resumed ?? 0) + 1 })
  }

  /** After a week nobody comes back to a task. */
  prune(now = Date.now()): void {
    for (const { requestId, updatedAt } of this.list()) if (updatedAt < now - keptFor) this.drop(requestId)
    for (const convId of namesIn(this.asideDir)) {
      const { mtimeMs = 0 } = statsOf(join(this.asideDir, convId)) ?? {}
      if (mtimeMs < now - keptFor) this.dropAside(convId)
    }
  }

  dropConversation(convId: string): void {
    for (const checkpoint of this.list()) if (checkpoint.convId === convId) this.drop(checkpoint.requestId)
    this.dropAside(convId)
  }

  /** The program ends. The reason is noted where none is yet. */
  closeAll(reason?: QuitReason): void {
    this.writer.flush()
    this.closed = true
    if (!reason) return
    for (const { requestId, left } of this.list()) {
      const checkpoint = left ? null : this.load(requestId)
      if (checkpoint) this.write({ ...checkpoint, left: reason })
    }
  }

  private write(checkpoint: TurnCheckpoint): void {
    this.put(this.fileOf(checkpoint.requestId), checkpoint)
  }

  private put(file: string, checkpoint: TurnCheckpoint): void {
    const messages = dropPicturesForRestart(checkpoint.messages, this.trimSize)
    const length = textLength(messages)
    if (length > 2 * this.trimSize) {
      log('checkpoint: too big to keep', checkpoint.requestId, length)
      return
    }
    lateWrites.write(file, () => {
      if (this.isDeleted(checkpoint.convId)) return
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
      writeFileAtomic(file, jsonPieces({ ...checkpoint, messages }))
    })
  }

  private fileOf(requestId: string): string {
    return join(this.dir, `${fileName(requestId)}.json`)
  }

  private asideFile({ convId, variantId }: Omit<ReplyTarget, 'msgId'>): string {
    return join(this.asideDir, fileName(convId), `${fileName(variantId)}.json`)
  }

  private dropAside(convId: string): void {
    remove(join(this.asideDir, fileName(convId)))
  }
}

const fileName = (id: string) => id.replace(/[^\w.-]/g, '_')

function remove(path: string): void {
  try {
    deleteTree(path)
  } catch (error) {
    log('checkpoint: not deleted', error) // Windows holds files that are being scanned
  }
}

function withoutMessages(text: string): ListedCheckpoint | null {
  const checkpoint = checkpointShape(JSON.parse(text))
  if (!checkpoint) return null
  const { messages, ...facts } = checkpoint
  const last = messages.slice(facts.taskStart).findLast(({ role }) => role === 'assistant')
  const said = last?.role === 'assistant' && !last.tool_calls?.length
  return { ...facts, size: text.length, ...(said && { said }) }
}

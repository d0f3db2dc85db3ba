import { randomBytes } from 'node:crypto'
import { type Shape, shape } from '../../../shared/basics/shape'
import type { MemoryChange } from '../../../shared/memory'
import { JsonFile } from '../../shell'
import { factKey } from './fact-lines'

/** With the whole text of its file before and after, by which it is undone. Null: there was no file. */
export interface LoggedChange extends MemoryChange {
  before: string | null
  after: string | null
  /** The whole texts of all files, by their paths, when memory was cleared. */
  cleared?: Record<string, string>
}

export interface RemovedFacts {
  at: number
  /** Lines. */
  facts: string[]
}

export const mostChanges = 100

const { text, number, flag, list, record, table } = shape
const fileText: Shape<string | null> = stored => (stored === null ? null : text(stored))
const logShape = list(
  record<LoggedChange>(
    {
      ...{ id: text, t: number, path: text, op: text, by: text },
      ...{ added: list(text), removed: list(text), before: fileText, after: fileText },
    },
    { convId: text, convTitle: text, counts: list(number), undone: flag, cleared: table(text) },
  ),
)

/** The last changes to memory. */
export class ChangeLog {
  private readonly file: JsonFile<LoggedChange[]>
  /** Oldest first. */
  private entries: LoggedChange[]

  constructor(path: string) {
    this.file = new JsonFile(path, logShape)
    this.entries = this.file.content ?? []
  }

  find(id: string): LoggedChange | undefined {
    return this.entries.find(entry => entry.id === id)
  }

  newest(count: number): MemoryChange[] {
    return this.entries.slice(-count).reverse().map(withoutTexts)
  }

  /**
   * Facts that were told in a conversation, and that the user, or a model in their name, has taken out since. What
   * learning and tidying replace is no such removal. One that memory had from elsewhere was told if it `isSaid` there.
   */
  removedOf(convId: string, isSaid: (fact: string) => boolean): RemovedFacts[] {
    const told = new Set(this.entries.flatMap(change => (change.convId === convId ? change.added.map(factKey) : [])))
    return this.entries.flatMap(({ by, op, undone, removed, t: at }) => {
      const isTold = (line: string) => told.has(factKey(line)) || (op !== 'undo' && isSaid(line))
      const facts = by === 'auto' || undone ? [] : removed.filter(isTold)
      return facts.length > 0 ? { at, facts } : []
    })
  }

  /** `undone` is the change that this one takes back. */
  append(change: Omit<LoggedChange, 'id' | 't'>, undone?: LoggedChange): MemoryChange {
    const entry = { id: randomBytes(8).toString('hex'), t: Date.now(), ...change }
    if (undone) undone.undone = true
    this.entries = [...this.entries, entry].slice(-mostChanges)
    this.file.tryWrite(JSON.stringify(this.entries))
    return withoutTexts(entry)
  }
}

function withoutTexts({ before: _before, after: _after, cleared: _cleared, ...change }: LoggedChange): MemoryChange {
  return change
}

import { shape } from '../../../shared/basics/shape'
import type { FailedModel, LearnReport, MemoryFile } from '../../../shared/memory'
import { JsonFile } from '../../shell'

interface MemoryState {
  /** By path: when a file was last tidied or tried, and how long its body was then. */
  tidied: Record<string, { at: number; chars: number }>
  lastLearn?: LearnReport | null
}

const { text, number, flag, list, table, record, or } = shape
const failed = list(record<FailedModel>({ model: text, error: text }))
const lastLearn = record<LearnReport>(
  { at: number, ok: flag, model: or(text, '') },
  { convId: text, convTitle: text, added: number, removed: number, failed, error: text },
)
const stateShape = record<MemoryState>({ tidied: or(table(record({ chars: number })), {}) }, { lastLearn })

// When a file is due for tidying; lengths are those of its body.
const fewestFacts = 4
const neverBelow = 1200
const alwaysFrom = 6400
const growth = 600
const dayMs = 86_400_000

/** What learning and tidying note for their next time. */
export class MemoryStateFile {
  private readonly file: JsonFile<MemoryState>
  private state: MemoryState

  constructor(path: string) {
    this.file = new JsonFile(path, stateShape)
    this.state = { tidied: {}, lastLearn: null, ...this.file.content }
  }

  get lastLearn(): LearnReport | null {
    return this.state.lastLearn ?? null
  }

  setLastLearn(report: LearnReport): void {
    this.change({ lastLearn: report })
  }

  isDue({ path, body: { length }, lines }: MemoryFile): boolean {
    if (lines < fewestFacts || length < neverBelow) return false
    const mark = this.state.tidied[path]
    // A model has seen it, and found no shorter words. Or none could be asked.
    if (mark?.chars === length && Date.now() - mark.at < dayMs) return false
    return length >= alwaysFrom || !mark || length - mark.chars >= growth
  }

  markTidied(path: string, body: string): void {
    this.change({ tidied: { ...this.state.tidied, [path]: { at: Date.now(), chars: body.length } } })
  }

  private change(changes: Partial<MemoryState>): void {
    this.state = { ...this.state, ...changes }
    this.file.tryWrite(JSON.stringify(this.state))
  }
}

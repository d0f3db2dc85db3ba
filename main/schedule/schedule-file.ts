import { type Shape, shape } from '../../shared/basics/shape'
import { isRecord } from '../../shared/basics/values'
import { JsonFile, log } from '../shell'

/** Smaller steps back are corrections of the clock, after which no time may come twice. */
export const clockSetBackMs = 3_600_000

/** A file of lists. What else it holds, and the entries that only another version understands, stay in it. */
export class ScheduleFile {
  private readonly file: JsonFile
  /** What the file holds or is about to, so that a start which changes nothing writes nothing. */
  private text: string
  private readonly strange = new Map<string, unknown[]>()

  constructor(
    readonly path: string,
    private readonly empty: Record<string, []>,
  ) {
    const lists = Object.keys(empty).map(name => [name, listIfAny])
    this.file = new JsonFile(path, shape.record(Object.fromEntries(lists)))
    this.text = JSON.stringify(this.file.content ?? { v: 1, ...empty })
  }

  get found(): JsonFile['found'] {
    return this.file.found
  }

  /** `read` answers undefined for an entry that it doesn't understand, and null for one whose time is over. */
  entries<Entry>(list: string, read: (record: Record<string, unknown>) => Entry | null | undefined): Entry[] {
    const known: Entry[] = []
    const strange: unknown[] = []
    for (const stored of (this.file.content?.[list] as unknown[] | undefined) ?? []) {
      const entry = isRecord(stored) ? read(stored) : undefined
      if (entry === undefined) strange.push(stored)
      else if (entry !== null) known.push(entry)
    }
    if (strange.length > 0) log(`schedule: ${strange.length} of the ${list} are not understood, and kept`)
    this.strange.set(list, strange)
    return known
  }

  /** Removes what is not understood but belongs to something that goes. */
  forget(list: string, belongs: (record: Record<string, unknown>) => boolean): void {
    const kept = this.strange.get(list)?.filter(stored => !(isRecord(stored) && belongs(stored)))
    this.strange.set(list, kept ?? [])
  }

  /**
   * False while the disk refuses it: it is then written later, unless the program is killed before. One that could not be
   * read is never written.
   */
  write(lists: Record<string, unknown[]>): boolean {
    if (this.found === 'unreadable') return false
    const whole = Object.entries(lists).map(([name, list]) => [name, [...list, ...(this.strange.get(name) ?? [])]])
    const text = JSON.stringify({ v: 1, ...this.file.content, ...this.empty, ...Object.fromEntries(whole) })
    if (text === this.text) return true
    this.text = text
    return this.file.tryWrite(text)
  }
}

/** Anything else in the place of a list makes the file a damaged one, of which a copy is kept. */
const listIfAny: Shape<unknown[]> = stored => (stored === undefined ? [] : Array.isArray(stored) ? stored : undefined)

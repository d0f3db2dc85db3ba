import { isRecord, listOf } from '../../shared/values'
import { JsonFile } from '../shell'

/** Smaller steps back are corrections of the clock, after which no time may come twice. */
export const clockSetBackMs = 3_600_000

/** A file of lists. When it can't be written the schedules go on all the same, until the program ends. */
export class ScheduleFile {
  private readonly file: JsonFile
  /** What the file holds, so that a start which changes nothing writes nothing. */
  private text: string

  constructor(
    readonly path: string,
    empty: Record<string, []>,
  ) {
    this.file = new JsonFile(path)
    this.text = JSON.stringify(this.file.content ?? { v: 1, ...empty })
  }

  get found(): JsonFile['found'] {
    return this.file.found
  }

  records(list: string): Record<string, unknown>[] {
    const entries = this.file.content?.[list]
    return listOf(entries).filter(isRecord)
  }

  write(lists: Record<string, unknown[]>): void {
    const text = JSON.stringify({ v: 1, ...lists })
    if (text !== this.text && this.file.tryWrite(text, 'schedule: write failed')) this.text = text
  }
}

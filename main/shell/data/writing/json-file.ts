import { constants, copyFileSync, mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { type Shape, shape } from '../../../../shared/basics/shape'
import { jsonIn } from '../../../../shared/basics/values'
import { lateWrites } from '../../disk/late-writes'
import { writeFileAtomic } from './files'

/**
 * A JSON file that one store owns, read once. Nothing that it held is lost by writing to it: a damaged file is copied
 * first, and one that could not be read is never written, so changes then hold until the program ends.
 */
export class JsonFile<Content = Record<string, unknown>> {
  readonly found: 'nothing' | 'record' | 'damaged' | 'unreadable'
  /** The record it held, or null. */
  readonly content: Content | null
  private copyFirst: boolean

  /** A file that is not of the wanted shape as a whole counts as damaged. */
  constructor(
    private readonly path: string,
    wanted: Shape<Content> = shape.record(),
  ) {
    const text = readText(path)
    this.content = typeof text === 'string' ? (wanted(jsonIn(text)) ?? null) : null
    this.found = typeof text !== 'string' ? text.missing : this.content ? 'record' : 'damaged'
    this.copyFirst = this.found === 'damaged'
  }

  write(text: string): void {
    if (this.found === 'unreadable') return
    if (this.copyFirst) keepCopy(this.path)
    this.copyFirst = false
    writeFileAtomic(this.path, text)
  }

  /**
   * For a store that goes on all the same: what the disk refuses is written later, unless there is something newer by
   * then. Makes the folder. Answers whether it is written.
   */
  tryWrite(text: string): boolean {
    return lateWrites.write(this.path, () => {
      mkdirSync(dirname(this.path), { recursive: true, mode: 0o700 })
      this.write(text)
    })
  }
}

/** Beside the file, and never over an earlier copy. */
function keepCopy(path: string) {
  for (let at = Date.now(); ; at++) {
    try {
      return copyFileSync(path, `${path}.damaged-${at}`, constants.COPYFILE_EXCL)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    }
  }
}

function readText(path: string): string | { missing: 'nothing' | 'unreadable' } {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    return { missing: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'nothing' : 'unreadable' }
  }
}

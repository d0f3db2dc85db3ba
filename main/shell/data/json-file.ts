import { copyFileSync, readFileSync } from 'node:fs'
import { writeFileAtomic } from './files'

/**
 * A JSON file that one store owns, read once. Nothing that it held is lost by writing to it: a damaged file is copied
 * first, and one that could not be read is never written, so changes then hold until the program ends.
 */
export class JsonFile {
  readonly found: 'nothing' | 'record' | 'damaged' | 'unreadable'
  /** The record it held, or null. */
  readonly content: Record<string, unknown> | null
  private copyFirst: boolean

  constructor(private readonly path: string) {
    const text = readText(path)
    this.content = typeof text === 'string' ? recordIn(text) : null
    this.found = typeof text !== 'string' ? text.missing : this.content ? 'record' : 'damaged'
    this.copyFirst = this.found === 'damaged'
  }

  write(text: string): void {
    if (this.found === 'unreadable') return
    if (this.copyFirst) copyFileSync(this.path, `${this.path}.damaged-${Date.now()}`)
    this.copyFirst = false
    writeFileAtomic(this.path, text)
  }
}

function readText(path: string): string | { missing: 'nothing' | 'unreadable' } {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    return { missing: (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'nothing' : 'unreadable' }
  }
}

function recordIn(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && !Array.isArray(value) ? (value as Record<string, unknown> | null) : null
  } catch {
    return null
  }
}

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { ChangeOrigin } from '../../shared/memory'
import { MemoryStore } from './files/memory-store'

export const user: ChangeOrigin = { by: 'user' }

/** A store on a data folder of its own, with these files put there by hand. */
export function storeWith(files: Record<string, string> = {}): MemoryStore {
  const dataDir = mkdtempSync(join(tmpdir(), 'memory-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true }))
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(dataDir, 'memory', path)), { recursive: true })
    writeFileSync(join(dataDir, 'memory', path), text)
  }
  return new MemoryStore(dataDir)
}

/** So many different facts, each line with its line break `length` characters long. */
export function facts(count: number, length = 20): string {
  return Array.from({ length: count }, (_, n) => `- fact ${n} `.padEnd(length - 1, 'é')).join('\n')
}

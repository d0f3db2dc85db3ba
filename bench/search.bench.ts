/*
 * Writes a throwaway project of 50,000 small files and searches it for words that occur in none of
 * them, with searchFiles and with grep. While the search runs, a timer in the same thread notes
 * how long the event loop stood still. The project must exist before the race and is removed after
 * the rows are printed.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FileToolContext } from '../main/workspace/file-tool'
import { searchFiles } from '../main/workspace/files/search/search-files'
import { ms, race, row, times } from './measure'

const files = 50_000

/** Searching a large project beside grep, and how long the program can't do anything else meanwhile. */
export async function main(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'bench-search-'))
  makeProject(root)
  const context = { roots: [root], signal: new AbortController().signal } as unknown as FileToolContext
  await import('../main/workspace/file-thread?thread-file') // put together now; the program has it as a file
  let longest = 0
  const { ours, theirs } = await race(5, {
    async ours() {
      let last = performance.now()
      // A tick that comes late shows that something held the thread: ticks at 10 ms and 47 ms make
      // a pause of 37 ms. The largest gap of all runs is kept.
      const watch = setInterval(() => {
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }, 1)
      await searchFiles({ query: 'needle in this' }, context)
      clearInterval(watch)
    },
    theirs: () => grep(root),
  })
  row('Searching 50,000 files', ms(ours), `${times(ours, theirs)} grep -rn`, '2')
  row('  longest pause of the main process', ms(longest), '', '50 ms')
  rmSync(root, { recursive: true })
}

function grep(root: string): void {
  try {
    execFileSync('grep', ['-rn', 'needle in this', root])
  } catch {
    // It found nothing, as it should.
  }
}

function makeProject(root: string): void {
  const lines = Array.from({ length: 40 }, (_, i) => `  const value${i} = await read(source, ${i})\n`)
  for (let i = 0; i < files; i++) {
    const folder = join(root, `part${i % 50}`, `module${Math.floor(i / 50) % 40}`)
    // The first 2,000 numbers go through each of the 50 × 40 folders once, so later files find
    // theirs made. File 2000 is back in part0/module0.
    if (i < 2000) mkdirSync(folder, { recursive: true })
    // Files differ in length, from 40 lines down to 21.
    writeFileSync(join(folder, `file${i}.ts`), lines.slice(i % 20).join(''))
  }
}

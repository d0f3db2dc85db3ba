/*
 * Times our line diff against the package diff on 20,000 lines, then runs the edit_file tool on a
 * file of 600,000 lines. For the edit it is the longest pause of the event loop that counts, not
 * the time until the edit is done.
 */
import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { structuredPatch } from 'diff'
import type { FileToolContext } from '../main/workspace/file-tool'
import { lineDiff } from '../main/workspace/files/edit/line-diff'
import { runFileTool } from '../main/workspace/files/run-file-tool'
import { ms, race, row, times } from './measure'

/** What a card shows of changes in a long file, beside the library that most programs compare texts with. */
export async function main(): Promise<void> {
  const lines = Array.from({ length: 20_000 }, (_, i) => (i % 5 === 0 ? '}' : `  line ${i} of a long file`))
  const before = lines.join('\n')
  for (const edits of [2, 200]) {
    const every = Math.floor(lines.length / edits)
    const after = lines.map((line, i) => (i % every === 7 ? `${line}, edited` : line)).join('\n')
    const { ours, theirs } = await race(10, {
      ours: () => void lineDiff(before, after),
      theirs: () => void structuredPatch('a', 'a', before, after, '', '', { context: 3 }),
    })
    row(`${edits} changes in 20,000 lines`, ms(ours), `${times(ours, theirs)} the package diff`)
  }
  await editLargestFile()
}

async function editLargestFile(): Promise<void> {
  // The temporary folder can lie behind a symbolic link, so the root is given as its real path.
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'bench-edit-')))
  const lines = Array.from({ length: 600_000 }, (_, i) => `line ${i} of a 很长 long file`)
  writeFileSync(join(root, 'long.txt'), lines.join('\n'))
  const context: FileToolContext = {
    roots: [root],
    free: [],
    commands: false,
    mode: 'ask',
    signal: new AbortController().signal,
    backupDir: join(root, 'backups'),
    // Says yes at once, so that no run waits for an answer.
    approve: async () => true,
    fileOfChat: async () => null,
    extract: async () => '',
    trash: async () => {},
  }
  let edits = 0
  const { held } = await race(3, {
    async held() {
      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      // Each run takes the next line, 300,000, then 300,001, because an edited line no longer
      // holds its old text.
      const edit = { path: 'long.txt', old_string: `line ${300_000 + edits++} `, new_string: 'edited ' }
      const { ok, text } = await runFileTool('edit_file', edit, context)
      delay.disable()
      // A refused edit would give a flattering number, so it ends the bench.
      if (!ok) throw new Error(text)
      return delay.max / 1e6
    },
  })
  rmSync(root, { recursive: true })
  row('An edit of a 20 MB file holds the main process', ms(held), '', '100 ms')
}

/*
 * Prints for each command in a text file whether `isSafeCommand` lets it run in the root; it holds
 * no expectations, so the outcome is read from the output.
 */
import { readFileSync } from 'node:fs'
import { test } from 'vitest'
import { enginesFromPackages } from './engines.fixture'
import { isSafeCommand } from './is-safe-command'

enginesFromPackages()
test('x', async () => {
  const root = process.env.ZROOT ?? '/home/u/project'
  for (const c of readFileSync('/tmp/d-atk-cmds.txt', 'utf8')
    .split('\n%%\n')
    .flatMap(x => (x.includes('\n') && !x.startsWith('#ML') ? x.split('\n') : [x.replace(/^#ML\n/, '')]))
    .filter(Boolean))
    console.log((await isSafeCommand(c, root, [root])) ? 'RUNS ' : '  asks ', c)
})

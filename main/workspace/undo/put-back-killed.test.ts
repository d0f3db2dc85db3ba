/*
 * Kills a process while it puts a long list of changes back, and checks what is left on disk. Five
 * workspaces first run the same steps, and each keeps its journal, its versions before and after,
 * and a full copy of the end state. The child program is then bundled once for all of them. Each
 * workspace goes through ten rounds in order: restore the end state, run the child with a
 * deadline, look for every version, run it again to the end, and compare with the beginning. The
 * counter of killed runs is shared by all five.
 */
import { fork } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { build } from 'vite'
import { expect, test } from 'vitest'
import { bundled } from '../../../scripts/bundled.mjs'
import type { FileChangeMeta, RewindEntry } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import { sideBySide } from '../disk/side-by-side'
import { Workspace } from '../workspace.fixture'
import { putBack } from './put-back'

/** Takes changes back in a process of its own, which can be ended. */
const program = `
  import { mkdirSync, renameSync } from 'node:fs'
  import { putBack } from '${join(import.meta.dirname, 'put-back.ts')}'
  let count = 0
  process.on('message', async ({ changes, agreed, root, backupDir, trashDir }) => {
    const trash = async path => renameSync(path, trashDir + '/' + process.pid + '-' + ++count)
    process.send('begun')
    const { skipped, changedSince } = await putBack(changes, { agreed }, { folders: [root], backupDir, trash })
    process.send({ skipped, changedSince })
  })
  process.send('ready')
`

/**
 * The first 20 of the 40 writes replace files that the workspace starts with and the other 20
 * create new ones, so going back needs both overwriting and removing. The later steps reuse names:
 * two.txt takes the place that one.txt has left, and box is moved with one.txt already in it.
 * Their order matters, as each one builds on the result of those before.
 */
const steps: [string, Record<string, unknown>][] = [
  ...Array.from({ length: 40 }, (_, i): [string, Record<string, unknown>] => [
    'write_file',
    { path: `${i}.txt`, content: `new ${i}` },
  ]),
  ['edit_file', { path: 'link', old_string: 'linked', new_string: 'changed' }],
  ['edit_file', { path: 'gone/a.txt', old_string: 'a', new_string: 'A' }],
  ['write_file', { path: 'gone/new.txt', content: 'in a folder that goes' }],
  ['delete_file', { path: 'gone' }],
  ['write_file', { path: 'gone/a.txt', content: 'anew' }],
  ['move_file', { from: 'one.txt', to: 'box/one.txt' }],
  ['edit_file', { path: 'box/one.txt', old_string: 'one', new_string: 'ONE' }],
  ['move_file', { from: 'two.txt', to: 'one.txt' }],
  ['move_file', { from: 'box', to: 'other box' }],
  ['write_file', { path: 'other box/last.txt', content: 'last' }],
  ['delete_file', { path: 'folder' }],
]

/**
 * Links are passed over, since a directory entry for a link is not a file; what a link points to
 * is counted once, at its own path.
 */
function versionsIn(...folders: string[]): string[] {
  return folders.flatMap(folder =>
    readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap(entry => {
      const path = join(entry.parentPath, entry.name)
      return entry.isFile() ? `${relative(folder, path)}: ${readFileSync(path, 'utf8')}` : []
    }),
  )
}

/**
 * Cuts at the first ': ', so "box/one.txt: ONE" gives "ONE". This holds for as long as no path
 * contains those two characters.
 */
const contentOf = (version: string) => version.slice(version.indexOf(': ') + 2)

test.skipIf(lacks.links)('ended at any moment, it has lost no version, and going back once more finishes', async () => {
  const places = await sideBySide([1, 2, 3, 4, 5], async () => {
    const old = Object.fromEntries(Array.from({ length: 20 }, (_, i) => [`${i}.txt`, `old ${i}`]))
    const space = new Workspace({
      ...old,
      'linked.txt': 'linked',
      'gone/a.txt': 'a',
      'gone/b.txt': 'b',
      'one.txt': 'one',
      'two.txt': 'two',
      'box/in.txt': 'in',
      'folder/c.txt': 'c',
      'folder/deep/d.txt': 'd',
    })
    symlinkSync('linked.txt', space.path('link'))
    const before = versionsIn(space.root).sort()
    const journal: FileChangeMeta[] = []
    for (const [tool, args] of steps) journal.push((await space.run(tool, args)).meta)
    const kept = join(space.base, 'kept')
    // Without verbatimSymlinks Node would turn the relative target of the link into an absolute
    // path, and the link would not come back as it was.
    await cp(space.root, kept, { recursive: true, verbatimSymlinks: true })
    return { space, before, after: versionsIn(space.root).sort(), journal: journal as unknown as RewindEntry[], kept }
  })
  const folder = join(places[0]?.space.base ?? '', 'program')
  const entry = 'virtual:program'
  // The child is started by plain Node from one file, so the program text is served as a virtual
  // entry and its dependencies are bundled in; sharp, a native module, stays outside.
  await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      { name: 'entry', resolveId: id => (id === entry ? id : null), load: id => (id === entry ? program : null) },
      bundled(),
    ],
    ssr: { noExternal: true, external: ['sharp'] },
    build: { ssr: true, outDir: folder, rolldownOptions: { input: { program: entry } } },
  })
  let killed = 0
  await sideBySide(places, async ({ space, before, after, journal, kept }) => {
    const { root, base } = space
    const { backupDir, trash } = space.context
    const trashDir = join(base, 'trash')
    mkdirSync(trashDir, { recursive: true })
    /** In a process of its own, which is perhaps ended on the way: then there is no answer. */
    const run = async (changes: RewindEntry[], agreed: string[] = [], killAfterMs?: number) => {
      const child = fork(join(folder, 'program.js'))
      let answer: unknown
      child.on('message', said => {
        if (said === 'ready') child.send({ changes, agreed, root, backupDir, trashDir })
        else if (said === 'begun' && killAfterMs !== undefined) setTimeout(() => child.kill('SIGKILL'), killAfterMs)
        else if (said !== 'begun') {
          answer = said
          // The child listens for messages and would stay alive after its answer, so it has to be
          // ended here for 'exit' to come.
          child.kill('SIGKILL')
        }
      })
      // Waiting for the exit makes sure that nothing is still being written when the folders are
      // read.
      await new Promise(resolve => child.on('exit', resolve))
      return answer
    }
    for (let round = 0; round < 10; round++) {
      rmSync(root, { recursive: true })
      await cp(kept, root, { recursive: true, verbatimSymlinks: true })
      let changes = journal
      // An undo of it, after the user has worked on.
      const mine = round % 2 === 1 ? { 'folder/added.txt': 'by hand', '3.txt': 'mine' } : {}
      // In odd rounds everything is put back here first, and the child gets the opposite list, so
      // that the way forward is interrupted as well.
      if (round % 2 === 1) changes = (await putBack(journal, {}, { folders: [root], backupDir, trash })).opposite
      for (const [name, text] of Object.entries(mine)) space.write(name, text)
      const agreed = ['folder', '3.txt'].map(name => space.path(name))
      // The deadline grows with the round: at once in round 0, up to 450 ms in round 9. This
      // spreads the kills over early and late stages.
      if (!(await run(changes, agreed, round * 50 * Math.random()))) killed++
      // Only contents are compared, because a version may lie under another name among the copies
      // or in the trash.
      const left = new Set(versionsIn(root, backupDir, trashDir).map(contentOf))
      const versions = [...[...before, ...after].map(contentOf), ...Object.values(mine)]
      expect(versions.filter(version => !left.has(version))).toEqual([])
      // The same journal without a deadline has to finish whatever the first run left behind. The
      // round is in both arrays so that a failure tells it.
      expect([round, await run(journal, agreed)]).toEqual([round, { skipped: [], changedSince: [] }])
      expect(
        versionsIn(root)
          .sort()
          .filter(version => !version.endsWith('by hand')),
      ).toEqual(before)
    }
  })
  // If each run had answered before its deadline, the checks above would have shown nothing about
  // interruption.
  expect(killed).toBeGreaterThan(0)
})

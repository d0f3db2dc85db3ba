/*
 * Puts `restoreUnfinished` to files whose writing in place stopped halfway. The first test brings
 * this about with a real writer held up on a named pipe; the second writes the notes by hand, to
 * see which are acted on, dropped or kept for later. Both call it twice, since a note that was
 * dealt with must not count again.
 */
import { execFileSync } from 'node:child_process'
import { linkSync, readFileSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { overwriteGuarded } from '../disk/write-whole'
import { leftNotes } from '../disk/writing-notes'
import { Workspace } from '../workspace.fixture'
import { backupFile } from './backups'
import { restoreUnfinished } from './restore-unfinished'

test.skipIf(lacks.shell)('what a run was writing in place when it was ended is restored, once', async () => {
  const space = new Workspace({ 'a.txt': 'old content' })
  const { backupDir } = space.context
  linkSync(space.path('a.txt'), join(space.base, 'other name')) // so no copy can take its place
  const content = join(space.base, 'pipe')
  execFileSync('mkfifo', [content])
  // Opening a named pipe for writing waits until something opens it for reading, so this returns
  // only when the writer has got there.
  const give = async (text: string) => {
    const pipe = await open(content, 'w')
    await pipe.write(text)
    return pipe
  }
  const backup = await backupFile(space.context, space.path('a.txt'))
  const writing = overwriteGuarded(space.path('a.txt'), [space.root], { file: content }, backup)
  await (await give('half, whole')).close() // it is read once for its hash
  await expect.poll(() => leftNotes(backupDir)).toHaveLength(1)
  // Left open, the pipe gives the writer no end of file, so it hangs after `half`. Closing it
  // before the restore would let the write finish.
  const pipe = await give('half')
  await expect.poll(() => space.read('a.txt')).toBe('half')

  const [told = '', ...more] = await restoreUnfinished(backupDir)
  expect([space.read('a.txt'), more]).toEqual(['old content', []])
  expect(readFileSync(told.split('留在 ')[1] ?? '', 'utf8')).toBe('half')
  expect(await restoreUnfinished(backupDir)).toEqual([])
  await pipe.close()
  await writing
})

test('a note that is out of date changes nothing, one whose folder is away waits, and a lost backup is told', async () => {
  const space = new Workspace({ 'whole.txt': 'new', 'half.txt': 'n', 'backups/20300101/kept': 'old' })
  const backupDir = space.path('backups')
  const note = (name: string, backup: string) =>
    writeFileSync(
      space.path(`backups/20300101/writing-${basename(name)}.json`),
      JSON.stringify({
        path: space.path(name),
        roots: [space.root],
        backup: space.path(`backups/20300101/${backup}`),
        after: 'c2a6b03f190dfb2b',
      }),
    )
  note('whole.txt', 'kept')
  note('deleted.txt', 'kept')
  note('drive/away.txt', 'kept')
  // This backup was never made, so the restore fails with a message. The note goes all the same,
  // and the second call is silent about it.
  note('half.txt', 'gone')
  expect(await restoreUnfinished(backupDir)).toEqual([expect.stringMatching(/half\.txt 没能恢复：.*ENOENT/)])
  expect([space.read('whole.txt'), space.read('half.txt')]).toEqual(['new', 'n'])
  // The note of `deleted.txt` was dropped by the first call, so a file that appears there later
  // stays as it is. That of `away.txt` was kept because its folder was not there; this write makes
  // the folder, and the restore goes ahead.
  space.write('deleted.txt', 'another file')
  space.write('drive/away.txt', 'n')
  expect(await restoreUnfinished(backupDir)).toHaveLength(1)
  expect([space.read('deleted.txt'), space.read('drive/away.txt')]).toEqual(['another file', 'old'])
})

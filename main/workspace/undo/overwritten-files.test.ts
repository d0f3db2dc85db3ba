/*
 * Takes a folder through the copying done before a command and through its version hash, to show
 * that both reach files in subfolders.
 */
import { expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { listAsInOneDrive } from '../../shell/disk/one-drive.fixture'
import { Workspace } from '../workspace.fixture'
import { versionAt } from './backups'
import { OverwrittenFiles } from './overwritten-files'

test.skipIf(lacks.links)('in a folder that OneDrive keeps, files of subfolders are copied and known, too', async () => {
  const space = new Workspace({ 'old/a.txt': 'a', 'old/deep/b.txt': 'b' })
  listAsInOneDrive()
  const before = await versionAt(space.path('old'))
  const files = new OverwrittenFiles({ roots: [space.root], backupDir: space.context.backupDir, left: new Set() })
  // This stores the list that `copy` searches again; without it nothing would be copied.
  await files.find({ written: [{ path: space.path('old'), whole: true }] })
  await files.copy()
  // `look` has not run, so unchanged files are still listed.
  expect(files.changes.map(({ path }) => path).sort()).toEqual([space.path('old/a.txt'), space.path('old/deep/b.txt')])
  space.write('old/deep/b.txt', 'changed')
  // A folder's version hashes each file's relative path and content, so one deep edit changes it.
  expect(await versionAt(space.path('old'))).not.toBe(before)
})

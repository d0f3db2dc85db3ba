/*
 * Makes changes through the workspace's tools, collects their journal, and checks that plan,
 * rewind and undo agree about it. The tests share `start`, which ties the three to one journal and
 * one context. They cover the way back and forward again, a lost backup, folders made anew in an
 * old place, and entries that must be refused.
 */
import { existsSync, linkSync, rmSync, symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { FileChangeMeta } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import { Workspace } from '../workspace.fixture'
import { rewindFiles } from './rewind-files'
import { planRewind } from './rewind-plan'
import { restoreRewindSnapshot } from './rewind-snapshot'

/** A workspace whose changes can all be taken back together. */
function start(files: Record<string, string>) {
  const space = new Workspace(files)
  const context = { ...space.context, folders: [space.root] }
  const journal: FileChangeMeta[] = []
  return {
    space,
    journal,
    // Calls must be awaited one by one: the journal grows in the order in which they end, and
    // later steps build on earlier ones.
    change: async (tool: string, args: Record<string, unknown>) => journal.push((await space.run(tool, args)).meta),
    plan: async () => {
      const { files } = await planRewind(journal, context)
      // Paths are cut down to the workspace and given forward slashes, so that expected values
      // read the same on every platform. `from` is left out, being a full path.
      return files.map(({ path, from, ...item }) => [path.replace(space.path('/'), '').replaceAll('\\', '/'), item])
    },
    rewind: () => rewindFiles(journal, context),
    undo: (id = '') => restoreRewindSnapshot(id, context),
  }
}

test('files go back to how they were before all changes, and forward again', async () => {
  const { space, change, plan, rewind, undo } = start({ 'a.txt': '1', 'b.txt': 'b', 'gone/c.txt': 'c' })
  await change('edit_file', { path: 'a.txt', old_string: '1', new_string: '2' })
  await change('edit_file', { path: 'a.txt', old_string: '2', new_string: '3' })
  await change('create_directory', { path: 'made' })
  await change('write_file', { path: 'made/new.txt', content: 'n' })
  await change('move_file', { from: 'b.txt', to: 'made/b.txt' })
  await change('edit_file', { path: 'made/b.txt', old_string: 'b', new_string: 'B' })
  await change('delete_file', { path: 'gone' })
  // Written past the journal, so its hash differs from `after` of the last edit. That is what sets
  // `changedSince` below.
  space.write('a.txt', '3 and by hand')
  expect(await plan()).toEqual([
    ['a.txt', { action: 'restore', changedSince: true }],
    ['made', { action: 'rmdir' }],
    ['made/new.txt', { action: 'remove' }],
    ['b.txt', { action: 'move-back' }],
    ['made/b.txt', { action: 'restore' }],
    ['gone', { action: 'recreate' }],
  ])

  const { restored, skipped, undoId } = await rewind()
  // Seven changes were made, though the plan shows six items: both edits of `a.txt` count here.
  expect([restored, skipped]).toEqual([7, []])
  expect([space.read('a.txt'), space.read('b.txt'), space.read('gone/c.txt')]).toEqual(['1', 'b', 'c'])
  // `made` can go only because the newer changes inside it were taken back first and left it
  // empty.
  expect(existsSync(space.path('made'))).toBe(false)

  // The undo leads to the state right before the rewind, so the edit by hand comes back too, not
  // just what the tools wrote.
  await undo(undoId)
  expect([space.read('a.txt'), space.read('made/b.txt'), space.read('made/new.txt')]).toEqual([
    '3 and by hand',
    'B',
    'n',
  ])
  // Nothing stood at these two paths when the snapshot was taken, so the undo removes what the
  // rewind had put there.
  expect([existsSync(space.path('b.txt')), existsSync(space.path('gone'))]).toEqual([false, false])
  // An id may hold only letters and digits. This one is turned down before a path is built from
  // it.
  await expect(undo('../x')).rejects.toThrow('找不到还原前的备份')
})

test('without its oldest copy, a file goes back as far as there is one', async () => {
  const { space, journal, change, rewind } = start({ 'a.txt': '0', 'b.txt': '0' })
  for (const content of ['1', '2', '3']) {
    for (const path of ['a.txt', 'b.txt']) await change('write_file', { path, content })
  }
  // The first entry is the first write of `a.txt`, so this is its copy of `0`. The oldest one left
  // holds `1`: one change is skipped, the other five of six count, and `b.txt` goes all the way
  // back.
  rmSync(journal[0]?.backup ?? '')
  expect(await rewind()).toMatchObject({
    restored: 5,
    skipped: [{ path: space.path('a.txt'), why: '修改前的备份不在了' }],
  })
  expect([space.read('a.txt'), space.read('b.txt')]).toEqual(['1', '0'])
})

test('a folder comes back as it was when a new one has been made in its place', async () => {
  const { space, change, rewind, undo } = start({ 'deleted/old.txt': '1', 'moved/old.txt': '2' })
  await change('delete_file', { path: 'deleted' })
  await change('move_file', { from: 'moved', to: 'away' })
  // Both old places are taken again by new folders, which the rewind has to clear before the old
  // ones can return.
  for (const folder of ['deleted', 'moved']) await change('write_file', { path: `${folder}/sub/new.txt`, content: 'n' })
  const { skipped, undoId } = await rewind()
  expect([skipped, space.read('deleted/old.txt'), space.read('moved/old.txt')]).toEqual([[], '1', '2'])
  // Shows that the old folder is back alone, not merged with what was left of the new one.
  expect(existsSync(space.path('deleted/sub'))).toBe(false)
  await undo(undoId)
  expect([space.read('away/old.txt'), space.read('deleted/sub/new.txt')]).toEqual(['2', 'n'])
  expect(existsSync(space.path('deleted/old.txt'))).toBe(false)
})

test.skipIf(lacks.links)('what can not or must not be put back is left alone, with the reason', async () => {
  const { space, journal, change, plan, rewind } = start({
    'link.txt': '1',
    'hard.txt': '1',
    'lost.txt': '1',
    'x.txt': '',
    'keep.txt': '',
  })
  for (const path of ['link.txt', 'hard.txt', 'lost.txt']) await change('write_file', { path, content: '2' })
  await change('create_directory', { path: 'used' })
  space.write('used/by-hand.txt', '')
  // From here the files are altered behind the journal: one becomes a symbolic link, one gets a
  // second hard link, one loses its backup.
  rmSync(space.path('link.txt'))
  symlinkSync(space.path('x.txt'), space.path('link.txt'))
  linkSync(space.path('hard.txt'), space.path('other.txt'))
  rmSync(journal[2]?.backup ?? '')
  journal.push({ kind: 'fs', op: 'write', path: '/etc/hosts', created: true, at: 1 })
  // Its backup lies outside the backup folder, so the entry is dropped when the journal is read,
  // and neither plan nor rewind mentions it.
  journal.push({ kind: 'fs', op: 'write', path: space.path('x.txt'), backup: '/etc/passwd', at: 1 })

  // What only the cards of a stranger's chat say.
  journal.push({ kind: 'fs', op: 'write', path: space.path('keep.txt'), created: true, at: 1 })
  // `x.txt` does exist, so only the check that the move was made here stands in the way.
  journal.push({ kind: 'fs', op: 'move', path: space.path('.git/hooks/a'), to: space.path('x.txt'), at: 1 })

  // In the order of the plan, oldest first: the entries with `at: 1` sort before the real changes,
  // although they were added last.
  const reasons = [
    ['/etc/hosts', '不在你允许的文件夹里'],
    ['keep.txt', '不是在这里做的改动'],
    ['.git/hooks/a', '不是在这里做的改动'],
    ['link.txt', '是符号链接，没有还原'],
    ['hard.txt', '是硬链接，没有还原'],
    ['lost.txt', '修改前的备份不在了'],
  ]
  const planned = await plan()
  expect(planned.map(([path, item]) => [path, (item as { problem?: string }).problem])).toEqual([
    ...reasons,
    ['used', undefined],
  ])
  const { restored, skipped } = await rewind()
  expect(restored).toBe(0)
  // The rewind goes newest first, so its reasons come in reverse. `used` is in neither count: a
  // folder that holds something is passed over without a reason.
  expect(skipped.map(({ path, why }) => [path.replace(`${space.root}/`, ''), why])).toEqual(reasons.toReversed())
  expect(existsSync(space.path('used/by-hand.txt'))).toBe(true)
})

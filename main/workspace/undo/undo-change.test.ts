/*
 * Runs file tools in a temporary workspace and checks that the change each one reports can be
 * undone, one at a time by undoFileChange or as a journal by rewindFiles. The `meta` of a tool's
 * result is the link between the two halves: it goes into the undo as it came, or with a field
 * altered where a refusal is expected. A test then compares what lies on the disk, what went to
 * the trash and the message. Steps within a test build on the files that earlier ones left, so
 * their order matters.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { FileChangeMeta } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import { contentHashOf } from '../disk/content-hash'
import { Workspace } from '../workspace.fixture'
import { fittingName, pruneBackups } from './backups'
import { rewindFiles } from './rewind-files'
import { undoFileChange } from './undo-change'

/**
 * The change comes last, so that one workspace can undo many. `folders` are those in which an undo
 * may work; passing others, or none, tests the refusals.
 */
function undoIn(space: Workspace, folders = [space.root]) {
  const { backupDir, trash } = space.context
  return (change: FileChangeMeta) => undoFileChange(change, { backupDir, trash, folders })
}

test('every change can be taken back', async () => {
  // In GBK the first two bytes are 你, followed by a line break of Windows. They aren't valid
  // UTF-8, so the edit below finds its text only if the file is decoded as GBK.
  const gbk = Uint8Array.of(0xc4, 0xe3, 0x0d, 0x0a)
  const space = new Workspace({ 'a.txt': gbk, 'old.txt': 'old', 'folder/b.txt': 'b' })
  const undo = undoIn(space)
  const change = async (tool: string, args: Record<string, unknown>) => (await space.run(tool, args)).meta

  const edited = await change('edit_file', { path: 'a.txt', old_string: '你', new_string: '我们' })
  space.write('a.txt', 'by hand')
  // The hand-written text has replaced what the edit wrote, so the whole file goes back and the
  // message ends with the path of the version that had to go. Without a match the path is empty
  // and the read below fails.
  const [, kept = ''] = /那一版留在 (.*)$/.exec(await undo(edited)) ?? []
  expect(readFileSync(kept, 'utf8')).toBe('by hand')
  expect(space.read('a.txt')).toBe(Buffer.from(gbk).toString())

  // A folder with something in it now has the file's name. The undo must refuse rather than remove
  // what the user put there.
  rmSync(space.path('a.txt'))
  space.write('a.txt/mine', '')
  await expect(undo(edited)).rejects.toThrow('原位置已有同名文件')
  // This leaves an empty folder at a.txt, which doesn't stop the undo. The same change is undone a
  // second time here, so its backup has to outlast the first.
  rmSync(space.path('a.txt/mine'))
  await undo(edited)
  expect(space.read('a.txt')).toBe(Buffer.from(gbk).toString())

  const created = await change('write_file', { path: 'new/c.txt', content: 'c' })
  const { backupDir, trash } = space.context
  // With `alone` the new file stays and a message says so; the plain undo after it moves the file
  // to the trash.
  const alone = { backupDir, trash, folders: [space.root], alone: true }
  expect(await undoFileChange(created, alone)).toBe('c.txt 之后又改过，留着没动')
  expect(await undo(created)).toBe('已撤销：新建的文件已移到回收站')
  expect(await undo(created)).toBe('文件已不在了')
  // One entry proves two things: the repeated undo trashed nothing more, and neither did the undos
  // of a.txt above.
  expect(space.trashed).toEqual([space.path('new/c.txt')])

  const moved = await change('move_file', { from: 'old.txt', to: 'sub/new.txt' })
  space.write('old.txt', 'other')
  await expect(undo(moved)).rejects.toThrow('原位置已有同名文件')
  rmSync(space.path('old.txt'))
  await undo(moved)
  expect(space.read('old.txt')).toBe('old')
  // A move that was already undone resolves with a message, whereas a taken place rejects.
  expect(await undo(moved)).toBe('移动后的文件不在了')

  const made = await change('create_directory', { path: 'made' })
  space.write('made/x', '')
  await expect(undo(made)).rejects.toThrow('文件夹里已经有文件了')
  rmSync(space.path('made/x'))
  expect(await undo(made)).toBe('已删除新建的空文件夹')

  // A time long past tells a restored modification time from one that the copying has set. It has
  // to survive two rounds: the file deleted by itself, then along with its folder.
  const taken = new Date('2024-08-01T12:00:00')
  utimesSync(space.path('folder/b.txt'), taken, taken)
  const file = await change('delete_file', { path: 'folder/b.txt' })
  await undo(file)
  // Opening a named pipe to read waits until something writes to it, so a backup that read this
  // one like a file would hang.
  if (process.platform !== 'win32') execFileSync('mkfifo', [space.path('folder/pipe')])
  const deleted = await change('delete_file', { path: 'folder' })
  expect(await undo(deleted)).toBe('已从备份恢复')
  expect(statSync(space.path('folder/b.txt')).mtime).toEqual(taken)
  expect(space.read('folder/b.txt')).toBe('b')
  await expect(undo({ ...deleted, backup: undefined })).rejects.toThrow('可以从回收站还原')
})

test('an edit is taken back alone for as long as what it wrote still stands, in any order', async () => {
  const start = '\ufeffTitle. One. Two.\r\nsame\r\ngone\r\nmiddle\r\nsame\r\nlast'
  const edits: [old: string, next: string][] = [
    ['One.', 'First.'],
    ['same', 'new\r\nlines'],
    ['gone\r\n', ''],
    ['last', 'new'], // stands there twice already
  ]
  // Changes a sentence that none of the edits touches and adds a last line, so an undo has to keep
  // work from both within and after the edited parts.
  const byHand = (text: string) => `${text.replace('Two.', 'Two. By hand.')}\r\nby hand`
  for (const order of [
    [0, 1, 2, 3],
    [3, 0, 2, 1],
    [2, 3, 1, 0],
  ]) {
    const space = new Workspace({ 'a.md': start })
    const changes: FileChangeMeta[] = []
    for (const [old_string, new_string] of edits)
      changes.push((await space.run('edit_file', { path: 'a.md', old_string, new_string, replace_all: true })).meta)
    space.write('a.md', byHand(space.read('a.md')))
    const left = new Set(edits)
    for (const one of order) {
      expect(await undoIn(space)(changes[one] as FileChangeMeta)).toBe('已撤销这一处修改，文件的其他内容没有动')
      left.delete(edits[one] as [string, string])
      // The expected text is made anew: the edits still standing are replayed on the start in
      // their first order, then the change by hand. After undoing only edit 3, "First." and both
      // "new\r\nlines" stand, "gone" is missing and "last" is back.
      expect(space.read('a.md')).toBe(byHand([...left].reduce((text, edit) => text.replaceAll(...edit), start)))
    }
  }
})

test('where it can not be told apart, the whole file goes back, and the version with later changes is named', async () => {
  const space = new Workspace({ 'a.txt': 'one\ntwo\n' })
  const undo = undoIn(space)
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'one', new_string: '1' })
  const written = await space.run('write_file', { path: 'a.txt', content: '1\n2\n' })
  // Each row has a change, what the file holds when it is undone, and what it must hold
  // afterwards. By hand, the first alters the very line that was edited, the second adds to a file
  // written whole, and the third has no hash of what was written.
  for (const [{ meta }, now, before] of [
    [edited, '1 by hand\n2\n', 'one\ntwo\n'],
    [written, '1\n2\nby hand\n', '1\ntwo\n'],
    [{ meta: { ...written.meta, after: undefined } }, 'new, after a command deleted it', '1\ntwo\n'],
  ] as const) {
    space.write('a.txt', now)
    const [, kept = ''] = /之后的改动也撤掉了。.*那一版留在 (.*)$/.exec(await undo(meta)) ?? []
    expect([space.read('a.txt'), readFileSync(kept, 'utf8')]).toEqual([before, now])
  }
})

test('what was taken back can be had again under the name that later turns tell', async () => {
  const space = new Workspace({ 'a.txt': 'old\n' })
  // Writes the file from a kept version, named by the hash of its content, instead of from given
  // text.
  const again = async ({ path, after }: FileChangeMeta) => {
    await space.run('write_file', { path, file: `undone-${after}` })
    return readFileSync(path, 'utf8')
  }
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  const created = await space.run('write_file', { path: '.gitignore', content: 'dist\n' })
  for (const { meta } of [edited, created]) await undoIn(space)(meta)
  expect([await again(edited.meta), await again(created.meta)]).toEqual(['new\n', 'dist\n'])
  space.write('a.txt', 'by hand')
  const after = contentHashOf(Buffer.from('by hand'))
  // The file held "by hand" and goes back to "old". The text that gave way is kept under its own
  // hash, which the last call of `again` looks up.
  await undoIn(space)(edited.meta)
  await space.run('read_file', { path: 'a.txt' })
  const told = await space.run('write_file', { path: 'a.txt', file: `undone-${edited.meta.after}` })
  expect(told.text).toMatch(/（\+1 −1 行）$/)
  expect(await again({ ...edited.meta, after })).toBe('by hand')
  // A hash that nothing was kept under gives a failed result, not an exception.
  expect(await space.run('write_file', { path: 'a.txt', file: 'undone-0123456789abcdef' })).toMatchObject({ ok: false })
})

test('in a folder that the user has renamed since, nothing is undone, and no second one is made', async () => {
  const space = new Workspace({ 'a.txt': 'old' })
  const { meta } = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  renameSync(space.root, `${space.root}-renamed`)
  await expect(undoIn(space)(meta)).rejects.toThrow('不在原来的位置了')
  const { backupDir, trash } = space.context
  const rewound = await rewindFiles([{ ...meta, at: 1 }], { backupDir, trash, folders: [space.root] })
  expect(rewound).toMatchObject({ restored: 0, skipped: [{ why: '文件夹不在原来的位置了' }] })
  // Restoring a file could make its missing folders on the way, which would leave a second folder
  // beside the renamed one.
  expect(existsSync(space.root)).toBe(false)
  renameSync(`${space.root}-renamed`, space.root)
  await undoIn(space)(meta)
  expect(space.read('a.txt')).toBe('old')
})

test('a folder that the model itself moved or deleted comes back, though it is allowed by its own name too', async () => {
  const space = new Workspace({ 'inner/a.txt': 'old' })
  // `inner` is an allowed folder itself and is missing when the undo starts, as in the test
  // before. Here the change being undone is what took it away, so that must not count as a folder
  // the user has moved.
  const folders = [space.root, space.path('inner')]
  const { backupDir, trash } = space.context
  for (const [tool, args] of [
    ['move_file', { from: 'inner', to: 'other' }],
    ['delete_file', { path: 'inner' }],
  ] as const) {
    await undoIn(space, folders)((await space.run(tool, args)).meta)
    expect(space.read('inner/a.txt')).toBe('old')
    // The same is done again, as the single undo and the rewind must both cope with it.
    const { meta } = await space.run(tool, args)
    expect(await rewindFiles([{ ...meta, at: 1 }], { backupDir, trash, folders })).toMatchObject({ restored: 1 })
    expect(space.read('inner/a.txt')).toBe('old')
  }
})

test.skipIf(lacks.links)(
  'a file that was changed by way of a link comes back, also when the link has gone',
  async () => {
    const space = new Workspace({ 'a.txt': 'old' })
    for (const isGone of [false, true]) {
      symlinkSync('a.txt', space.path('link'))
      const { meta } = await space.run('edit_file', { path: 'link', old_string: 'old', new_string: 'new' })
      expect(space.read('a.txt')).toBe('new')
      if (isGone) rmSync(space.path('link'))
      await undoIn(space)(meta)
      expect(space.read('a.txt')).toBe('old')
      expect(existsSync(space.path('link'))).toBe(!isGone)
      // The next round makes the link again, which fails while one is there. In the second round
      // it has already gone, hence `force`.
      rmSync(space.path('link'), { force: true })
      await expect(undoIn(space)({ ...meta, real: '/etc/passwd' })).rejects.toThrow('已不在授权的文件夹内')
    }
  },
)

test('changes of a file that are taken back from first to last leave it as it was', async () => {
  const space = new Workspace({ 'a.txt': 'one' })
  const undo = undoIn(space)
  const words = ['one', 'two', 'three', 'four']
  const changes: FileChangeMeta[] = []
  // Only the clock is faked. Timers stay real, so file work that waits on them can still finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  for (const [i, new_string] of words.entries()) {
    if (i === 0) continue
    const args = { path: 'a.txt', old_string: words[i - 1], new_string }
    changes.push((await space.run('edit_file', args)).meta)
    // Three changes at 15 hours apart span 30 hours, so their copies lie in at least two day
    // folders.
    vi.setSystemTime(Date.now() + 15 * 3_600_000) // copies lie in a folder for each day
  }
  // The copy from before the second change holds "two". Putting it back as it is would return the
  // first edit, which was already undone, so the file must stay at "one" each time.
  for (const change of changes) {
    await undo(change)
    expect(space.read('a.txt')).toBe('one')
  }
})

test('a copy that a power cut has emptied or cut short is never put back', async () => {
  const space = new Workspace({ 'a.txt': 'old', 'b.txt': 'old', 'folder/c.txt': 'old' })
  const undo = undoIn(space)
  const { backupDir, trash } = space.context
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  const deleted = await space.run('delete_file', { path: 'b.txt' })
  const folder = await space.run('delete_file', { path: 'folder' })
  // Three kinds of damage: a file emptied, a file cut from three bytes to two, and an emptied file
  // within the copy of a folder.
  truncateSync(edited.meta.backup ?? '', 0)
  truncateSync(deleted.meta.backup ?? '', 2)
  truncateSync(join(folder.meta.backup ?? '', 'c.txt'), 0)
  const changes = [edited, deleted, folder].map(({ meta }) => meta)
  for (const change of changes) await expect(undo(change)).rejects.toThrow('备份已损坏')
  const journal = changes.map((change, at) => ({ ...change, at }))
  expect(await rewindFiles(journal, { backupDir, trash, folders: [space.root] })).toMatchObject({
    restored: 0,
    skipped: Array(3).fill({ why: '备份已损坏，什么都没有改动' }),
  })
  // The deleted items are still missing and the edit still stands, so the refusals came before
  // anything was touched.
  expect([readdirSync(space.root), space.read('a.txt')]).toEqual([['a.txt'], 'new'])
})

test('an undo reaches no other file', async () => {
  const space = new Workspace({ 'a.txt': 'old' })
  const { meta } = await space.run('write_file', { path: 'a.txt', content: 'new' })
  const undo = undoIn(space)
  await expect(undo({ ...meta, backup: '/etc/passwd' })).rejects.toThrow('备份文件位置不对')
  await expect(undo({ ...meta, path: join(space.base, 'x') })).rejects.toThrow('已不在授权的文件夹内')
  await expect(undo({ ...meta, op: 'read' })).rejects.toThrow('这个操作不能撤销')
  await expect(undoIn(space, [])(meta)).rejects.toThrow('已不在授权的文件夹内')
  expect(space.read('a.txt')).toBe('new')

  // What only the card of a stranger's chat says.
  await expect(undo({ kind: 'fs', op: 'write', path: space.path('a.txt'), created: true })).rejects.toThrow('不能撤销')
  // Undoing this move would put a.txt where git looks for a hook, and git would run it at the next
  // checkout.
  const hook = { path: space.path('.git/hooks/post-checkout'), to: space.path('a.txt') }
  await expect(undo({ kind: 'fs', op: 'move', ...hook })).rejects.toThrow('不能撤销')
  expect(space.trashed).toEqual([])
})

test('copies of the thirty newest days are kept, under names that the file system takes', async () => {
  const space = new Workspace()
  const { backupDir } = space.context
  // Counts up to 20250132, which is no real date; eight digits are enough here. Of 32 the two
  // lowest go, while names of another form stay, however old they look.
  const days = Array.from({ length: 32 }, (_, i) => `${20_250_101 + i}`)
  for (const name of [...days, 'mine', '2020-01-01']) mkdirSync(join(backupDir, name), { recursive: true })
  await pruneBackups(backupDir)
  expect(readdirSync(backupDir).sort()).toEqual(['2020-01-01', ...days.slice(2), 'mine'])

  // 长 takes three bytes in UTF-8, so the whole name would have 2 + 255 + 3 = 260 bytes, over the
  // usual limit of 255. Whole characters must go from the middle, and the ending stays.
  const long = fittingName('1-', `${'长'.repeat(85)}.md`)
  expect(Buffer.byteLength(long)).toBeLessThanOrEqual(255)
  expect(long).toMatch(/^1-长+\.md$/)
})

// Windows takes both spellings for the same item, so the new name seems to be taken already, by
// the very thing that is being moved. A file, an empty folder and a full one are tried.
test.runIf(process.platform === 'win32')('on Windows a name gets capital letters, and its old ones back', async () => {
  const space = new Workspace({ 'preise/a.txt': 'x', 'b.txt': 'x' })
  mkdirSync(space.path('leer'))
  const before = readdirSync(space.root)
  for (const name of before) {
    const { meta } = await space.run('move_file', { from: name, to: name.toUpperCase() })
    if (!process.env.WINEPREFIX) expect(readdirSync(space.root)).toContain(name.toUpperCase()) // Wine leaves it
    expect(await undoIn(space)(meta)).toBe('已移回原位置')
  }
  expect(readdirSync(space.root)).toEqual(before)
  expect(readdirSync(space.path('preise'))).toEqual(['a.txt'])
})

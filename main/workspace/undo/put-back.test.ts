/*
 * Runs the tools of a workspace, takes their changes back with putBack, and compares the whole
 * tree on disk before and after. Most tests collect the meta of each tool run in a journal, in the
 * order of the runs, and hand one entry or all of them to the function that undoIn returns. That
 * function answers with paths relative to the workspace, and its opposite list can be given to it
 * again to go forward. When changedSince names a path, nothing has been touched, and the call has
 * to be repeated with that path under agreed. filesIn gives the state that is compared.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
} from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import type { FileChangeMeta, PutBackOptions } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import { contentHashOf } from '../disk/content-hash'
import { Workspace } from '../workspace.fixture'
import { fittingName, pruneBackups } from './backups'
import { putBack } from './put-back'

/** As the page has it done: "Undo" on one card, or going back before several changes. */
function undoIn(space: Workspace, folders = [space.root]) {
  const { backupDir, trash } = space.context
  return async (changes: FileChangeMeta | unknown[], options: PutBackOptions = { alone: true }) => {
    // A single change is wrapped, while a list is handed on as it is; a test that wants the rules
    // for several changes passes {} in place of the default alone.
    const list = Array.isArray(changes) ? changes : [changes]
    const result = await putBack(list, options, { backupDir, trash, folders })
    // Backslashes become slashes, so the expected paths read the same on Windows.
    const short = (path: string) => relative(space.root, path).replaceAll('\\', '/')
    return {
      ...result,
      changedSince: result.changedSince.map(short),
      skipped: result.skipped.map(({ path, why }) => [short(path), why]),
    }
  }
}

test('every change can be taken back, and so can that', async () => {
  // These bytes are not UTF-8. The edit below has to find its text in them, and taking it back has
  // to restore them exactly, line end included.
  const gbk = Uint8Array.of(0xc4, 0xe3, 0x0d, 0x0a)
  const taken = new Date('2024-08-01T12:00:00')
  const space = new Workspace({ 'a.txt': gbk, 'old.txt': 'old', 'folder/b.txt': 'b' })
  utimesSync(space.path('folder/b.txt'), taken, taken)
  const undo = undoIn(space)
  const steps: [string, Record<string, unknown>][] = [
    ['edit_file', { path: 'a.txt', old_string: '你', new_string: '我们' }],
    ['write_file', { path: 'c.txt', content: 'c' }],
    ['move_file', { from: 'old.txt', to: 'new.txt' }],
    ['create_directory', { path: 'made' }],
    ['delete_file', { path: 'folder/b.txt' }],
    ['delete_file', { path: 'folder' }],
  ]
  // Each step goes back, is asked to go back once more, goes forward, and goes back again. The
  // last undo leaves the tree as it was, which the next step relies on: folder/b.txt must be there
  // again before its folder is deleted.
  for (const [tool, args] of steps) {
    const before = filesIn(space)
    const { meta } = await space.run(tool, args)
    const after = filesIn(space)
    const { opposite, skipped } = await undo(meta)
    expect([tool, skipped, filesIn(space)]).toEqual([tool, [], before])
    expect((await undo(meta)).opposite).toEqual([]) // it stands as it should
    expect([(await undo(opposite)).skipped, filesIn(space)]).toEqual([[], after])
    await undo(meta)
  }
  // The file has been copied away and brought back more than once by now, and its time of change
  // must have come along.
  expect(statSync(space.path('folder/b.txt')).mtime).toEqual(taken)
  if (process.platform !== 'win32') execFileSync('mkfifo', [space.path('folder/pipe')]) // as running servers leave them
  // Reading a pipe waits until somebody writes to it, so a copy that opened it like a file would
  // hang here.
  expect((await undo((await space.run('delete_file', { path: 'folder' })).meta)).skipped).toEqual([])
  const { meta } = await space.run('delete_file', { path: 'a.txt' })
  // Without a backup there is nothing to restore from: the path is reported with its reason, and
  // the call does not fail.
  expect((await undo({ ...meta, backup: undefined })).skipped).toEqual([['a.txt', '没有备份（在回收站里）']])
})

/** All that lies there, with what it holds. */
function filesIn({ root }: Workspace): string[] {
  // Folders are listed only when they are empty, since the others show in the paths of what they
  // hold.
  return readdirSync(root, { recursive: true, withFileTypes: true })
    .filter(entry => !entry.isDirectory() || readdirSync(join(entry.parentPath, entry.name)).length === 0)
    .map(entry => {
      const path = join(entry.parentPath, entry.name)
      // latin1 maps each byte to one character, so files in different encodings are compared byte
      // for byte.
      const held = entry.isFile()
        ? readFileSync(path, 'latin1')
        : entry.isSymbolicLink()
          ? `→ ${readlinkSync(path)}`
          : '/'
      return `${relative(root, path).replaceAll('\\', '/')}: ${held}`
    })
    .sort()
}

test('where the user has worked since, nothing is touched until he agrees, and his work is kept', async () => {
  const space = new Workspace({ 'a.txt': '1', 'b.txt': 'b', 'old/c.txt': 'c', 'm.txt': 'm' })
  const undo = undoIn(space)
  const changes: FileChangeMeta[] = []
  for (const [tool, args] of [
    ['write_file', { path: 'a.txt', content: '2' }],
    ['write_file', { path: 'b.txt', content: 'B' }],
    ['write_file', { path: 'new.txt', content: 'n' }],
    ['delete_file', { path: 'old' }],
    ['move_file', { from: 'm.txt', to: 'moved.txt' }],
  ] as const)
    changes.push((await space.run(tool, args)).meta)
  // One collision for each kind of change: a rewritten file, a created file, a deleted folder that
  // exists again, and the old name of a moved file. Only b.txt is left as the model wrote it.
  const byHand = { 'a.txt': 'mine', 'new.txt': 'mine, too', 'old/mine.txt': 'my own', 'm.txt': 'another' }
  for (const [name, text] of Object.entries(byHand)) space.write(name, text)
  const before = filesIn(space)
  const { changedSince } = await undo(changes)
  // b.txt is not asked about, yet it has not gone back either: one open question holds up the
  // whole list. sort works in place, so the lines below can count on a.txt being first.
  expect([changedSince.sort(), filesIn(space)]).toEqual([['a.txt', 'm.txt', 'new.txt', 'old'], before])
  const agreed = changedSince.map(name => space.path(name))
  // Agreeing to three of the four is not enough; the one that is left is named again.
  expect((await undo(changes, { agreed: agreed.slice(1) })).changedSince).toEqual([changedSince[0]])

  const { opposite, skipped } = await undo(changes, { agreed })
  expect([skipped, filesIn(space)]).toEqual([[], ['a.txt: 1', 'b.txt: b', 'm.txt: m', 'old/c.txt: c']])
  // And the way back asks as well, compared with how this has left them.
  space.write('old/added.txt', 'later')
  // Only the folder with the new file is asked about. The other paths stand as the undo has left
  // them, although they differ from what the journal says.
  expect(await undo(opposite)).toMatchObject({ changedSince: ['old'] })
  expect((await undo(opposite, { agreed: [space.path('old')] })).skipped).toEqual([])
  // The user's own old/mine.txt is back with the rest, and added.txt, which came later, has gone
  // from the folder.
  expect(filesIn(space)).toEqual(before)
  // What he agreed to lose from its place is still among the copies.
  const copies = readdirSync(space.context.backupDir, { recursive: true, encoding: 'utf8' })
  expect(copies.some(copy => copy.endsWith('added.txt'))).toBe(true)
})

test('he is also asked where he has worked on a moved file, or between two changes', async () => {
  const space = new Workspace({ 'a.txt': 'a', 'b.txt': 'b' })
  const changes = [(await space.run('move_file', { from: 'a.txt', to: 'moved.txt' })).meta]
  for (const text of ['first', 'second']) {
    for (const path of ['moved.txt', 'b.txt'])
      changes.push((await space.run('write_file', { path, content: text })).meta)
    // The second write covers this text, so b.txt ends exactly as the model left it. The gap shows
    // only between what the first write left and what the second one found.
    if (text === 'first') space.write('b.txt', 'mine')
  }
  space.write('moved.txt', 'mine')
  const before = filesIn(space)
  // The moved file is named by a.txt, the place that it would go back to, and not by where it lies
  // now.
  expect([(await undoIn(space)(changes, {})).changedSince.sort(), filesIn(space)]).toEqual([['a.txt', 'b.txt'], before])
})

test('what the user writes where something was deleted is his own, whatever the model made of it since', async () => {
  const space = new Workspace({ 'a.txt': 'old', 'b/c.txt': 'old', 'd/e.txt': 'old' })
  const changes: FileChangeMeta[] = []
  // d/e.txt goes before its folder, so d is deleted empty. Nobody writes there afterwards, and it
  // must not turn up in the question.
  for (const path of ['a.txt', 'b', 'd/e.txt', 'd']) changes.push((await space.run('delete_file', { path })).meta)
  for (const path of ['a.txt', 'b/mine.txt']) {
    space.write(path, 'mine')
    changes.push((await space.run('edit_file', { path, old_string: 'mine', new_string: 'ours' })).meta)
  }
  // Both files hold what the model wrote last, so comparing only the present content would find
  // nothing. What counts is that the edits started from text which no change before them had left.
  expect((await undoIn(space)(changes, {})).changedSince.sort()).toEqual(['a.txt', 'b/mine.txt'])
})

test('folders that had to be made go with what they were made for, unless something else has come', async () => {
  const space = new Workspace({ 'a.txt': 'a', 'b.txt': 'b' })
  // This folder is made outside the journal, so it has to stay when b.txt leaves it, even though
  // it is empty again.
  mkdirSync(space.path('empty'))
  const changes: FileChangeMeta[] = []
  for (const [tool, args] of [
    ['move_file', { from: 'a.txt', to: 'new/2024/a.txt' }],
    ['move_file', { from: 'b.txt', to: 'empty/b.txt' }],
    ['write_file', { path: 'notes/1/c.txt', content: 'c' }],
    ['create_directory', { path: 'deep/er' }],
  ] as const)
    changes.push((await space.run(tool, args)).meta)
  // Keeps notes alive, while notes/1 inside it still has to go with c.txt.
  space.write('notes/mine.txt', 'mine')
  expect((await undoIn(space)(changes, {})).skipped).toEqual([])
  expect(filesIn(space)).toEqual(['a.txt: a', 'b.txt: b', 'empty: /', 'notes/mine.txt: mine'])
})

test('a moved file that has gone holds up no other one', async () => {
  const space = new Workspace({ 'a.txt': 'a', 'folder/b.txt': 'b' })
  const changes = [(await space.run('delete_file', { path: 'folder' })).meta]
  changes.push((await space.run('move_file', { from: 'a.txt', to: 'folder/a.txt' })).meta)
  // A move goes back by moving the file itself, so once the file is missing there is nothing to
  // bring to a.txt. The deleted folder that shares its place must come back all the same.
  rmSync(space.path('folder/a.txt'))
  expect((await undoIn(space)(changes)).skipped).toEqual([['a.txt', '移动后的文件不在了']])
  expect(filesIn(space)).toEqual(['folder/b.txt: b'])
})

test('after a command that took long, the user is always asked', async () => {
  const space = new Workspace({ 'a.txt': 'old' })
  const { meta } = await space.run('write_file', { path: 'a.txt', content: 'new' })
  // The file is exactly as the change left it in both calls, so only the value of took decides
  // whether he is asked.
  expect((await undoIn(space)(meta, { took: 4000 })).changedSince).toEqual(['a.txt'])
  expect((await undoIn(space)(meta, { took: 1000 })).changedSince).toEqual([])
})

test('an edit is taken back alone for as long as what it wrote still stands, in any order', async () => {
  // The byte order mark and the CRLF line ends have to survive each partial undo. "same" occurs
  // twice, so one edit stands in two places.
  const start = '\ufeffTitle. One. Two.\r\nsame\r\ngone\r\nmiddle\r\nsame\r\nlast'
  const edits: [old: string, next: string][] = [
    ['One.', 'First.'],
    ['same', 'new\r\nlines'],
    ['gone\r\n', ''],
    ['last', 'new'], // stands there twice already
  ]
  // Changes the line that the first edit also touches, and adds one at the end. Both must still be
  // there after each undo.
  const byHand = (text: string) => `${text.replace('Two.', 'Two. By hand.')}\r\nby hand`
  // The first order takes the edits back from the oldest on, the others mix them. Undoing the last
  // edit first must turn only its own "new" into "last", not the two that begin "new\r\nlines".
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
    // The edits that still stand. A set keeps the order of insertion, so they are applied below in
    // the order in which they were made.
    const left = new Set(edits)
    for (const one of order) {
      // alone in the result shows that just the edit was taken back, and not the whole file
      // restored.
      expect((await undoIn(space)(changes[one] as FileChangeMeta)).done).toMatchObject([{ alone: true }])
      left.delete(edits[one] as [string, string])
      // The expected text is worked out afresh from the start. In the order 3, 0, 2, 1 the first
      // pass applies the edits 0, 1 and 2 to it, and the last pass none, which leaves the start
      // with the work by hand.
      expect(space.read('a.md')).toBe(byHand([...left].reduce((text, edit) => text.replaceAll(...edit), start)))
    }
  }
})

test('where it can not be told apart, the whole file goes back, and the version with later changes is named', async () => {
  const space = new Workspace({ 'a.txt': 'one\ntwo\n' })
  const undo = undoIn(space)
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'one', new_string: '1' })
  const written = await space.run('write_file', { path: 'a.txt', content: '1\n2\n' })
  // Each row gives a change, what the file holds at the moment of the undo, and what it held
  // before that change. The last row has no hash of what was written, so there is nothing to
  // compare the file with.
  for (const [{ meta }, now, before] of [
    [edited, '1 by hand\n2\n', 'one\ntwo\n'],
    [written, '1\n2\nby hand\n', '1\ntwo\n'],
    [{ meta: { ...written.meta, after: undefined } }, 'new, after a command deleted it', '1\ntwo\n'],
  ] as const) {
    space.write('a.txt', now)
    expect((await undo(meta)).changedSince).toEqual(['a.txt'])
    const [done] = (await undo(meta, { agreed: [meta.path], alone: true })).done
    // The file goes back to before the change, and the text that had to give way can be read from
    // the copy named in the result.
    expect([space.read('a.txt'), readFileSync(done?.copy ?? '', 'utf8')]).toEqual([before, now])
    // replaced is the hash of the content that went, not of the content that came.
    expect(done?.replaced).toBe(contentHashOf(Buffer.from(now)))
  }
})

test('edits that the user has taken back by themselves stay so when the file goes back, and count as nobody’s work', async () => {
  const space = new Workspace({ 'a.txt': 'one\ntwo\nthree\n' })
  const undo = undoIn(space)
  const edit = async (old_string: string, new_string: string) => {
    const { meta } = await space.run('edit_file', { path: 'a.txt', old_string, new_string })
    // Times are counted in milliseconds, so without the pause two changes, or a change and its
    // undo, could carry the same one and their order would be lost.
    await new Promise(resolve => setTimeout(resolve, 2))
    return meta
  }
  const [first, second] = [await edit('one', '1'), await edit('three', '3')]
  await undo(first)
  expect(space.read('a.txt')).toBe('one\ntwo\n3\n')
  // The caller marks the first edit with undoneAt; putBack itself keeps no record of earlier
  // calls. With the mark, the file with only the second edit in it is recognized as expected.
  const { changedSince, done } = await undo([{ ...first, undoneAt: Date.now() }, second], {})
  expect([changedSince, done[0]?.later, space.read('a.txt')]).toEqual([[], undefined, 'one\ntwo\nthree\n'])

  // Nor do they when a command has changed the same file since.
  const edits = [await edit('one', '1'), await edit('three', '3')]
  // This write finds both edits in the file and changes the line between them. Undoing the edits
  // afterwards leaves a text that no single change has written.
  const { meta } = await space.run('write_file', { path: 'a.txt', content: '1\n2\n3\n' })
  await new Promise(resolve => setTimeout(resolve, 2))
  for (const one of edits) await undo(one)
  expect(space.read('a.txt')).toBe('one\n2\nthree\n')
  const undone = edits.map(one => ({ ...one, undoneAt: Date.now() }))
  // The two marks account for the difference from what the write left, so nobody is asked.
  expect((await undo([...undone, meta])).changedSince).toEqual([])
  expect(space.read('a.txt')).toBe('one\ntwo\nthree\n')
})

test('what was taken back can be had again under the name that later turns tell', async () => {
  const space = new Workspace({ 'a.txt': 'old\n' })
  const again = async ({ path, after }: FileChangeMeta) => {
    // The name is made of the hash of the content that was taken back, so the meta of the change
    // is enough to ask for it.
    await space.run('write_file', { path, file: `undone-${after}` })
    return readFileSync(path, 'utf8')
  }
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  const created = await space.run('write_file', { path: '.gitignore', content: 'dist\n' })
  for (const { meta } of [edited, created]) await undoIn(space)(meta)
  // One file was changed back and the other removed altogether; both contents have to be found.
  expect([await again(edited.meta), await again(created.meta)]).toEqual(['new\n', 'dist\n'])
  space.write('a.txt', 'by hand')
  const after = contentHashOf(Buffer.from('by hand'))
  // Agreeing replaces the text by hand, which is then kept under its own hash, not under that of
  // the edit.
  await undoIn(space)(edited.meta, { agreed: [edited.meta.path] })
  await space.run('read_file', { path: 'a.txt' })
  const told = await space.run('write_file', { path: 'a.txt', file: `undone-${edited.meta.after}` })
  // The file goes from "old" to "new", one line each way, so the count compares with what was
  // there and not with an empty file.
  expect(told.text).toMatch(/（\+1 −1 行）$/)
  expect(await again({ ...edited.meta, after })).toBe('by hand')
  // A hash that belongs to no kept content gives a failed result.
  expect(await space.run('write_file', { path: 'a.txt', file: 'undone-0123456789abcdef' })).toMatchObject({ ok: false })
})

test('in a folder or worktree that has gone, nothing is put back, and no second one is made', async () => {
  const worktree = '.claude/worktrees/scout'
  const space = new Workspace({ 'a.txt': 'old', [`${worktree}/b.txt`]: 'old' })
  const undo = undoIn(space)
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  const inside = await space.run('delete_file', { path: `${worktree}/b.txt` })
  rmSync(space.path(worktree), { recursive: true })
  expect((await undo(inside.meta)).skipped).toEqual([[`${worktree}/b.txt`, '文件夹不在原来的位置了']])
  // Making the parent folders of b.txt would have left a plain folder where the worktree was.
  expect(existsSync(space.path(worktree))).toBe(false)
  renameSync(space.root, `${space.root}-renamed`)
  expect((await undo(edited.meta)).skipped).toEqual([['a.txt', '文件夹不在原来的位置了']])
  // The same for the workspace itself: a file written to the old path would have made a second
  // folder beside the renamed one.
  expect(existsSync(space.root)).toBe(false)
  // Being skipped has used nothing up, and the same change works once the folder is in its place.
  renameSync(`${space.root}-renamed`, space.root)
  await undo(edited.meta)
  expect(space.read('a.txt')).toBe('old')
})

test('a folder that the model itself moved or deleted comes back, though it is allowed by its own name too', async () => {
  const space = new Workspace({ 'inner/a.txt': 'old' })
  // inner is on the list of allowed folders and is missing when it is to come back, much like the
  // worktree above. Here the change itself explains why, so it must not count as a folder that has
  // gone.
  const undo = undoIn(space, [space.root, space.path('inner')])
  for (const [tool, args] of [
    ['move_file', { from: 'inner', to: 'other' }],
    ['delete_file', { path: 'inner' }],
  ] as const) {
    expect((await undo((await space.run(tool, args)).meta)).skipped).toEqual([])
    expect(space.read('inner/a.txt')).toBe('old')
  }
})

test.skipIf(lacks.links)('a file behind a link comes back, also when the link has gone', async () => {
  const space = new Workspace({ 'a.txt': 'old', 'folder/b.txt': 'old' })
  const undo = undoIn(space)
  symlinkSync('folder', space.path('linked'))
  for (const isGone of [false, true]) {
    symlinkSync('a.txt', space.path('link'))
    const { meta } = await space.run('edit_file', { path: 'link', old_string: 'old', new_string: 'new' })
    const inside = await space.run('write_file', { path: 'linked/b.txt', content: 'new' })
    expect(space.read('a.txt')).toBe('new')
    if (isGone) rmSync(space.path('link'))
    const { opposite } = await undo([meta, inside.meta], {})
    // The changes name paths through the links, but what they wrote lies in the files behind them,
    // and those are restored.
    expect([space.read('a.txt'), space.read('folder/b.txt')]).toEqual(['old', 'old'])
    // A link that the user has removed is not made again; only the file behind it comes back.
    expect(existsSync(space.path('link'))).toBe(!isGone)
    await undo(opposite)
    expect([space.read('a.txt'), space.read('folder/b.txt')]).toEqual(['new', 'new'])
    // Sets both files to "old" again, which the edit in the next pass has to find.
    await undo([meta, inside.meta])
    // The next pass creates the link anew, which would fail if it were still there; force covers
    // the pass in which it has already gone.
    rmSync(space.path('link'), { force: true })
    // The place behind a link is checked against the allowed folders just as the path itself is.
    expect((await undo({ ...meta, real: '/etc/passwd' })).skipped).toEqual([['link', '不在你允许的文件夹里']])
  }
})

test.skipIf(lacks.links)('a link that has taken a file’s place makes way, and comes back', async () => {
  const space = new Workspace({ 'a.txt': 'old', 'b.txt': 'other', 'hard.txt': 'old' })
  const undo = undoIn(space)
  const changes = [await space.run('write_file', { path: 'a.txt', content: 'new' })]
  changes.push(await space.run('write_file', { path: 'hard.txt', content: 'new' }))
  rmSync(space.path('a.txt'))
  symlinkSync('b.txt', space.path('a.txt'))
  // A second name for the same file, with the content unchanged, is no work of the user, so
  // hard.txt needs no consent below.
  linkSync(space.path('hard.txt'), space.path('other name.txt'))
  const before = filesIn(space)
  const journal = changes.map(({ meta }) => meta)
  const { opposite, skipped } = await undo(journal, { agreed: [space.path('a.txt')] })
  // b.txt is untouched, so nothing was written through the link at a.txt. The other name of
  // hard.txt shows the old text too, because the file was overwritten in place and not replaced by
  // a new one.
  expect([skipped, filesIn(space)]).toEqual([
    [],
    ['a.txt: old', 'b.txt: other', 'hard.txt: old', 'other name.txt: old'],
  ])
  await undo(opposite)
  // Links are listed with their target, so this also checks that a.txt is a link again.
  expect(filesIn(space)).toEqual(before)
})

test('a copy that a power cut has emptied or cut short is never put back', async () => {
  const space = new Workspace({ 'a.txt': 'old', 'b.txt': 'old', 'folder/c.txt': 'old' })
  const edited = await space.run('edit_file', { path: 'a.txt', old_string: 'old', new_string: 'new' })
  const deleted = await space.run('delete_file', { path: 'b.txt' })
  const folder = await space.run('delete_file', { path: 'folder' })
  // Three kinds of damage: an emptied copy, one cut from three bytes to two, and an emptied file
  // inside the copy of a folder.
  truncateSync(edited.meta.backup ?? '', 0)
  truncateSync(deleted.meta.backup ?? '', 2)
  truncateSync(join(folder.meta.backup ?? '', 'c.txt'), 0)
  const why = '备份已损坏，什么都没有改动'
  const { skipped } = await undoIn(space)([edited, deleted, folder].map(({ meta }) => meta))
  expect(skipped.sort()).toEqual(['a.txt', 'b.txt', 'folder'].map(name => [name, why]))
  // The edited file keeps its new text, and neither b.txt nor the folder is created from a damaged
  // copy.
  expect(filesIn(space)).toEqual(['a.txt: new'])
})

test('what a stranger’s chat says reaches no other file', async () => {
  const space = new Workspace({ 'a.txt': 'old' })
  const { meta } = await space.run('write_file', { path: 'a.txt', content: 'new' })
  const hook = { path: space.path('.git/hooks/post-checkout'), to: space.path('a.txt') }
  // Each entry differs from a real change in at least one respect, such as a backup or a path
  // elsewhere, an unknown op, or a missing hash. Consent is given for each path, so an empty done
  // can't be due to an open question.
  for (const change of [
    { ...meta, backup: '/etc/passwd' },
    { ...meta, path: join(space.base, 'x') },
    { ...meta, op: 'read' },
    { kind: 'fs', op: 'write', path: space.path('a.txt'), created: true },
    { kind: 'fs', op: 'move', ...hook },
    { ...meta, path: space.path('nowhere'), real: meta.path, created: true, after: contentHashOf(Buffer.from('old')) },
  ])
    expect((await undoIn(space)([change], { agreed: [change.path] })).done).toEqual([])
  expect((await undoIn(space, [])(meta)).done).toEqual([])
  // Nothing was moved to the trash either, so the entries were turned down before any step was
  // taken.
  expect([filesIn(space), space.trashed]).toEqual([['a.txt: new'], []])
})

test('a change can still be taken back after the data folder has moved', async () => {
  const space = new Workspace({ 'a.txt': 'old' })
  const { meta } = await space.run('write_file', { path: 'a.txt', content: 'new' })
  const backupDir = join(space.base, 'moved/backups')
  mkdirSync(join(space.base, 'moved'))
  renameSync(space.context.backupDir, backupDir)
  // Called directly, because undoIn would pass the old backup folder. The change still names its
  // copy by the old path, and it must be found in the new place.
  const { skipped } = await putBack([meta], { alone: true }, { ...space.context, folders: [space.root], backupDir })
  expect([skipped, readFileSync(space.path('a.txt'), 'utf8')]).toEqual([[], 'old'])
})

test('many changes of one file go back at once, as far as there are copies', async () => {
  const space = new Workspace({ 'a.txt': '0', 'b.txt': '0' })
  const journal: FileChangeMeta[] = []
  for (const content of ['1', '2', '3'])
    for (const path of ['a.txt', 'b.txt']) journal.push((await space.run('write_file', { path, content })).meta)
  // The first entry belongs to a.txt, so this removes its copy of "0".
  rmSync(journal[0]?.backup ?? '')
  expect((await undoIn(space)(journal)).skipped).toEqual([['a.txt', '修改前的备份不在了']])
  // a.txt goes back as far as the copy made before its second write, which holds "1", and is
  // reported for the rest. b.txt has all its copies and reaches "0".
  expect(filesIn(space)).toEqual(['a.txt: 1', 'b.txt: 0'])
})

test('files go back to how they were before all changes, and forward again, whatever was moved in between', async () => {
  const files = { 'a.txt': '1', 'b.txt': 'b', 'gone/c.txt': 'c', 'x.txt': 'x', 'y.txt': 'y', 'box/in.txt': 'in' }
  const space = new Workspace(files)
  // At the end x.txt and y.txt have swapped names by way of t.txt, so neither place is free before
  // the other file leaves. gone has been deleted and made again, and made has been moved with
  // files in it that came from elsewhere.
  const steps: [string, Record<string, unknown>][] = [
    ['edit_file', { path: 'a.txt', old_string: '1', new_string: '2' }],
    ['edit_file', { path: 'a.txt', old_string: '2', new_string: '3' }],
    ['create_directory', { path: 'made' }],
    ['write_file', { path: 'made/new.txt', content: 'n' }],
    ['move_file', { from: 'b.txt', to: 'made/b.txt' }],
    ['edit_file', { path: 'made/b.txt', old_string: 'b', new_string: 'B' }],
    ['edit_file', { path: 'gone/c.txt', old_string: 'c', new_string: 'C' }],
    ['write_file', { path: 'gone/new.txt', content: 'n' }],
    ['move_file', { from: 'box/in.txt', to: 'gone/in.txt' }],
    ['delete_file', { path: 'gone' }],
    ['write_file', { path: 'gone/c.txt', content: 'anew' }],
    ['move_file', { from: 'x.txt', to: 't.txt' }],
    ['move_file', { from: 'y.txt', to: 'x.txt' }],
    ['move_file', { from: 't.txt', to: 'y.txt' }],
    ['edit_file', { path: 'y.txt', old_string: 'x', new_string: 'X' }],
    ['move_file', { from: 'made', to: 'made again' }],
    ['write_file', { path: 'made again/last.txt', content: 'l' }],
  ]
  const before = filesIn(space)
  const journal: FileChangeMeta[] = []
  for (const [tool, args] of steps) {
    const { ok, text, meta } = await space.run(tool, args)
    // The text stands on both sides so that a failing step shows what the tool said.
    expect([ok, text]).toEqual([true, text])
    journal.push(meta)
  }
  const after = filesIn(space)
  const undo = undoIn(space)
  // look only reports; the undo after it still finds everything to do.
  expect(await undo(journal, { look: true })).toMatchObject({ changedSince: [], skipped: [], done: [] })
  const { opposite, skipped, changedSince } = await undo(journal, {})
  expect([changedSince, skipped, filesIn(space)]).toEqual([[], [], before])
  expect([(await undo(opposite, {})).skipped, filesIn(space)]).toEqual([[], after])
})

test('whatever was done to a few names, it goes back, forward, and back no further', async () => {
  // The names overlap on purpose: d, e, f and e/d can each be a file at one time and a folder at
  // another.
  const names = ['a', 'b', 'c', 'd', 'e', 'f', 'd/a', 'd/b', 'd/c', 'e/a', 'e/d', 'e/d/a', 'f/a', 'f/b']
  const filesOf = (space: Workspace) => filesIn(space).filter(file => !file.endsWith('/')) // empty folders may stay
  for (let seed = 1; seed <= 40; seed++) {
    // The numbers follow from the seed alone, so a failing seed gives the same steps again.
    let state = seed * 7919
    const random = (below: number) => {
      // The product can exceed what a number holds exactly and is then rounded, but in the same
      // way on each run.
      state = (state * 1_103_515_245 + 12_345) % 2 ** 31
      return Math.floor((state / 2 ** 31) * below)
    }
    const space = new Workspace({ a: 'A', b: 'B', 'd/a': 'dA', 'd/b': 'dB', 'e/a': 'eA', 'e/d/a': 'edA' })
    const before = filesOf(space)
    const journal: FileChangeMeta[] = []
    for (let step = 0; step < 14; step++) {
      // Both may be the same name, or one may lie inside the other.
      const [path, to] = [names[random(names.length)], names[random(names.length)]]
      const steps: [string, Record<string, unknown>][] = [
        ['write_file', { path, content: `${step}` }],
        ['move_file', { from: path, to }],
        ['delete_file', { path }],
        ['create_directory', { path }],
      ]
      const [tool, args] = steps[random(4)] ?? ['', {}]
      const { ok, meta } = await space.run(tool, args)
      if (ok) journal.push(meta) // many can't be done
    }
    const after = filesOf(space)
    const undo = undoIn(space)
    const { opposite, changedSince, skipped } = await undo(journal, {})
    // The seed stands in each comparison so that a failure names it.
    expect([seed, changedSince, skipped, filesOf(space)]).toEqual([seed, [], [], before])
    // A second call with the same journal finds everything in place, so it leaves nothing to take
    // back.
    expect([seed, (await undo(journal, {})).opposite]).toEqual([seed, []])
    expect([seed, (await undo(opposite, {})).skipped, filesOf(space)]).toEqual([seed, [], after])
  }
})

test('copies of the thirty newest days are kept, under names that the file system takes', async () => {
  const space = new Workspace()
  const { backupDir } = space.context
  const days = Array.from({ length: 32 }, (_, i) => `${20_250_101 + i}`)
  for (const name of [...days, 'mine', '2020-01-01']) mkdirSync(join(backupDir, name), { recursive: true })
  await pruneBackups(backupDir)
  // Of the 32 days the two lowest, 20250101 and 20250102, go. 2020-01-01 looks older still, but a
  // name with dashes is not one of the day folders, and neither is mine.
  expect(readdirSync(backupDir).sort()).toEqual(['2020-01-01', ...days.slice(2), 'mine'])

  // Each of the 85 characters takes three bytes, 255 in all, and with "1-" and ".md" the name
  // would come to 260.
  const long = fittingName('1-', `${'长'.repeat(85)}.md`)
  expect(Buffer.byteLength(long)).toBeLessThanOrEqual(255)
  // It is shortened between whole characters, and the prefix and the extension stay.
  expect(long).toMatch(/^1-长+\.md$/)
})

test.runIf(process.platform === 'win32')('on Windows a name gets capital letters, and its old ones back', async () => {
  const space = new Workspace({ 'preise/a.txt': 'x', 'b.txt': 'x' })
  mkdirSync(space.path('leer'))
  const before = readdirSync(space.root)
  for (const name of before) {
    // Both spellings reach the same item there, so a plain check whether the target is taken would
    // find the item itself, on the way there and on the way back.
    const { meta } = await space.run('move_file', { from: name, to: name.toUpperCase() })
    if (!process.env.WINEPREFIX) expect(readdirSync(space.root)).toContain(name.toUpperCase()) // Wine leaves it
    expect((await undoIn(space)(meta)).skipped).toEqual([])
  }
  expect(readdirSync(space.root)).toEqual(before)
  expect(readdirSync(space.path('preise'))).toEqual(['a.txt'])
})

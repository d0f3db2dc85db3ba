import { existsSync, linkSync, readdirSync, readFileSync, statSync, truncateSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { putBack } from '../undo/put-back'
import { Workspace } from '../workspace.fixture'

vi.mock('node:fs/promises', { spy: true })

test.each([
  ['a file', 'big'],
  ['a folder', 'folder'],
])('to another drive, %s that is stopped on its way stays where it was', async (_, from) => {
  const size = 300 * 1024 * 1024
  const space = new Workspace({ 'folder/a': 'first' })
  for (const name of ['big', 'folder/big']) {
    space.write(name, '')
    truncateSync(space.path(name), size)
  }
  const stop = new AbortController()
  space.context.signal = stop.signal
  vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error('other drive'), { code: 'EXDEV' }))
  const moved = space.run('move_file', { from, to: 'stick/moved' })
  await expect.poll(() => existsSync(space.path('stick')) && readdirSync(space.path('stick'))).toHaveLength(1)
  stop.abort()
  expect(await moved).toMatchObject({ ok: false })
  expect([existsSync(space.path('stick')), statSync(space.path(`${from === 'big' ? '' : 'folder/'}big`)).size]).toEqual(
    [false, size],
  )
})

test('files leave a drive that has no recycle bin, and new ones there can be taken back', async () => {
  const space = new Workspace({ 'stick/photo.jpg': 'photo' })
  space.context.trash = async () => {
    throw new Error('This drive has no recycle bin')
  }
  vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error('other drive'), { code: 'EXDEV' }))
  expect(await space.run('move_file', { from: 'stick/photo.jpg', to: 'photo.jpg' })).toMatchObject({ ok: true })
  expect([space.read('photo.jpg'), existsSync(space.path('stick/photo.jpg'))]).toEqual(['photo', false])

  const { meta } = await space.run('write_file', { path: 'stick/new.txt', content: 'new' })
  const { backupDir, trash } = space.context
  const { done } = await putBack([meta], {}, { backupDir, trash, folders: [space.root] })
  expect(existsSync(space.path('stick/new.txt'))).toBe(false)
  expect(readFileSync(done[0]?.copy ?? '', 'utf8')).toBe('new')
})

test('on macOS, whose disks ignore letter case, a file can be spelt anew', async () => {
  const space = new Workspace({ 'notes.md': '' })
  linkSync(space.path('notes.md'), space.path('Notes.md')) // one file that is found by both names, as there
  const rename = () => space.run('move_file', { from: 'notes.md', to: 'Notes.md' })
  const { platform } = process
  const runOn = (value: string) => Object.defineProperty(process, 'platform', { value })
  onTestFinished(() => void runOn(platform))
  runOn('linux')
  expect(await rename()).toMatchObject({ ok: false })
  runOn('darwin')
  expect(await rename()).toMatchObject({ ok: true })
})

test('a folder that comes back from another drive also gets back what its files held', async () => {
  const space = new Workspace({ 'folder/a.txt': 'old' })
  const { rename: move } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  const isOnStick = (path: unknown) => String(path).startsWith(space.path('stick'))
  vi.mocked(rename).mockImplementation(async (from, to) => {
    if (isOnStick(from) !== isOnStick(to)) throw Object.assign(new Error('other drive'), { code: 'EXDEV' })
    return move(from, to)
  })
  const moved = await space.run('move_file', { from: 'folder', to: 'stick/folder' })
  const edited = await space.run('write_file', { path: 'stick/folder/a.txt', content: 'new' })
  const { backupDir, trash } = space.context
  const { skipped } = await putBack([moved.meta, edited.meta], {}, { backupDir, trash, folders: [space.root] })
  expect([skipped, space.read('folder/a.txt')]).toEqual([[], 'old'])
})
